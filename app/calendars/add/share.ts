/** Shares or downloads bookings as .ics files. */
import { FEED_NAME } from '../../cloudsync/adapter';
import type { Booking } from '../../core/store/model';
import { shareOrDownload } from '../../core/ui/save-or-share';
import { CAL_NAME, calendarBookings, editEvents } from '../events';
import { feedIcs, ICS_TYPE, icsFor } from '../ics';
import { summaryText } from './summary';

export function shareBooking(booking: Booking): Promise<void> {
  const { title = '' } = booking;
  const name = title.replace(/\W+/g, '_').replace(/^_+|_+$/g, '') || 'booking';
  return shareIcs(
    `${name}.ics`,
    icsFor([booking], editEvents([booking]), title),
    title,
    summaryText(booking),
  );
}

export const shareAll = (): Promise<void> =>
  shareIcs(FEED_NAME, feedIcs(), CAL_NAME, `${calendarBookings().length} bookings from Zarn`);

async function shareIcs(name: string, ics: string, title: string, text: string): Promise<void> {
  const file = new File([ics], name, { type: ICS_TYPE });
  await shareOrDownload(file, { title, text, saved: 'Calendar file saved' });
}
