/** The contract between the two-way sync and a calendar. Every failure is an error whose message can be shown. */
import type { CalendarEvent } from '../events';
import { isDay } from '../moments';

/** What an event carries besides its key. Older events carry nothing more. */
export interface EventTag {
  /** The IANA time zone in which the event's times are those of the booking. */
  zone: string;
  /** Which version of the event the app sent. See `sync/parts.ts`. */
  sent: string;
}

export interface ListedEvent extends Partial<EventTag> {
  id: string;
  /** The event key. Absent on events that the app didn't create. */
  huvoId?: string;
  title: string;
  allDay: boolean;
  /** A date if `allDay`, with an exclusive end. Otherwise a date-time, which is local unless it has an offset. */
  start: string;
  end: string;
  location: string;
  /** The description and guests as far as the calendar lists them, to tell a copy that the user has made their own. */
  extras?: string;
  /** When the event last changed, by the calendar's own clock. 0 if the calendar doesn't say. */
  updated: number;
}

/** A time range in epoch ms. */
export interface TimeSpan {
  from: number;
  to: number;
}

export interface CalendarService {
  /**
   * Returns the id of the app's calendar, creating it if needed. With `interactive` it may open a sign-in, so it must
   * be called straight from a tap. The other methods never open one.
   * @param beforeReplace Google and Microsoft await this before they look for or create a calendar to replace `keptId`
   */
  ensureCalendar(
    keptId: string | null,
    interactive: boolean,
    beforeReplace?: () => Promise<unknown>,
  ): Promise<string>;
  /** @param span the minimum time range to list, for a calendar that can't list all of its events */
  list(calendarId: string, span?: TimeSpan): Promise<ListedEvent[]>;
  /** Returns the new event's id. Throws `RequestRefused` if the event may be the problem, and so does `update`. */
  create(calendarId: string, event: CalendarEvent, tag: EventTag): Promise<string>;
  update(calendarId: string, eventId: string, event: CalendarEvent, tag: EventTag): Promise<void>;
  remove(calendarId: string, eventId: string): Promise<void>;
  signIn(): Promise<void>;
  signOut(): void;
}

/** Creates a service for one run. It calls `beforeRequest` ahead of every request, which may throw to stop the run. */
export type ServiceFactory = (beforeRequest?: () => void) => CalendarService;

/** The calendar doesn't accept a request, and won't if it is repeated. It may still accept other events. */
export class RequestRefused extends Error {}

export const unreadableCalendar = (calendarName: string): Error =>
  new Error(`${calendarName} sent an answer that Zarn could not read`);

/** Cuts a text to so many characters, without leaving half of an emoji at its end. */
export const truncate = (length: number, text: string): string =>
  text.length > length ? `${text.slice(0, length - 1).replace(/[\uD800-\uDBFF]$/, '')}…` : text;

/** Whether a listed event has an id and times that make sense. Anything else must not reach a booking. */
export function isValidEvent({ id, allDay, start, end }: ListedEvent): boolean {
  if (!id) return false;
  if (allDay) return isDay(start) && isDay(end);
  const isDateTime = (text: string): boolean => isDay(text.slice(0, 10)) && text[10] === 'T';
  return isDateTime(start) && isDateTime(end) && Date.parse(start) <= Date.parse(end);
}
