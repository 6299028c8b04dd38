/** The clock's alerts: a break is over, or the day's approved break time is used up. */
import { announce, toast } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { wakeLock } from '../../core/ui/wake-lock';
import { atMoment } from '../../core/ui/wall-clock';
import { breakEnds, breakLabel } from '../hours/shifts';
import { timeIsUp, type ClockState } from './clock-state';
import { cancelBreak, noticesOn, notifyAllowanceUsed, notifyPrefs, scheduleBreak } from './notify';
import { paint } from './ticks';

/** The id of the shift whose "approved break used up" alert was shown. Each alert is shown once per app start. */
let warned: string | undefined;
/** The planned end of the break whose alert was shown. Extending the break changes its end, so it alerts again. */
let timesUp: number | null = null;
/** Cancels the timer for the repaint when the approved break runs out. A hidden page isn't repainted otherwise. */
let cancelRepaint = (): void => {};
const holdScreen = wakeLock();

function alertUser(length: number, words: string, sentence: string): void {
  haptic(length);
  announce(words);
  toast(sentence);
}

/** Raises any alert that is due and has not been shown yet. Called on every paint of a running clock. */
export function raiseAlarms(state: ClockState): void {
  const { mine, br, breaking, over, now } = state;
  const label = breakLabel(br?.planned ?? 0);
  const end = br && breakEnds(br);
  // If the system notification is shown, the page doesn't repeat the alert.
  scheduleBreak(br, label, notified => (timesUp = notified ? end : null));
  // Nobody sees a toast on a hidden page, so alerts wait unless they can go out as system notifications.
  const away = document.hidden;
  if (timeIsUp(state) && timesUp !== end && !away) {
    timesUp = end;
    alertUser(80, 'Break time is up', `Your ${label} break is up`);
  }
  void holdScreen(breaking && notifyPrefs().wake);
  cancelRepaint();
  if (!breaking || warned === mine?.id || (away && !noticesOn())) return;
  if (over < 0) cancelRepaint = atMoment(now - over, paint);
  if (over >= 0) {
    warned = mine?.id;
    alertUser(60, 'Approved break used up', 'Approved break for today used up');
    if (away) void notifyAllowanceUsed();
  }
}

export function cancelAlarms(): void {
  cancelRepaint();
  cancelBreak();
  void holdScreen(false);
}
