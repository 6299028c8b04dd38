/** Works out which bookings fall on each day of a month, and which come next. Days compare as "YYYY-MM-DD" strings. */
import { parseISO, ymd } from '../../core/base/dates';
import { by } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { byStart, covers, editDaysOf, endOf, isEditDay, onDay } from '../../core/store/queries';

/** Returns the first day of the month that contains `day`, moved by `later` months. */
export function monthOf(day: string, later = 0): string {
  const date = parseISO(day);
  return ymd(new Date(date.getFullYear(), date.getMonth() + later, 1));
}

export interface CalendarDay {
  day: string;
  /** Sorted by start time. Includes cancelled bookings. */
  bookings: Booking[];
}

interface CalendarMonth {
  /** The number of empty cells before the 1st. Weeks begin on Monday. */
  blanks: number;
  days: CalendarDay[];
}

export function monthGrid(bookings: readonly Booking[], cursor: string): CalendarMonth {
  const first = parseISO(cursor);
  const length = new Date(first.getFullYear(), first.getMonth() + 1, 0).getDate();
  const days = Array.from({ length }, (_, at) =>
    ymd(new Date(first.getFullYear(), first.getMonth(), at + 1)),
  );
  const [start = '', end = ''] = [days[0], days.at(-1)];
  // Filter to this month first, so that years of bookings are not scanned once per day.
  const near = bookings
    .filter(
      booking =>
        (booking.date <= end && start <= endOf(booking)) ||
        editDaysOf(booking).some(({ date }) => start <= date && date <= end),
    )
    .sort(byStart);
  return {
    blanks: (first.getDay() + 6) % 7,
    days: days.map(day => ({ day, bookings: near.filter(booking => onDay(booking, day)) })),
  };
}

/** Returns true if `day` is one of the booking's edit days and not also a shoot day. */
export const isOnlyEditDay = (booking: Booking, day: string): boolean =>
  !covers(booking, day) && isEditDay(booking, day);

interface Upcoming {
  booking: Booking;
  /** The shoot's first day or, once the shoot is over, its next edit day. */
  day: string;
}

/** Returns the current and upcoming bookings, soonest first. */
export function nextUp(bookings: readonly Booking[], today: string, most = 4): Upcoming[] {
  const ahead: Upcoming[] = [];
  for (const booking of bookings) {
    if (booking.status === 'Cancelled') continue;
    const day =
      endOf(booking) >= today ? booking.date : editDaysOf(booking).find(({ date }) => date >= today)?.date;
    if (day) ahead.push({ booking, day });
  }
  return ahead.sort(by(({ booking, day }) => day + (booking.start ?? ''))).slice(0, most);
}
