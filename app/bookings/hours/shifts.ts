/**
 * Calculates worked time, breaks and overtime. All times are in milliseconds, and `now` is used as the end of anything
 * still running. A shift counts entirely towards the day on which it started.
 */
import { pad, parseISO } from '../../core/base/dates';
import { groupBy } from '../../core/base/text';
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

/** Returns the total break time. A break left open in a finished shift counts until the shift's end. */
export const breakMs = (shift: Shift, now = Date.now()): number =>
  shift.breaks.reduce((sum, { start, end }) => sum + Math.max(0, (end ?? shift.end ?? now) - start), 0);

export const workedMs = (shift: Shift, now = Date.now()): number =>
  Math.max(0, (shift.end ?? now) - shift.start - breakMs(shift, now));

export const currentBreak = (shift: Shift): Break | null =>
  shift.breaks.find(({ end }) => end == null) ?? null;

/** Returns the timestamp at which a planned break ends, or null if it has no planned length. */
export const breakEnds = ({ start, planned }: Break): number | null =>
  planned ? start + planned * MINUTE : null;

export const onBreak = (shift: Shift | null | undefined): boolean => !!shift && !!currentBreak(shift);

// ---- Many shifts ----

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
