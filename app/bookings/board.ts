/**
 * Reads a booking's stored stripboard: its strips in shooting order, grouped by shooting day, with their colours and
 * page counts. Changes go through `stripboard/board-changes.ts`.
 */
import { addDays, ISO_DAY } from '../core/base/dates';
import { count, joinWithDots } from '../core/base/text';
import type { Booking, SceneStrip, Strip } from '../core/store/model';
import { shootDaysOf } from '../core/store/queries';
import { isObject } from '../core/base/value';
import { time } from '../core/store/shape';

export interface ReadBoard {
  /** Strips in shooting order. Strips after the last break are not scheduled yet. */
  list: Strip[];
  /** Names in billing order: the first is number 1 on the strips. */
  cast: string[];
  updatedAt: number;
}

type Break = Extract<Strip, { type: 'break' }>;
export type Banner = Extract<Strip, { type: 'banner' }>;

export interface PlanDay {
  /** The day's number, starting at 1. */
  n: number;
  /** The total number of days on the board. */
  of: number;
  /** Empty if the board has more days than the booking, and this is one of the extra days. */
  date: string;
  items: (SceneStrip | Banner)[];
  eighths: number;
  /** The number of scenes on this day. */
  scenes: number;
  /** The id of the break strip that ends the day. */
  breakId: string;
}

export interface BoardPlan {
  days: PlanDay[];
  /** The strips that are not scheduled yet. */
  pool: (SceneStrip | Banner)[];
  cast: string[];
  list: Strip[];
  /** Every scene of the board, scheduled or not. */
  scenes: SceneStrip[];
  eighths: number;
  /** The number of scenes in the pool. */
  unscheduled: number;
}

export const isScene = (strip: Strip): strip is SceneStrip => strip.type === 'scene';
export const isBreak = (strip: Strip): strip is Break => strip.type === 'break';

/** The longest shoot, in days. The board renders a row per day, so a mistyped year would otherwise freeze it. */
export const LONGEST_SHOOT = 3660;

export const shootDayCount = (booking: Booking | null | undefined): number =>
  booking ? shootDaysOf(booking) : 1;

/** Without a stored list, the board gets one empty day per shoot day. A stored empty list means no days. */
export function boardOf(booking: Booking | null | undefined): ReadBoard {
  const stored: Record<string, unknown> = isObject(booking?.board) ? booking.board : {};
  return {
    list: Array.isArray(stored.list)
      ? strips(stored.list)
      : emptyDays(Math.min(shootDayCount(booking), LONGEST_SHOOT)),
    cast: [...new Set(texts(stored.cast))],
    updatedAt: time(stored.updatedAt),
  };
}

const emptyDays = (count: number): Break[] =>
  Array.from({ length: count }, (_, at) => ({ id: `day-${at + 1}`, type: 'break' }));

function strips(stored: unknown[]): Strip[] {
  const taken = new Map<string, Strip>();
  for (const entry of stored) {
    const id = isObject(entry) ? text(entry.id) : '';
    if (id && !taken.has(id)) taken.set(id, tidy(id, entry as Record<string, unknown>));
  }
  return [...taken.values()];
}

function tidy(id: string, entry: Record<string, unknown>): Strip {
  if (entry.type === 'break') return { id, type: 'break' };
  if (entry.type === 'banner') return { id, type: 'banner', text: text(entry.text) };
  return {
    id,
    type: 'scene',
    scene: text(entry.scene),
    ie: text(entry.ie),
    set: text(entry.set),
    tod: text(entry.tod),
    dn: entry.dn === 'D' || entry.dn === 'N' ? entry.dn : '',
    desc: text(entry.desc),
    cast: texts(entry.cast),
    eighths: wholeEighths(text(entry.eighths)),
    notes: text(entry.notes),
  };
}

/** Objects are converted with JSON.stringify, because String() throws on stored data with a "toString" key. */
const text = (value: unknown): string =>
  value == null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value);

const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(text).filter(Boolean) : []);

const wholeEighths = (value: number | string): number => {
  const whole = Math.round(Number(value));
  return whole > 0 && Number.isFinite(whole) ? whole : 0;
};

