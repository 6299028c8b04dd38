/** Formats a booking's dates, times and status for display. */
import { fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import type { Booking, EditDay, Status } from '../core/store/model';
import { endOf } from '../core/store/queries';
import { slugStatus } from './workflow/stages';

/** Formats the booking's date, or its first and last dates, as in "3 Mar → 5 Mar". */
export const dateRange = (booking: Booking, format: (day: string) => string): string =>
  [booking.date, endOf(booking)]
    .filter((day, at, days) => days.indexOf(day) === at)
    .map(format)
    .join(' → ');

/** Returns "08:00" or "08:00–18:00", or an empty string if there is no start time. */
export const timesText = ({ start, end }: { start?: string; end?: string }): string =>
  start ? [start, end].filter(Boolean).join('–') : '';

/** Formats an edit day, as in "Tue 3 Mar 09:00–17:00". */
export const editDayText = (day: EditDay): string =>
  [fmtShort(day.date), timesText(day)].filter(Boolean).join(' ');

export const pill = (status: Status = 'Enquiry'): HTMLElement =>
  h('span', { class: `pill st-${slugStatus(status)}` }, status);
