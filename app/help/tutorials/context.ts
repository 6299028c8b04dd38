/** Finds the tutorial that fits what is on screen. */
import { viewState, type View } from '../../bookings/navigation';
import '../../core/ui/hooks';
import { openedLog } from '../../tcnotes/state';
import { TUTORIALS } from './catalogue';
import { topSheet } from './hooks';
import type { TutorialKey } from './tutorial';

/**
 * Keyed by the sheet's exact `aria-label`, so a reworded title must be changed here too.
 */
const SHEETS = new Map<string, TutorialKey>([
  ['Sync timecode', 'tcsync'],
  ['Link another device', 'tclink'],
  ['Add script', 'tcimport'],
  ['Replace script', 'tcimport'],
  ['Export notes', 'tcexport'],
]);

const BOOKING_VIEWS: Record<View, TutorialKey> = {
  month: 'bookings',
  day: 'day',
  booking: 'booking',
  callsheet: 'callsheet',
  money: 'money',
  strips: 'strips',
};

/**
 * Goes from the most specific to the most general: sheet, prompter, then section. A sheet that
 * isn't in `SHEETS`, or no sheet at all, falls through to what lies behind it.
 */
export function currentContext(): TutorialKey {
  const ofSheet = SHEETS.get(topSheet()?.ariaLabel ?? '');
  if (ofSheet) return ofSheet;
  // A remote is a prompter too.
  if (document.querySelector('.pr-remote')) return 'tcremote';
  if (document.querySelector('.prompter')) return 'tcprompt';
  // Without the hook or its answer, the bookings' current view decides.
  const section = window.huvoPage?.() ?? 'bookings';
  if (section === 'bookings') return BOOKING_VIEWS[viewState.view];
  if (section === 'tcnotes') return openedLog() ? 'tclog' : 'tcnotes';
  return Object.hasOwn(TUTORIALS, section) ? section : 'around';
}
