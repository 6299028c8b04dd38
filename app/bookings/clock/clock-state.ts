/** How the clock stands for one booking, and the words for it. */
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
  HOUR,
  MINUTE,
  workedMs,
} from '../hours/shifts';

export interface ClockState {
  /** The running shift, whatever it is for. */
  live: Shift | null;
  /** The same, when it is for this booking. */
  mine: Shift | null;
  now: number;
  /** Of this booking's shifts that began today. */
  workedToday: number;
  breaksToday: number;
  /** The approved break of a day, in minutes. */
  allowance: number;
  /** How far today's breaks are past the approved ones. From 0 on, those are used up. */
  over: number;
  breaking: boolean;
  br: Break | null;
  brElapsed: number;
  /** What is left of a break that was taken for a length: less than 0 once it is over. */
  brLeft: number | null;
}

/** What stands in for the booking of a shift that has none, or whose booking has gone. */
export const noBooking = (shift: Shift): Booking => ({ id: shift.bookingId ?? '', date: '' });

export function stateFor(booking: Booking, shifts: readonly Shift[], now = Date.now()): ClockState {
  const ours = shifts.filter(({ bookingId }) => (bookingId ?? '') === booking.id);
  const today = ours.filter(({ date }) => date === ymd(now));
  const total = (of: typeof workedMs): number => today.reduce((sum, shift) => sum + of(shift, now), 0);
  const live = shifts.find(({ end }) => end == null) ?? null;
  const mine = live && ours.includes(live) ? live : null;
  const br = mine && currentBreak(mine);
  const breaksToday = total(breakMs);
  const allowance = allowanceFor(booking);
  const ends = br && breakEnds(br);
  return {
    live,
    mine,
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

/** A planned break whose time is up. */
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

/** Today's breaks against the approved ones, while the clock runs here. Nothing before the first break. */
export function breakLine({ mine, breaking, breaksToday, allowance, over }: ClockState): string {
  if (!mine) return '';
  if (!breaking) return breaksToday ? `Breaks today ${fmtHm(breaksToday)} of ${allowance} min approved` : '';
  return over >= 0
    ? `Over today’s approved ${allowance} min by ${fmtClock(over)}`
    : `Breaks today ${fmtHm(breaksToday)} · ${fmtClock(-over)} of the approved ${allowance} min left`;
}

/** A clock that has run for so long was forgotten. */
export const forgotten = ({ mine, now }: ClockState): boolean => !!mine && now - mine.start > 16 * HOUR;
