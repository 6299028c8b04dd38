/** The tutorial of the Settings page, with a card for each group and section that it has now. */
import type { SettingsTitle } from '../../../core/ui/settings-section';
import type { TourStep } from '../../tour/step';
import { T } from '../tutorial';

/**
 * The satisfies clause makes the compiler reject a missing or misspelt title, so a new
 * SettingsTitle needs its line here. The two group names are added to the union by hand. As a Map
 * keyed by string, it can still be asked for whatever title the page holds.
 */
const LINES = new Map<string, string>(
  Object.entries({
    General: 'Your profile, Display & accessibility, and About Zarn. Tap this line to open or close them.',
    'Work & billing': 'Quotes and invoices, hours and breaks, and your project and workflow templates.',
    Profile:
      'Your name, business and contact details, for call sheets, quotes, invoices and the Me page. This is the one place to change them.',
    'Display & accessibility':
      'Text size, bigger buttons, contrast, animation and the colour theme. Some themes are inspired by camera brands.',
    'About Zarn': 'The version, updates, the tour and the legal pages.',
    'Quotes & invoices':
      'Your rates, price list, tax, numbering and payment terms, and the ways clients can pay you.',
    'Hours & breaks':
      'The length of a standard day and of its approved break, and notifications when a break is up.',
    'Project templates': 'Your own job types, and what a new booking of each kind starts with.',
    'Workflow templates': 'The checklists for each job type and stage.',
    'Storage, sync & backups':
      'Link one cloud storage, and all your devices share the same data. Below it, you export, import and restore backups, load sample data, or erase everything.',
    Security:
      'Your PIN, and fingerprint or face unlock. Your data is encrypted whenever Zarn is locked or in the background.',
    'Calendar & email':
      'Send your bookings to a calendar once, let it follow a live feed, or keep the two in step with a two-way sync.',
    'Field tool defaults':
      'Your location and units, the camera height of the range finder, and the calibration of the sound meter.',
    Install: 'Adds Zarn to your home screen or desktop.',
  } satisfies Record<SettingsTitle | 'General' | 'Work & billing', string>),
);

/**
 * Matches come in document order, so a group's card precedes those of the sections inside it.
 */
const GROUPS_AND_SECTIONS = '#page :is(details.settings-group, details.settings-section)';

/**
 * A function rather than an array, because it reads the page when called. Call it once Settings is
 * rendered: without any folds it returns an empty list.
 */
export const settingsSteps = (): TourStep[] =>
  [...document.querySelectorAll<HTMLElement>(GROUPS_AND_SECTIONS)].map(fold => {
    // A fold without data-s gets an empty title, which has no entry in LINES, so its card shows
    // the fallback text.
    const title = fold.dataset.s ?? '';
    // Kept as a selector and not as the element, which a new render could replace. CSS.escape
    // turns Quotes & invoices into Quotes\ \&\ invoices, which the quoted attribute value reads
    // back as the plain title.
    const itself = `#page details[data-s="${CSS.escape(title)}"]`;
    return T(title, LINES.get(title) ?? 'Open the section to see its settings.', `${itself} > summary`, {
      before: () => openAround(itself),
    });
  });

/** Opens the folds that a fold is in. It looks them up, because the page may have been rendered again. */
function openAround(selector: string): void {
  // Starts at the parent, so the fold itself stays open or closed as it was. If the selector finds
  // nothing, outer is undefined and the loop never runs.
  let outer = document.querySelector(selector)?.parentElement?.closest('details');
  // Each round climbs from the parent, because closest() also tests the element it is called on
  // and would return the same fold forever. For a section in one group, the first round opens the
  // group and the next search ends the loop.
  for (; outer; outer = outer.parentElement?.closest('details')) outer.open = true;
}
