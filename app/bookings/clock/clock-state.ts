/** Computes the clock's state for one booking, and the status lines that describe it. */
import { ymd } from '../../core/base/dates';
import type { Booking, Break, Shift } from '../../core/store/model';
import { allowanceFor } from '../hours/settings';
import {
  breakEnds,
  breakLabel,
  breakMs,
  currentBreak,
  fmtClock,
  fmtHm,
  FORGOTTEN,
  jobOf,
  joinOverlapping,
  MINUTE,
  workedMs,
} from '../hours/shifts';

export interface ClockState {
  /** The running shift of this booking. */
  mine: Shift | null;
  /** If this booking's clock is off, the running shift of another booking. */
  other: Shift | null;
  now: number;
  /** Milliseconds worked in this booking's shifts of today, or of the day on which the running shift began. */
  workedToday: number;
  breaksToday: number;
  /** The approved break per day, in minutes. */
  allowance: number;
  /** Today's break time minus the allowance, in ms. Zero or more means that the allowance is used up. */
  over: number;
  breaking: boolean;
  br: Break | null;
  brElapsed: number;
  /** Milliseconds left of the planned break, negative once it is over. Null without a planned break. */
  brLeft: number | null;
}

/** Returns a placeholder booking for a shift that has no booking, or whose booking was deleted. */
export const placeholderBooking = (shift: Shift): Booking => ({ id: jobOf(shift), date: '' });

export function stateFor(booking: Booking, shifts: readonly Shift[], now = Date.now()): ClockState {
  const ours = joinOverlapping(shifts.filter(shift => jobOf(shift) === booking.id));
  const isRunning = ({ end }: Shift): boolean => end == null;
  const mine = ours.find(isRunning) ?? null;
  // The breaks of a night shoot don't start afresh at midnight.
  const day = mine?.date ?? ymd(now);
  const today = ours.filter(({ date }) => date === day);
  const total = (of: typeof workedMs): number => today.reduce((sum, shift) => sum + of(shift, now), 0);
  const br = mine && currentBreak(mine);
  const breaksToday = total(breakMs);
  const allowance = allowanceFor(booking);
  const ends = br && breakEnds(br);
  return {
    mine,
    other: mine ? null : (shifts.find(isRunning) ?? null),
    now,
    workedToday: total(workedMs),
    breaksToday,
    allowance,
    over: breaksToday - allowance * MINUTE,
    breaking: !!br,
    br,
    brElapsed: br ? now - br.start : 0,
    brLeft: ends === null ? null : ends - now,
  };
}

/** Returns true once a planned break has run out. */
export const timeIsUp = ({ brLeft }: ClockState): boolean => brLeft !== null && brLeft <= 0;

export function subLine(state: ClockState): string {
  const { mine, br, brLeft, now, workedToday } = state;
  if (!mine) return workedToday > 0 ? `${fmtHm(workedToday)} logged today` : 'not started';
  if (!br) return `Working · ${fmtClock(workedMs(mine, now))}`;
  if (brLeft === null) return `On break · ${fmtClock(state.brElapsed)}`;
  return timeIsUp(state)
    ? `Break over by ${fmtClock(-brLeft)}`
    : `Break · ${fmtClock(brLeft)} left of ${breakLabel(br.planned ?? 0)}`;
}

/** Compares today's breaks with the allowance. Empty before the first break, or if this booking's clock is off. */
export function breakSummary({ mine, breaking, breaksToday, allowance, over }: ClockState): string {
  if (!mine) return '';
  if (!breaking) return breaksToday ? `Breaks today ${fmtHm(breaksToday)} of ${allowance} min approved` : '';
  return over >= 0
    ? `Over today’s approved ${allowance} min by ${fmtClock(over)}`
    : `Breaks today ${fmtHm(breaksToday)} · ${fmtClock(-over)} of the approved ${allowance} min left`;
}

export const seemsForgotten = ({ mine, now }: ClockState): boolean => !!mine && now - mine.start > FORGOTTEN;
