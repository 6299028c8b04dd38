/** A shift as its form shows it, and what was typed there as moments again. */
import { addDays, daysBetween, pad, parseISO, ymd } from '../../core/base/dates';
import type { Amount, Break, Shift } from '../../core/store/model';
import { DAY, kindOf, MINUTE } from './shifts';

export interface TypedShift {
  /** Empty for no project. */
  bookingId: string;
  kind: string;
  date: string;
  start: string;
  /** Empty while the clock runs. */
  end: string;
  /** All ended breaks together. */
  breakMin: Amount;
  note: string;
}

const timeOf = (moment: number): string => {
  const at = new Date(moment);
  return `${pad(at.getHours())}:${pad(at.getMinutes())}`;
};

export const asTyped = (shift: Shift): TypedShift => ({
  bookingId: shift.bookingId ?? '',
  kind: kindOf(shift),
  date: shift.date ?? ymd(shift.start),
  start: timeOf(shift.start),
  end: shift.end == null ? '' : timeOf(shift.end),
  breakMin: Math.round(
    shift.breaks.reduce((sum, { start, end }) => sum + (end == null ? 0 : Math.max(0, end - start)), 0) /
      MINUTE,
  ),
  note: shift.note ?? '',
});

/** The same time of day so many days later. */
function move(moment: number, days: number): number {
  if (!days) return moment;
  const at = new Date(moment);
  return at.setDate(at.getDate() + days);
}

/** @param stored a moment that the time was read from: an hour that comes twice in autumn is the same one again */
function momentOf(date: string, time: string, stored?: number | null): number {
  if (stored != null && ymd(stored) === date && timeOf(stored) === time) return stored - (stored % MINUTE);
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return parseISO(date).setHours(hours, minutes);
}

/** A finish that is not after the start is on the next day, found on the calendar: that night can have 7 or 9 hours. */
function finishAfter(start: number, { date, end }: TypedShift, stored?: number | null): number {
  const sameDay = momentOf(date, end, stored);
  return sameDay > start ? sameDay : momentOf(addDays(date, 1), end, stored);
}

/** The minutes of break that were typed, as one from the start, and after it any that is still on. */
function breaksOf(typed: TypedShift, start: number, stored?: Shift): readonly Break[] {
  if (stored && typed.breakMin === asTyped(stored).breakMin) return stored.breaks;
  const open = stored?.breaks.filter(({ end }) => end == null) ?? [];
  const length = Math.max(0, Number(typed.breakMin) || 0) * MINUTE;
  return length ? [{ start, end: start + length }, ...open] : open;
}

/**
 * The form shows whole minutes, and no date of the finish: less than what is stored. What was left as it was shown keeps
 * its stored moment.
 * @param stored the shift as it is stored now, for one that is being corrected
 */
export function timesOf(
  typed: TypedShift,
  stored?: Shift,
  now = Date.now(),
): Pick<Shift, 'date' | 'start' | 'end' | 'breaks'> {
  const shown = stored && asTyped(stored);
  const days = shown ? daysBetween(shown.date, typed.date) : 0;
  const from = stored && move(stored.start, days);
  const to = stored?.end == null ? null : move(stored.end, days);
  const sameStart = typed.start === shown?.start;
  const sameEnd = typed.end === shown?.end;
  // More than a day can't be typed: it stays until another finish is.
  const long = !!from && !!to && to - from > DAY;

  const start = from && sameStart && sameEnd ? from : momentOf(typed.date, typed.start, from);
  const end = sameEnd && (sameStart || long) ? to : typed.end ? finishAfter(start, typed, to) : null;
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
