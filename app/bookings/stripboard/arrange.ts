/** Tools that rearrange a whole board: spread the scenes over the days, or group the unscheduled ones by location. */
import { count } from '../../core/base/text';
import type { Booking, SceneStrip, Strip } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { ask, toast } from '../../core/ui/messages';
import { boardPlan, dnOf, ieOf, formatPages, isBreak, isScene } from '../board';
import { saveBoard } from './board-changes';

/**
 * Gives each day about the same number of pages without reordering the scenes. A day ends before a scene if that comes
 * closer to the day's even share than ending after it.
 */
export function spreadEvenly(list: Strip[]): Strip[] {
  const ahead = list.filter(isBreak);
  const days = ahead.length;
  const scenes = list.filter(isScene);
  const pages = scenes.reduce((sum, { eighths }) => sum + eighths, 0);
  // If no scene has a length, spread by the number of scenes instead.
  const lengthOf = (scene: SceneStrip): number => (pages ? scene.eighths : 1);
  const total = pages || scenes.length;

  const spread: Strip[] = [];
  let placed = 0;
  /** Returns the running total that should be placed by the end of the current day. The last day takes the rest. */
  const share = (): number => (ahead.length > 1 ? (total * (days - ahead.length + 1)) / days : Infinity);
  const endDay = (): void => void spread.push(...ahead.splice(0, 1));

  for (const item of list) {
    if (isBreak(item)) continue;
    if (isScene(item)) {
      const after = placed + lengthOf(item);
      if (placed > 0 && after > share() && share() - placed < after - share()) endDay();
      placed = after;
    }
    spread.push(item);
    while (isScene(item) && placed >= share()) endDay();
  }
  return [...spread, ...ahead];
}

export async function spread(booking: Booking): Promise<void> {
  const { scenes, days, eighths } = boardPlan(current(booking));
  if (!scenes.length) return toast('Add scenes first');
  if (!days.length) return toast('Add a shooting day first');
  const over = count(days.length, 'shooting day');
  if (
    days.some(day => day.scenes) &&
    !(await ask(
      `Spread all ${count(scenes.length, 'scene')} over the ${over}, keeping their order, so each day has about the same number of pages?`,
    ))
  )
    return;
  if (saveBoard(booking, board => void (board.list = spreadEvenly(board.list))))
    toast(
      `Spread over ${count(days.length, 'day')}: about ${formatPages(Math.round(eighths / days.length))} each`,
    );
}

/** Sorts "STAGE 2" before "STAGE 10" and ignores case. */
const natural = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' }).compare;

const byLocation = (a: SceneStrip, b: SceneStrip): number =>
  natural(a.set, b.set) ||
  natural(ieOf(a), ieOf(b)) ||
  natural(dnOf(a), dnOf(b)) ||
  natural(a.scene, b.scene);

/** Sorts the unscheduled scenes by location and puts unscheduled banners after them. The days are unchanged. */
export function groupUnscheduled(list: Strip[]): Strip[] {
  const from = list.findLastIndex(isBreak) + 1;
  const waiting = list.slice(from);
  return [
    ...list.slice(0, from),
    ...waiting.filter(isScene).sort(byLocation),
    ...waiting.filter(item => !isScene(item)),
  ];
}

export function sortPool(booking: Booking): void {
  if (boardPlan(current(booking)).unscheduled < 2)
    return toast('Nothing to sort: fewer than two scenes are unscheduled');
  if (saveBoard(booking, board => void (board.list = groupUnscheduled(board.list))))
    toast('Unscheduled scenes grouped by location');
}
