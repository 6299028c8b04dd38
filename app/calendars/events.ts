/** Builds the calendar events for bookings, deliverables and edit days. The events are never stored. */
import { addDays, momentOf, ymd } from '../core/base/dates';
import { count } from '../core/base/text';
import { UID_DOMAIN } from '../core/settings';
import { db } from '../core/store/database';
import type { Booking, Deliverable, EditDay } from '../core/store/model';
import { activeBookings, editDaysOf, endOf } from '../core/store/queries';
import { endAfter, isDay, isTime } from './moments';

/** `end` is exclusive: for an all-day event it is the day after the event's last day. */
type EventTimes =
  { allDay: true; start: string; end: string } | { allDay: false; start: number; end: number };

export type CalendarEvent = EventTimes & {
  /**
   * The event key: a booking id, a `deliverableEventKey` or an `editDayEventKey`. The two-way sync matches events to
   * records by it.
   */
  id: string;
  uid: string;
  title: string;
  location: string;
  description: string;
  status: 'CONFIRMED' | 'TENTATIVE' | 'CANCELLED';
  updatedAt: number | undefined;
};

/** The name of the feed and of every calendar that the app creates. */
export const CAL_NAME = 'Zarn bookings';

export const deliverableEventKey = (deliverable: Deliverable): string => `del:${deliverable.id}`;
export const editDayEventKey = (booking: Booking, day: EditDay): string => `edit:${booking.id}:${day.date}`;

/** A booking whose date is damaged has no event of its own. Check this before calling `eventOf`. */
export const hasEvent = (booking: Booking): boolean => isDay(booking.date);

/** @param records pass one `indexRecords()` when making many events */
export function eventOf(booking: Booking, records = indexRecords()): CalendarEvent {
  const { id, status, updatedAt } = booking;
  const venue = records.venues.get(booking.venueId ?? '');
  return {
    id,
    uid: uidOf(id),
    title: titleOf(booking),
    ...shootTimes(booking),
    location: (booking.address || venue?.address || '').replace(/\r?\n/g, ', '),
    description: describe(booking, records),
    status: status === 'Cancelled' ? 'CANCELLED' : status === 'Enquiry' ? 'TENTATIVE' : 'CONFIRMED',
    updatedAt,
  };
}

export function bookingEvents(bookings: readonly Booking[]): CalendarEvent[] {
  const records = indexRecords();
  return bookings.filter(hasEvent).map(booking => eventOf(booking, records));
}

/** The bookings that belong in a calendar. The practice booking of the tutorials does not. */
export const calendarBookings = (): Booking[] => activeBookings().filter(({ practice }) => !practice);

export const dueEvents = (): CalendarEvent[] =>
  calendarBookings().flatMap(booking =>
    (booking.deliverables ?? []).flatMap(deliverable =>
      isDay(deliverable.due) && deliverable.status !== 'Delivered'
        ? dueEvent(booking, deliverable, deliverable.due)
        : [],
    ),
  );

export const editEvents = (bookings: readonly Booking[] = calendarBookings()): CalendarEvent[] =>
  bookings.flatMap(booking =>
    editDaysOf(booking)
      .filter(day => isDay(day.date))
      .map(day => editEvent(booking, day)),
  );

/** The two-way sync stores this text, and sends an event again when it has changed. */
export const hashOf = ({ title, allDay, start, end, location, description, status }: CalendarEvent): string =>
  JSON.stringify([title, allDay, start, end, location, description, status]);

export const startDayOf = (event: EventTimes): string => (event.allDay ? event.start : ymd(event.start));

/** Indexes venues, crew and gear by id. Searching the lists for every booking would take quadratic time. */
export const indexRecords = () => ({
  venues: new Map(db.venues.map(venue => [venue.id, venue])),
  crew: new Map(db.crew.map(person => [person.id, person])),
  gear: new Set(db.gear.map(item => item.id)),
});

function shootTimes(booking: Booking): EventTimes {
  const lastDay = isDay(endOf(booking)) ? endOf(booking) : booking.date;
  if (!isTime(booking.start)) return wholeDays(booking.date, lastDay);
  const start = momentOf(booking.date, booking.start);
  const end = momentOf(lastDay, isTime(booking.end) ? booking.end : booking.start);
  return { allDay: false, start, end: end > start ? end : endAfter(start, lastDay, booking.end) };
}

function describe(booking: Booking, records: ReturnType<typeof indexRecords>): string {
  const crew = (booking.crew ?? [])
    .flatMap(id => records.crew.get(id) ?? [])
    .map(({ name, role }) => withAside(name, role));
  const contacts = (booking.stakeholders ?? []).map(({ name, role, phone }) => join(' ', name, role, phone));
  const items = (booking.gear ?? []).filter(id => records.gear.has(id)).length;
  const facts = join(
    '\n',
    labelled('Client', booking.client),
    `Status: ${booking.status ?? ''}`,
    labelled('Venue', records.venues.get(booking.venueId ?? '')?.name),
    labelled('Crew', join(', ', ...crew)),
    labelled('Contacts', join('; ', ...contacts)),
    items > 0 && `Equipment: ${count(items, 'item')}`,
  );
  return join('\n\n', facts, booking.notes, footer(booking));
}

function dueEvent(booking: Booking, deliverable: Deliverable, due: string): CalendarEvent {
  const { name, duration, status = '' } = deliverable;
  return {
    id: deliverableEventKey(deliverable),
    uid: uidOf(`del-${deliverable.id}`),
    title: `Deliver: ${join(' — ', name, booking.title)}`,
    ...wholeDays(due, due),
    location: '',
    description: [
      join(' for ', booking.title, booking.client),
      `Deliverable: ${withAside(name, duration)}`,
      `Status: ${status}`,
      '',
      footer(booking),
    ].join('\n'),
    status: 'CONFIRMED',
    updatedAt: booking.updatedAt,
  };
}

function editEvent(booking: Booking, day: EditDay): CalendarEvent {
  const start = momentOf(day.date, day.start);
  return {
    id: editDayEventKey(booking, day),
    uid: uidOf(`edit-${booking.id}-${day.date}`),
    title: `Edit: ${titleOf(booking)}`,
    ...(isTime(day.start)
      ? { allDay: false, start, end: endAfter(start, day.date, day.end) }
      : wholeDays(day.date, day.date)),
    location: '',
    description: `Edit day for ${withAside(booking.title, booking.client)}\n\n${footer(booking)}`,
    status: booking.status === 'Cancelled' ? 'CANCELLED' : 'CONFIRMED',
    updatedAt: booking.updatedAt,
  };
}

const wholeDays = (first: string, last: string): EventTimes => ({
  allDay: true,
  start: first,
  end: addDays(last, 1),
});

const join = (separator: string, ...parts: (string | false | undefined)[]): string =>
  parts.filter(Boolean).join(separator);
const labelled = (label: string, value?: string): string => (value ? `${label}: ${value}` : '');
const withAside = (text?: string, aside?: string): string => join(' ', text, aside && `(${aside})`);
const titleOf = ({ title, client }: Booking): string => join(' — ', title, client);
const footer = ({ id }: Booking): string => `Zarn booking ${id}`;
const uidOf = (name: string): string => `zarn-${name}@${UID_DOMAIN}`;
