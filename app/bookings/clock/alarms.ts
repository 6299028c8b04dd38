/** What the clock says by itself: that a break is over, and that the approved break of the day is used up. */
import { announce, toast } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { breakEnds, breakLabel, DAY } from '../hours/shifts';
import { timeIsUp, type ClockState } from './clock-state';
import { cancelBreak, noticesOn, notifyAllowanceUsed, scheduleBreak } from './notify';
import { paint } from './ticks';
import { holdScreen } from './wake-lock';

/** The shift whose approved break was said to be used up. Each thing is said once a start of the app. */
let warned: string | undefined;
/** When the break ended that was said to be over. A longer one ends again. */
let timesUp: number | null = null;
/** Paints the clock when the approved break runs out: behind other windows, nothing ticks. */
let usedUp = 0;

function say(length: number, words: string, sentence: string): void {
  haptic(length);
  announce(words);
  toast(sentence);
}

/** Runs at every paint of a running clock: whatever is due and was not said is said. */
export function sound(state: ClockState): void {
  const { mine, br, breaking, over } = state;
  const label = breakLabel(br?.planned ?? 0);
  const end = br && breakEnds(br);
  // Behind other windows the page speaks to nobody: it waits, unless the system can tell.
  const away = document.hidden;
  if (timeIsUp(state) && timesUp !== end && !away) {
    timesUp = end;
    say(80, 'Break time is up', `Your ${label} break is up`);
  }
  // What the system tells of needs no word from the page.
  scheduleBreak(br, label, told => (timesUp = told ? end : null));
  void holdScreen(breaking);
  clearTimeout(usedUp);
  if (!breaking || warned === mine?.id || (away && !noticesOn())) return;
  if (over < 0) usedUp = window.setTimeout(paint, Math.min(-over, DAY));
  if (over >= 0) {
    warned = mine?.id;
    say(60, 'Approved break used up', 'Approved break for today used up');
    if (away) void notifyAllowanceUsed();
  }
}

export function silence(): void {
  clearTimeout(usedUp);
  cancelBreak();
  void holdScreen(false);
}
