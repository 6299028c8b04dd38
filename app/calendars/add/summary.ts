/** A booking as plain text, for an email or the share sheet. */
import { fmtLong, fmtShort } from '../../core/base/dates';
import { mailUrl } from '../../core/base/links';
import { joinWithDots } from '../../core/base/text';
import type { Booking, EditDay } from '../../core/store/model';
import { editDaysOf, endOf } from '../../core/store/queries';
import { eventOf } from '../events';

/** The title, dates and place, which the client may know too. */
export function datesText(booking: Booking): string {
  const { title, location } = eventOf(booking);
  const days = [...new Set([booking.date, endOf(booking)])].map(fmtLong).join(' → ');
  const editDays = editDaysOf(booking).map(day => `${fmtShort(day.date)} ${timesOf(day)}`.trim());
  return [
    title,
    joinWithDots(days, timesOf(booking)),
    ...(editDays.length ? [`Edit days: ${editDays.join(', ')}`] : []),
    ...(location ? [`Where: ${location}`] : []),
  ].join('\n');
}

/** Everything that the user's own calendar gets, with the notes, the crew and the contacts. */
export const summaryText = (booking: Booking): string =>
  `${datesText(booking)}\n\n${eventOf(booking).description}`;

export const mailtoLink = (booking: Booking): string =>
  mailUrl('', {
    subject: `Booking: ${booking.title ?? ''} — ${fmtShort(booking.date)}`,
    body: summaryText(booking),
  });

const timesOf = ({ start = '', end }: Booking | EditDay): string =>
  start && end ? `${start}–${end}` : start;
