/** Shares or downloads bookings as .ics files. */
import { FEED_NAME } from '../../cloudsync/adapter';
import type { Booking } from '../../core/store/model';
import { shareOrDownload } from '../../core/ui/save-or-share';
import { CAL_NAME, calendarBookings, editEvents, eventOf, type CalendarEvent } from '../events';
import { feedIcs, ICS_TYPE, icsFor } from '../ics';
import { datesText, summaryText } from './summary';

/** Shares a booking with its notes, crew and contacts, for the user's own calendar. */
export const shareForOwnCalendar = (booking: Booking): Promise<void> =>
  shareEvents(booking, eventsOf(booking), summaryText(booking));

/** Shares only the title, dates and place, for the client or anyone else. */
export const shareBooking = (booking: Booking): Promise<void> =>
  shareEvents(
    booking,
    eventsOf(booking).map(event => ({ ...event, description: '' })),
    datesText(booking),
  );

const eventsOf = (booking: Booking): CalendarEvent[] => [eventOf(booking), ...editEvents([booking])];

function shareEvents({ title = '' }: Booking, events: CalendarEvent[], text: string): Promise<void> {
  const name = title.replace(/\W+/g, '_').replace(/^_+|_+$/g, '') || 'booking';
  return shareIcs(`${name}.ics`, icsFor([], events, title), title, text);
}

export const shareAll = (): Promise<void> =>
  shareIcs(FEED_NAME, feedIcs(), CAL_NAME, `${calendarBookings().length} bookings from Zarn`);

async function shareIcs(name: string, ics: string, title: string, text: string): Promise<void> {
  const file = new File([ics], name, { type: ICS_TYPE });
  await shareOrDownload(file, { title, text, saved: 'Calendar file saved' });
}
