/** Converts between a stored shift (timestamps) and its form values (a date and clock times). */
import { addDays, timeOfDay, momentOf, ymd } from '../../core/base/dates';
import type { Amount, Break, Shift } from '../../core/store/model';
import { breakMs, kindOf, MINUTE, TYPED } from './shifts';

export interface TypedShift {
  /** Empty for no project. */
  bookingId: string;
  kind: string;
  date: string;
  start: string;
  /** Empty while the clock runs. */
  end: string;
  /** The total length of the finished breaks, in minutes. */
  breakMin: Amount;
  note: string;
}

/** Returns a shift's breaks. If the shift is finished, a break that another device has left open ends with it. */
const breaksIn = ({ breaks, end: stop }: Shift): readonly Break[] =>
  stop == null ? breaks : breaks.map(pause => ({ ...pause, end: pause.end ?? Math.max(pause.start, stop) }));

export const typedValuesOf = (shift: Shift): TypedShift => ({
  bookingId: shift.bookingId ?? '',
  kind: kindOf(shift),
  date: shift.date ?? ymd(shift.start),
  start: timeOfDay(shift.start),
  end: shift.end == null ? '' : timeOfDay(shift.end),
  breakMin: Math.round(
    breakMs({ ...shift, breaks: breaksIn(shift).filter(({ end }) => end != null) }) / MINUTE,
  ),
  note: shift.note ?? '',
});

/**
 * Converts a date and time to a timestamp. `stored` is reused if it shows as that time, which keeps the right one of
 * the two identical hours when daylight saving ends.
 */
function typedMoment(date: string, time: string, stored?: number | null): number {
  if (stored != null && ymd(stored) === date && timeOfDay(stored) === time) return stored - (stored % MINUTE);
  return momentOf(date, time);
}

/** A finish at or before the start is on the next day. Use the calendar, as a daylight-saving day isn't 24 hours. */
function finishAfter(start: number, end: string, stored?: number | null): number {
  const date = ymd(start);
  const sameDay = typedMoment(date, end, stored);
  return sameDay > start ? sameDay : typedMoment(addDays(date, 1), end, stored);
}

/** If the break minutes were edited, replaces the finished breaks with a single one. An open break is kept. */
function breaksOf(typed: TypedShift, start: number, stored?: Shift): readonly Break[] {
  if (stored && typed.breakMin === typedValuesOf(stored).breakMin) return breaksIn(stored);
  const open = stored ? breaksIn(stored).filter(({ end }) => end == null) : [];
  const length = Math.max(0, Number(typed.breakMin) || 0) * MINUTE;
  return length ? [{ id: TYPED, start, end: start + length }, ...open] : open;
}

/**
 * The form shows whole minutes and no finish date, so it shows less than is stored. The stored timestamps are kept only
 * while date, start and finish are all as the form showed them.
 * @param stored the currently stored shift, if an existing one is being edited
 */
export function shiftTimesFrom(
  typed: TypedShift,
  stored?: Shift,
  now = Date.now(),
): Pick<Shift, 'date' | 'start' | 'end' | 'breaks'> {
  const shown = stored && typedValuesOf(stored);
  const from = stored?.start;
  const to = stored?.end ?? null;
  // A shift clocked in another time zone can show a date on which, here, it didn't start. So don't compute its start again.
  const sameStart = !!from && typed.date === shown?.date && typed.start === shown.start;
  const unchanged = sameStart && typed.end === shown.end;

  const toTheMinute = sameStart ? from - (from % MINUTE) : typedMoment(typed.date, typed.start, from);
  const start = unchanged ? from : toTheMinute;
  const end = unchanged ? to : typed.end ? finishAfter(start, typed.end, to) : null;
  const breaks = breaksOf(typed, start, stored);
  return {
    date: typed.date,
    start,
    end,
    breaks:
      end === null
        ? breaks
        : breaks.map(pause => ({
            ...pause,
            end: pause.end ?? Math.max(pause.start, Math.min(end, now)),
          })),
  };
}
