/**
 * What shifts come to. Every time is in milliseconds, and `now` stands for the end of whatever still runs. A shift counts
 * whole on the day it started.
 */
import { pad, parseISO } from '../../core/base/dates';
import { groupBy } from '../../core/base/text';
import type { Break, Shift } from '../../core/store/model';
import { standardDay } from './settings';

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** The lengths a break is offered in: minutes, and the words for them. */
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

/** A break left open in a shift that has ended lasted to its end. */
export const breakMs = (shift: Shift, now = Date.now()): number =>
  shift.breaks.reduce((sum, { start, end }) => sum + Math.max(0, (end ?? shift.end ?? now) - start), 0);

export const workedMs = (shift: Shift, now = Date.now()): number =>
  Math.max(0, (shift.end ?? now) - shift.start - breakMs(shift, now));

export const currentBreak = (shift: Shift): Break | null =>
  shift.breaks.find(({ end }) => end == null) ?? null;

/** When a break that was taken for a length is over. */
export const breakEnds = ({ start, planned }: Break): number | null =>
  planned ? start + planned * MINUTE : null;

export const onBreak = (shift: Shift | null | undefined): boolean => !!shift && !!currentBreak(shift);

// ---- Many shifts ----

interface HourStats {
  worked: number;
  breaks: number;
  /** Distinct dates. */
  days: number;
  /** Worked a day. */
  avg: number;
  /** Worked beyond the standard day, day by day. */
  overtime: number;
  /** The most worked on one day. */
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

/** The Monday on or before a day, at midnight. */
export const weekStart = (day: Date): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() - ((day.getDay() + 6) % 7));

const monthStart = (day: Date): Date => new Date(day.getFullYear(), day.getMonth(), 1);

/** Whether a shift is inside a period that ends today. Days ahead are inside every period. */
export function inRange({ date }: Shift, range: string, now = new Date()): boolean {
  const day = parseISO(date);
  if (range === 'week') return day >= weekStart(now);
  if (range === 'month') return day >= monthStart(now);
  return range !== '90' || now.getTime() - day.getTime() < 90 * DAY;
}

// ---- Words ----

/** "7h 05m" */
export function fmtHm(ms: number): string {
  const minutes = Math.round(ms / MINUTE);
  return `${Math.floor(minutes / 60)}h ${pad(minutes % 60)}m`;
}

/** "0:04:59", for a clock that ticks. */
export function fmtClock(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  return `${Math.floor(seconds / 3600)}:${pad(Math.floor(seconds / 60) % 60)}:${pad(seconds % 60)}`;
}

/** Hours to two decimals, as a number. */
export const hrs = (ms: number): number => Math.round((ms / HOUR) * 100) / 100;
