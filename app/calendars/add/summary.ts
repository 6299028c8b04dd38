/** A booking as plain text, for an email or the share sheet. */
import { fmtLong, fmtShort } from '../../core/base/dates';
import { mailUrl } from '../../core/base/links';
import { joinWithDots } from '../../core/base/text';
import type { Booking, EditDay } from '../../core/store/model';
import { editDaysOf, endOf } from '../../core/store/queries';
import { eventOf } from '../events';

export function summaryText(booking: Booking): string {
  const { title, location, description } = eventOf(booking);
  const days = [...new Set([booking.date, endOf(booking)])].map(fmtLong).join(' → ');
  const editDays = editDaysOf(booking).map(day => `${fmtShort(day.date)} ${timesOf(day)}`.trim());
  return [
    title,
    joinWithDots(days, timesOf(booking)),
    ...(editDays.length ? [`Edit days: ${editDays.join(', ')}`] : []),
    ...(location ? [`Where: ${location}`] : []),
    '',
    description,
  ].join('\n');
}

export const mailtoLink = (booking: Booking): string =>
  mailUrl('', {
    subject: `Booking: ${booking.title ?? ''} — ${fmtShort(booking.date)}`,
    body: summaryText(booking),
  });

const timesOf = ({ start = '', end }: Booking | EditDay): string =>
  start && end ? `${start}–${end}` : start;
