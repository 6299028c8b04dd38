/** Stands in for the calendar service of the iPhone's shell, which can't run here. */
import { addDays, parseISO, ymd } from '../../app/core/base/dates';
import type { PhoneCalendar, PhoneEvent, PhonePermission, PhoneServices } from '../../app/core/phone-shell';
import { CalendarAccount, type EventContent, type StoredEvent } from './calendar-account';

/** The phone silently cuts a longer query down to its first four years. */
const LONGEST_QUERY = 4 * 365 * 86_400_000;
/**
 * `phoneEventOf` appends the key, and the zone and sent time if there is a zone; `contentOf` reads
 * them back from the query.
 */
const EVENT_URL = 'https://zarn.example/?event=';

/**
 * Tests arrange and inspect `account`, while the app sees only `service`, which checks access and
 * translates between the phone's event format and the stored one.
 */
export class PhoneCalendars {
  readonly account = new CalendarAccount();
  /** Overrides for a calendar's properties, by id. By default a calendar is local and writable. */
  readonly details = new Map<string, Partial<PhoneCalendar>>();
  access: PhonePermission = 'granted';

  /**
   * Every function here is async, so an error thrown by the helpers reaches the app as a rejected
   * promise.
   */
  readonly service: PhoneServices['Calendar'] = {
    permissions: async () => ({ read: this.access, write: this.access }),
    request: async () => this.access,
    calendars: async () =>
      [...this.#allowed().calendars].map(([id, title]) => ({
        id,
        title,
        source: { type: 0, title: 'Default' },
        ...this.details.get(id),
      })),
    createCalendar: async ({ title }) => ({ id: this.#forWriting().addCalendar(title) }),
    // An event counts if it overlaps the range, ends included. A ten-year query from 1 January
    // 2026 is cut after 1,460 days, on 31 December 2029, and later events are left out without an
    // error.
    events: async ({ from, to }) =>
      this.#allowed()
        .events.map(phoneEventOf)
        .filter(
          ({ startDate, endDate }) => endDate >= from && startDate <= Math.min(to, from + LONGEST_QUERY),
        ),
    create: async ({ calendarId = '', ...event }) => {
      if (!this.account.calendars.has(calendarId)) throw new Error('No such calendar');
      return { id: this.#forWriting().add(calendarId, contentOf(event)).id };
    },
    update: async event => this.#forWriting().edit(this.#find(event.id), contentOf(event)),
    remove: async ({ id }) => this.#forWriting().remove(this.#find(id)),
    prompt: async () => null,
  };

  #allowed(): CalendarAccount {
    if (this.access !== 'granted') throw new Error('No access to the calendar');
    return this.account;
  }

  /**
   * Access is checked before the count goes up, so a refused call leaves `writes` unchanged.
   */
  #forWriting(): CalendarAccount {
    this.#allowed().writes++;
    return this.account;
  }

  #find(id: string): StoredEvent {
    const event = this.account.byId(id);
    if (!event) throw new Error('No such event');
    return event;
  }
}

/** An all-day event covers every day that it touches, so one that ends at the next midnight is a day longer. */
function contentOf({ title = '', description = '', location = '', ...event }: PhoneEvent): EventContent {
  const { isAllDay, startDate = NaN, endDate = NaN, url } = event;
  // A missing date becomes NaN, for which every comparison is false, so the negated test refuses
  // it too. Equal dates pass.
  if (!(endDate >= startDate)) throw new Error('The start date must be before the end date');
  // An event without a URL gets a blank one with no query, which leaves key, zone and sent
  // undefined.
  const query = new URL(url ?? 'about:blank').searchParams;
  return {
    key: query.get('event') ?? undefined,
    zone: query.get('zone') ?? undefined,
    sent: query.get('sent') ?? undefined,
    title,
    description,
    location,
    start: isAllDay ? ymd(startDate) : startDate,
    end: isAllDay ? addDays(ymd(endDate), 1) : endDate,
  };
}

/**
 * Stored all-day events end on the day after the last. One from 2026-03-03 to 2026-03-04 is given
 * an end one second before 4 March, and `contentOf` adds the day again when it comes back.
 */
const phoneEventOf = ({
  id,
  calendarId,
  key,
  zone,
  sent,
  title,
  start,
  end,
  updated,
  ...event
}: StoredEvent) => ({
  id,
  calendarId,
  title,
  description: event.description,
  location: event.location,
  isAllDay: typeof start === 'string',
  startDate: typeof start === 'string' ? parseISO(start).getTime() : start,
  endDate: typeof end === 'string' ? parseISO(end).getTime() - 1000 : end,
  url:
    key &&
    EVENT_URL + encodeURIComponent(key) + (zone ? `&zone=${encodeURIComponent(zone)}&sent=${sent}` : ''),
  lastModifiedDate: updated,
});
