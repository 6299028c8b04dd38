/** The tutorials, in the order in which the list shows them. */
import { setupSteps } from '../setup/steps';
import { around } from './steps/around';
import { booking, bookings, callsheet, day, money, strips } from './steps/bookings';
import { field } from './steps/field';
import { crew, gear, insurance, me, venues } from './steps/list-pages';
import { moneyCourse } from './steps/money-course';
import { tcprompt, tcremote } from './steps/prompter';
import { settings } from './steps/settings';
import { tclog, tcnotes } from './steps/timecode';
import { timecodeCourse } from './steps/timecode-course';
import { tcexport, tcimport, tclink, tcsync } from './steps/timecode-sheets';
import type { Tutorial, TutorialKey } from './tutorial';

const find = (selector: string) => (): Element | null => document.querySelector(selector);

export const TUTORIALS: Record<TutorialKey, Tutorial> = {
  setup: { name: 'Set up Zarn', hidden: true, dynamic: setupSteps },
  around: { name: 'Getting around', dynamic: around },
  bookings: { name: 'Bookings calendar', page: 'bookings', steps: bookings },
  day: { name: 'A day', page: 'bookings', steps: day },
  booking: { name: 'A booking', page: 'bookings', steps: booking },
  strips: { name: 'Stripboard & shot list', page: 'bookings', steps: strips },
  callsheet: { name: 'Call sheet', page: 'bookings', steps: callsheet },
  money: { name: 'Quote and invoice', page: 'bookings', steps: money },
  moneycourse: { name: 'Quotes & invoices, start to finish', page: 'bookings', steps: moneyCourse },
  crew: { name: 'Crew', page: 'crew', steps: crew },
  gear: { name: 'Equipment', page: 'gear', steps: gear },
  venues: { name: 'Venues', page: 'venues', steps: venues },
  insurance: { name: 'Insurance', page: 'insurance', steps: insurance },
  me: { name: 'Me', page: 'me', steps: me },
  field: { name: 'Field tools', page: 'field', steps: field },
  tccourse: { name: 'Timecode, start to finish', page: 'tcnotes', steps: timecodeCourse },
  tcnotes: { name: 'Timecode notes: your logs', page: 'tcnotes', steps: tcnotes },
  tclog: { name: 'Timecode notes: a log', page: 'tcnotes', steps: tclog },
  tcsync: { name: 'Timecode: syncing', sheet: true, steps: tcsync },
  tclink: { name: 'Timecode: linking devices', sheet: true, steps: tclink },
  tcimport: { name: 'Timecode: adding a script', sheet: true, steps: tcimport },
  tcprompt: { name: 'The prompter', sheet: true, root: find('.prompter'), steps: tcprompt },
  tcremote: { name: 'The prompter’s remote', sheet: true, root: find('.pr-remote'), steps: tcremote },
  tcexport: { name: 'Timecode: exporting notes', sheet: true, steps: tcexport },
  settings: { name: 'Settings', page: 'settings', dynamic: settings },
};
