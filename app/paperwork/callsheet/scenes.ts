/** The stripboard's scenes as a call sheet lists them. */
import {
  boardPlan,
  castNumbers,
  fmtEighths,
  ieOf,
  formatPages,
  isScene,
  stripTimeOfDay,
  type PlanDay,
} from '../../bookings/board';
import { fmtLong } from '../../core/base/dates';
import { joinWithDots } from '../../core/base/text';
import type { Booking, SceneStrip } from '../../core/store/model';

interface SceneDay extends Omit<PlanDay, 'scenes'> {
  scenes: SceneStrip[];
}

interface SceneDays {
  /** Only the shooting days that have scenes. */
  days: SceneDay[];
  /** The board's whole cast, in billing order. */
  cast: readonly string[];
  /** The cast of those days with their numbers: "1 Ana · 3 Bo". */
  castLine: string;
}

export function sceneDays(booking: Booking): SceneDays {
  const plan = boardPlan(booking);
  const days = plan.days
    .map(day => ({ ...day, scenes: day.items.filter(isScene) }))
    .filter(day => day.scenes.length);
  const playing = new Set(days.flatMap(day => day.scenes.flatMap(scene => scene.cast)));
  const castLine = joinWithDots(...plan.cast.map((name, at) => playing.has(name) && `${at + 1} ${name}`));
  return { days, cast: plan.cast, castLine };
}

export const sceneRow = (
  strip: SceneStrip,
  cast: readonly string[],
): [scene: string, ie: string, set: string, time: string, cast: string, pages: string] => [
  strip.scene,
  ieOf(strip),
  [strip.set, strip.desc].filter(Boolean).join(' — '),
  stripTimeOfDay(strip),
  castNumbers(strip.cast, cast).join(', '),
  fmtEighths(strip.eighths),
];

export const sceneDayLabel = ({ n, date, eighths }: SceneDay, dateText = fmtLong): string =>
  joinWithDots(`Day ${n}`, date && dateText(date), formatPages(eighths));

/** A label is redundant only when the scenes are those of a one-day shoot's only day. */
export const needsDayLabel = ([first, ...more]: SceneDay[], isMultiDay: boolean): boolean =>
  isMultiDay || more.length > 0 || first?.n !== 1 || !first.date;
