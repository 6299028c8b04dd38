/** The tutorials, in the order in which the list shows them. */
import { setupSteps } from '../setup/steps';
import { aroundSteps } from './steps/around';
import {
  bookingSteps,
  bookingsSteps,
  callsheetSteps,
  daySteps,
  moneySteps,
  stripsSteps,
} from './steps/bookings';
import { fieldSteps } from './steps/field';
import { crewSteps, gearSteps, insuranceSteps, meSteps, venuesSteps } from './steps/list-pages';
import { moneyCourseSteps } from './steps/money-course';
import { tcpromptSteps, tcremoteSteps } from './steps/prompter';
import { settingsSteps } from './steps/settings';
import { tclogSteps, tcnotesSteps } from './steps/timecode';
import { timecodeCourseSteps } from './steps/timecode-course';
import { tcexportSteps, tcimportSteps, tclinkSteps, tcsyncSteps } from './steps/timecode-sheets';
import type { Tutorial, TutorialKey } from './tutorial';

/**
 * Gives back a getter and not the element, because the table below is built when this module
 * loads, long before a prompter may be on screen. `runTour` takes its `root` in the same form: it
 * calls the getter for each lookup, so a prompter that was rendered again is still found, and it
 * searches the whole document when the getter returns null.
 */
const find = (selector: string) => (): Element | null => document.querySelector(selector);

/**
 * The `Record` type makes the compiler refuse a missing or unknown key. Two other places rely on
 * this table at run time. `openChooser` makes its buttons in the order of the keys and leaves out
 * entries with `sheet` or `hidden`. `currentContext` looks up the open section's id among the
 * keys, so 'gear' leads to the `gear` entry, while a section without a key gets `around`. Renaming
 * a key that equals a section id therefore changes which tutorial fits that page.
 */
export const TUTORIALS: Record<TutorialKey, Tutorial> = {
  setup: { name: 'Set up Zarn', hidden: true, dynamic: setupSteps },
  around: { name: 'Getting around', dynamic: aroundSteps },
  bookings: { name: 'Bookings calendar', page: 'bookings', steps: bookingsSteps },
  day: { name: 'A day', page: 'bookings', steps: daySteps },
  booking: { name: 'A booking', page: 'bookings', steps: bookingSteps },
  strips: { name: 'Stripboard & shot list', page: 'bookings', steps: stripsSteps },
  callsheet: { name: 'Call sheet', page: 'bookings', steps: callsheetSteps },
  money: { name: 'Quote and invoice', page: 'bookings', steps: moneySteps },
  moneycourse: { name: 'Quotes & invoices, start to finish', page: 'bookings', steps: moneyCourseSteps },
  crew: { name: 'Crew', page: 'crew', steps: crewSteps },
  gear: { name: 'Equipment', page: 'gear', steps: gearSteps },
  venues: { name: 'Venues', page: 'venues', steps: venuesSteps },
  insurance: { name: 'Insurance', page: 'insurance', steps: insuranceSteps },
  me: { name: 'Me', page: 'me', steps: meSteps },
  field: { name: 'Field tools', page: 'field', steps: fieldSteps },
  tccourse: { name: 'Timecode, start to finish', page: 'tcnotes', steps: timecodeCourseSteps },
  tcnotes: { name: 'Timecode notes: your logs', page: 'tcnotes', steps: tcnotesSteps },
  tclog: { name: 'Timecode notes: a log', page: 'tcnotes', steps: tclogSteps },
  tcsync: { name: 'Timecode: syncing', sheet: true, steps: tcsyncSteps },
  tclink: { name: 'Timecode: linking devices', sheet: true, steps: tclinkSteps },
  tcimport: { name: 'Timecode: adding a script', sheet: true, steps: tcimportSteps },
  tcprompt: { name: 'The prompter', sheet: true, root: find('.prompter'), steps: tcpromptSteps },
  tcremote: { name: 'The prompter’s remote', sheet: true, root: find('.pr-remote'), steps: tcremoteSteps },
  tcexport: { name: 'Timecode: exporting notes', sheet: true, steps: tcexportSteps },
  settings: { name: 'Settings', page: 'settings', dynamic: settingsSteps },
};
