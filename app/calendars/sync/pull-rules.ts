/** Turns an edit made in the calendar into a change of the booking. */
import { addDays, timeOfDay, daysBetween, ymd } from '../../core/base/dates';
import type { Booking } from '../../core/store/model';
import { endOf } from '../../core/store/queries';
import { eventOf, type CalendarEvent } from '../events';
import { localDateTime } from '../moments';
import type { ListedEvent } from '../services/service';
import { words, type EventPart } from './parts';

type Schedule = Record<'date' | 'endDate' | 'start' | 'end', string>;

/** An empty value clears the field. */
export type BookingPatch = Partial<Schedule & Record<'title' | 'address', string>>;

/**
 * Returns the fields that a calendar edit changes, or null. The listed event is compared with the event as it was sent,
 * not with the booking: an end time that the app made up (one hour, for a shoot without a finish) is not an edit.
 * @param changedHere the parts to leave alone, because they were changed in the app too
 */
export function patchFromEvent(
  booking: Booking,
  listed: ListedEvent,
  sent = eventOf(booking),
  changedHere: readonly EventPart[] = [],
): BookingPatch | null {
  const fields: BookingPatch = {};
  if (!changedHere.includes('times'))
    Object.assign(
      fields,
      listed.allDay ? allDaySchedule(listed, sent) : timedSchedule(booking, listed, sent),
    );
  if (!changedHere.includes('title') && words(listed.title) !== words(sent.title)) {
    const title = withoutClient(words(listed.title), words(booking.client));
    if (title && title !== words(booking.title)) fields.title = title;
  }
  if (!changedHere.includes('place') && words(listed.location) !== words(sent.location))
    fields.address = listed.location;

  const changed = Object.entries(fields).filter(
    ([field, value]) => value !== (booking[field as keyof BookingPatch] ?? ''),
  );
  return changed.length ? Object.fromEntries(changed) : null;
}

function allDaySchedule({ start, end }: ListedEvent, sent: CalendarEvent): Schedule | null {
  if (start === sent.start && end === sent.end) return null;
  return { date: start, endDate: ifAfter(start, addDays(end, -1)), start: '', end: '' };
}

function timedSchedule(booking: Booking, listed: ListedEvent, sent: CalendarEvent): Schedule | null {
  const [from, to] = [Date.parse(listed.start), Date.parse(listed.end)];
  const endMoved = moved(sent.end, to);
  if (!moved(sent.start, from) && !endMoved) return null;

  const [date, start] = [ymd(from), timeOfDay(from)];
  const lastDay = endOf(booking);
  const severalDays = lastDay > booking.date;
  const keptItsLength = !sent.allDay && (!endMoved || to - from === sent.end - sent.start);
  if (keptItsLength && !booking.end) {
    const shift = endMoved ? daysBetween(booking.date, date) : 0;
    return { date, start, end: '', endDate: severalDays ? ifAfter(date, addDays(lastDay, shift)) : '' };
  }
  // Storing a finish equal to the start would make the shoot last 24 hours.
  if (to === from) return { date, start, end: '', endDate: '' };

  const end = timeOfDay(to);
  const overnight = daysBetween(date, ymd(to)) === 1 && !severalDays && end <= start;
  return { date, start, end, endDate: overnight ? '' : ifAfter(date, ymd(to)) };
}

/**
 * Whether an event's start or end was moved. This compares local times, not timestamps: Microsoft returns times
 * without an offset, which are ambiguous in the repeated hour when daylight saving ends.
 */
const moved = (sent: string | number, listed: number): boolean =>
  typeof sent === 'string' || localDateTime(sent) !== localDateTime(listed);

const ifAfter = (first: string, day: string): string => (day > first ? day : '');

function withoutClient(title: string, client: string): string {
  const ending = ` — ${client}`;
  return client && title.endsWith(ending) ? title.slice(0, -ending.length).trim() : title;
}