export function boardPlan(booking: Booking): BoardPlan {
  const { list, cast } = boardOf(booking);
  const breaks = list.filter(isBreak);
  const dated = ISO_DAY.test(booking.date) ? shootDayCount(booking) : 0;
  const days = breaks.map(({ id }, at): PlanDay => ({
    n: at + 1,
    of: breaks.length,
    date: at < dated ? addDays(booking.date, at) : '',
    items: [],
    eighths: 0,
    scenes: 0,
    breakId: id,
  }));
  const pool: BoardPlan['pool'] = [];
  let ended = 0;
  for (const strip of list) {
    const day = days[ended];
    if (isBreak(strip)) ended++;
    else (day?.items ?? pool).push(strip);
    if (day && isScene(strip)) {
      day.eighths += strip.eighths;
      day.scenes++;
    }
  }
  const scenes = list.filter(isScene);
  return {
    days,
    pool,
    cast,
    list,
    scenes,
    eighths: scenes.reduce((sum, { eighths }) => sum + eighths, 0),
    unscheduled: pool.filter(isScene).length,
  };
}

export const hasScheduled = (booking: Booking): boolean =>
  boardPlan(booking).days.some(day => day.scenes > 0);

/** Returns the cast numbers printed on a strip. Names that are not on the cast list are skipped. */
export const castNumbers = (names: readonly string[], cast: readonly string[]): number[] =>
  cast.flatMap((name, at) => (names.includes(name) ? [at + 1] : []));

// ---- Colours ----

export function ieOf({ ie }: Pick<SceneStrip, 'ie'>): 'INT' | 'EXT' | 'I/E' | '' {
  const words = ie.toUpperCase().replace(/\s/g, '');
  if (/^(?:I\.?\/E|INT\.?\/EXT|EXT\.?\/INT)\.?$/.test(words)) return 'I/E';
  return words.startsWith('EXT') ? 'EXT' : words.startsWith('INT') ? 'INT' : '';
}

export const dnOf = ({ dn, tod }: Pick<SceneStrip, 'dn' | 'tod'>): 'day' | 'night' =>
  dn === 'N' || (dn !== 'D' && /night|evening|dusk|sunset|twilight/i.test(tod)) ? 'night' : 'day';

/** The time of day as a strip shows it. */
export const stripTimeOfDay = (strip: Pick<SceneStrip, 'dn' | 'tod'>): string =>
  strip.tod || dnOf(strip).toUpperCase();

/** The class of a strip's colour, as on a paper board: white and yellow by day, blue and green by night. */
export const stripClass = (
  strip: Pick<SceneStrip, 'ie' | 'dn' | 'tod'>,
): `sb-${'int' | 'ext'}-${'day' | 'night'}` =>
  `sb-${['EXT', 'I/E'].includes(ieOf(strip)) ? 'ext' : 'int'}-${dnOf(strip)}`;

// ---- Page lengths ----

/** Formats eighths of a page: 11 becomes "1 3/8". */
export function fmtEighths(eighths: number): string {
  const whole = wholeEighths(eighths);
  const pages = Math.floor(whole / 8);
  const rest = whole % 8;
  if (pages && !rest) return String(pages);
  return pages ? `${pages} ${rest}/8` : `${rest}/8`;
}

/** Formats eighths with the unit, as in "1 3/8 pages". */
export const formatPages = (eighths: number): string =>
  `${fmtEighths(eighths)} ${eighths === 8 ? 'page' : 'pages'}`;

/** Summarises the board, as in "8 scenes · 2 4/8 pages · 2 shooting days · 1 not scheduled yet". */
export const boardSummary = (
  { scenes, eighths, days, unscheduled }: BoardPlan,
  pages = formatPages(eighths),
): string =>
  joinWithDots(
    count(scenes.length, 'scene'),
    pages,
    count(days.length, 'shooting day'),
    unscheduled > 0 && `${unscheduled} not scheduled yet`,
  );

/** Parses a typed length ("1 3/8 pages", "11/8", "1.5") into eighths. Returns null if it is not understood. */
export function parseEighths(typed: string): number | null {
  const length = typed
    .trim()
    .replace(/pages?$/i, '')
    .trim();
  if (!length) return 0;
  const [, pages = 0, eighths] = /^(?:(\d+)[\s-]+)?(\d+)\s*\/\s*8$/.exec(length) ?? [];
  if (eighths) return Number(pages) * 8 + Number(eighths);
  return /^(?:\d+(?:[.,]\d*)?|[.,]\d+)$/.test(length)
    ? Math.round(Number(length.replace(',', '.')) * 8)
    : null;
}
