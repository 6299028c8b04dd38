/**
 * Calculates worked time, breaks and overtime. All times are in milliseconds, and `now` is used as the end of anything
 * still running. A shift counts entirely towards the day on which it started.
 */
import { pad, parseISO } from '../../core/base/dates';
import { groupBy, joinWithDots } from '../../core/base/text';
import type { Break, Shift } from '../../core/store/model';
import { standardDay } from './settings';

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** The break lengths on offer, as [minutes, label]. */
export const BREAK_CHOICES = [
  [15, '15 min'],
  [30, '30 min'],
  [60, '1 hour'],
  [120, '2 hours'],
] as const;

export const breakLabel = (minutes: number): string =>
  BREAK_CHOICES.find(([length]) => length === minutes)?.[1] ?? `${Math.round(minutes)} min`;

export const RANGES = [
  ['week', 'This week'],
  ['month', 'This month'],
  ['90', 'Last 90 days'],
  ['all', 'All time'],
] as const;

// ---- One shift ----

export const kindOf = (shift: Shift): 'shoot' | 'edit' => (shift.kind === 'edit' ? 'edit' : 'shoot');

/** The id of the break that stands for a total typed by hand. It lies at the shift's start, whenever it was taken. */
export const TYPED = 'typed';

const isTyped = ({ id }: Break): boolean => id === TYPED;

/** Returns the total break time. A break left open in a finished shift counts until the shift's end. */
export function breakMs({ breaks, end: stop }: Shift, now = Date.now()): number {
  const total = (list: Break[]): number => {
    let sum = 0;
    let counted = -Infinity;
    // Two devices can each clock the same break, so count the time that they share once.
    for (const { start, end } of list.sort((a, b) => a.start - b.start)) {
      const until = end ?? stop ?? now;
      sum += Math.max(0, until - Math.max(start, counted));
      counted = Math.max(counted, until);
    }
    return sum;
  };
  return total(breaks.filter(isTyped)) + total(breaks.filter(pause => !isTyped(pause)));
}

export const workedMs = (shift: Shift, now = Date.now()): number =>
  Math.max(0, (shift.end ?? now) - shift.start - breakMs(shift, now));

export const currentBreak = (shift: Shift): Break | null =>
  shift.breaks.find(({ end }) => end == null) ?? null;

/** Returns the timestamp at which a planned break ends, or null if it has no planned length. */
export const breakEnds = ({ start, planned }: Break): number | null =>
  planned ? start + planned * MINUTE : null;

export const onBreak = (shift: Shift | null | undefined): boolean => !!shift && !!currentBreak(shift);

// ---- Many shifts ----

/** Returns the id of a shift's booking, or an empty string. */
export const jobOf = (shift: Shift | null | undefined): string => shift?.bookingId ?? '';

/** After 16 hours, we assume that the user forgot to stop the clock. */
export const FORGOTTEN = 16 * HOUR;

/**
 * Joins the shifts of one job that overlap. Two devices can each start the clock before they sync, and the same hours must
 * count once. Pass shifts through this before adding them up, and before leaving out those of other days.
 */
export function joinOverlapping(shifts: readonly Shift[]): Shift[] {
  const groups: [Shift, ...Shift[]][] = [];
  for (const job of groupBy(shifts, shift => `${jobOf(shift)} ${kindOf(shift)}`).values()) {
    let group: [Shift, ...Shift[]] | undefined;
    let end = 0;
    for (const shift of job.sort((a, b) => a.start - b.start || (a.id < b.id ? -1 : 1))) {
      // A clock that was forgotten must not swallow the days after it.
      if (group && shift.start < Math.min(end, group[0].start + FORGOTTEN)) group.push(shift);
      else {
        groups.push((group = [shift]));
        end = 0;
      }
      end = Math.max(end, shift.end ?? Infinity);
    }
  }
  return groups.map(joined);
}

function joined(group: readonly [Shift, ...Shift[]]): Shift {
  const [first, ...others] = group;
  if (!others.length) return first;
  const ends = group.map(({ end }) => end ?? Infinity);
  // A typed total is a correction. It also replaces what the other devices clocked in the hours of its shift.
  const corrected = group.filter(({ breaks }) => breaks.some(isTyped));
  // If breaks were typed for several of the shifts, only the longest total counts.
  const lengthOf = ({ start, end }: Break): number => (end ?? start) - start;
  const [longest] = corrected
    .flatMap(({ breaks }) => breaks.filter(isTyped))
    .sort((a, b) => lengthOf(b) - lengthOf(a));
  const isReplaced = (pause: Break): boolean =>
    isTyped(pause)
      ? pause !== longest
      : corrected.some(
          ({ start, end, breaks }) =>
            start <= pause.start &&
            pause.start < (end ?? Infinity) &&
            !breaks.some(own => own.start === pause.start),
        );
  return {
    ...first,
    end: ends.includes(Infinity) ? null : Math.max(...ends),
    breaks: group.flatMap(({ breaks, end }) =>
      breaks.filter(pause => !isReplaced(pause)).map(pause => ({ ...pause, end: pause.end ?? end })),
    ),
    note: joinWithDots(...new Set(group.map(({ note }) => note))),
  };
}

interface HourStats {
  worked: number;
  breaks: number;
  /** The number of distinct dates worked. */
  days: number;
  /** The average worked time per day. */
  avg: number;
  /** The sum of each day's time beyond the standard day. */
  overtime: number;
  /** The worked time of the longest day. */
  longest: number;
}

export function stats(shifts: Shift[], now = Date.now()): HourStats {
  const total = (list: Shift[], of: typeof workedMs): number =>
    list.reduce((sum, shift) => sum + of(shift, now), 0);
  const standard = standardDay() * HOUR;
  const days = [...groupBy(shifts, ({ date }) => date).values()].map(day => total(day, workedMs));
  const worked = total(shifts, workedMs);
  return {
    worked,
    breaks: total(shifts, breakMs),
    days: days.length,
    avg: days.length ? worked / days.length : 0,
    overtime: days.reduce((sum, day) => sum + Math.max(0, day - standard), 0),
    longest: Math.max(0, ...days),
  };
}

// ---- Periods ----

/** Returns midnight on the Monday on or before `day`. */
export const weekStart = (day: Date): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() - ((day.getDay() + 6) % 7));

const monthStart = (day: Date): Date => new Date(day.getFullYear(), day.getMonth(), 1);

/** Returns whether a shift falls in the period. Periods have no end date, so future shifts always match. */
export function inRange({ date }: Shift, range: string, now = new Date()): boolean {
  const day = parseISO(date);
  if (range === 'week') return day >= weekStart(now);
  if (range === 'month') return day >= monthStart(now);
  return range !== '90' || now.getTime() - day.getTime() < 90 * DAY;
}

// ---- Formatting ----

/** Formats a duration as "7h 05m". */
export function fmtHm(ms: number): string {
  const minutes = Math.round(ms / MINUTE);
  return `${Math.floor(minutes / 60)}h ${pad(minutes % 60)}m`;
}

/** Formats a duration as "0:04:59". */
export function fmtClock(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  return `${Math.floor(seconds / 3600)}:${pad(Math.floor(seconds / 60) % 60)}:${pad(seconds % 60)}`;
}

/** Converts milliseconds to hours, rounded to two decimals. */
export const hrs = (ms: number): number => Math.round((ms / HOUR) * 100) / 100;
