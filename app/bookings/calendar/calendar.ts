/** Which bookings stand on which days of a month, and what comes next. Days are compared as "YYYY-MM-DD" text. */
import { parseISO, ymd } from '../../core/base/dates';
import { by } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { byStart, covers, editDaysOf, endOf, isEditDay, onDay } from '../../core/store/queries';

/** The first day of the month that a day is in, or of one so many months later. */
export function monthOf(day: string, later = 0): string {
  const date = parseISO(day);
  return ymd(new Date(date.getFullYear(), date.getMonth() + later, 1));
}

export interface CalendarDay {
  day: string;
  /** By starting time, cancelled ones too. */
  bookings: Booking[];
}

interface CalendarMonth {
  /** Weekdays before the 1st. Weeks begin on Monday. */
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
  // Years of work are told from this month's once, not once a day.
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

/** Whether a booking is on a day for its post-production only. */
export const asEditDay = (booking: Booking, day: string): boolean =>
  !covers(booking, day) && isEditDay(booking, day);

interface Upcoming {
  booking: Booking;
  /** The shoot's first day until it is over, then the next edit day. */
  day: string;
}

/** What is still ahead, the next first. */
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
