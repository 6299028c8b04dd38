/** Writes events as iCalendar 2.0 (RFC 5545). Times are in UTC, so the file needs no time-zone definitions. */
import { FEED_NAME } from '../cloudsync/adapter';
import { icsFold, icsText } from '../core/base/text';
import { CALENDAR_PRODUCT } from '../core/settings';
import type { FeedFile } from '../core/store/cloud';
import type { Booking } from '../core/store/model';
import {
  bookingEvents,
  CAL_NAME,
  calendarBookings,
  dueEvents,
  editEvents,
  type CalendarEvent,
} from './events';
import { compactForm } from './moments';

export const ICS_TYPE = 'text/calendar';

/** The format forbids control characters other than the tab, and some readers take a lone CR for the end of a line. */
const CONTROL_CHARACTERS = /[^\P{Cc}\t]/gu;

export function icsFor(
  bookings: readonly Booking[],
  extraEvents: readonly CalendarEvent[] = [],
  name = CAL_NAME,
): string {
  const now = Date.now();
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    `PRODID:-//Zarn//${CALENDAR_PRODUCT}//EN`,
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    `X-WR-CALNAME:${icsText(name)}`,
    'X-PUBLISHED-TTL:PT1H',
    'REFRESH-INTERVAL;VALUE=DURATION:PT1H',
    ...[...bookingEvents(bookings), ...extraEvents].flatMap(event => eventLines(event, now)),
    'END:VCALENDAR',
  ]
    .map(line => `${icsFold(line.replace(CONTROL_CHARACTERS, ' '))}\r\n`)
    .join('');
}

export const feedIcs = (): string => icsFor(calendarBookings(), [...dueEvents(), ...editEvents()]);

export const feedFile = (): FeedFile => ({ name: FEED_NAME, text: feedIcs(), type: ICS_TYPE });

function eventLines(event: CalendarEvent, now: number): string[] {
  const valueType = event.allDay ? ';VALUE=DATE' : '';
  // A damaged timestamp must not stop the whole file from being written.
  const modified = new Date(event.updatedAt ?? NaN).getTime() || now;
  return [
    'BEGIN:VEVENT',
    `UID:${event.uid}`,
    `DTSTAMP:${compactForm(now)}`,
    `LAST-MODIFIED:${compactForm(modified)}`,
    `DTSTART${valueType}:${compactForm(event.start)}`,
    `DTEND${valueType}:${compactForm(event.end)}`,
    `SUMMARY:${icsText(event.title)}`,
    ...(event.location ? [`LOCATION:${icsText(event.location)}`] : []),
    `DESCRIPTION:${icsText(event.description)}`,
    `STATUS:${event.status}`,
    'END:VEVENT',
  ];
}
