/** The phone's own calendar, through the phone shell. The event key is stored in the event's URL field. */
import { addDays, ymd } from '../../core/base/dates';
import { reason } from '../../core/base/text';
import { calendar } from '../../core/native';
import type { PhoneCalendar, PhoneEvent } from '../../core/phone-shell';
import { SITE } from '../../core/settings';
import { CAL_NAME, type CalendarEvent } from '../events';
import { DAY } from '../moments';
import { ALL_DAY_SHORTFALL_MS, phoneEventOf } from '../phone-event';
import {
  RequestRefused,
  type CalendarService,
  type EventTag,
  type ListedEvent,
  type TimeSpan,
} from './service';

/** This range around today is always listed, so that an event dragged far from its booking is still found. */
const LOOK_BACK = 400 * DAY;
const LOOK_AHEAD = 3 * 366 * DAY;
/** The phone returns at most four years of events per query. */
const QUERY_LENGTH = 3 * 365 * DAY;
const LOCAL_SOURCE = 0;

export function phoneCalendar(beforeRequest?: () => void): CalendarService {
  function bridge(): typeof calendar {
    beforeRequest?.();
    return calendar;
  }

  async function eventsIn({ from, to }: TimeSpan): Promise<PhoneEvent[]> {
    const found = new Map<string | undefined, PhoneEvent>();
    for (let start = from; start < to; start += QUERY_LENGTH)
      for (const event of await bridge().events(start, Math.min(to, start + QUERY_LENGTH))) {
        // All occurrences of a repeating event share one id. Only the earliest is compared with the booking.
        const other = found.get(event.id);
        if (!other || Number(event.startDate) <= Number(other.startDate)) found.set(event.id, event);
      }
    return [...found.values()];
  }

  return {
    async ensureCalendar(keptId, interactive) {
      // The user may have revoked calendar access. The error from `signIn` tells them where to grant it again.
      if (interactive) await signIn();
      const all = await bridge().calendars();
      const found = all.find(({ id }) => id === keptId) ?? all.find(isOurs);
      return found?.id ?? bridge().createCalendar(CAL_NAME);
    },
    async list(calendarId, span) {
      const now = Date.now();
      const events = await eventsIn({
        from: Math.min(now - LOOK_BACK, span?.from ?? now),
        to: Math.max(now + LOOK_AHEAD, span?.to ?? now),
      });
      return events.filter(event => event.calendarId === calendarId && keyOf(event)).map(listedEvent);
    },
    create: (calendarId, event, tag) => orRefused(bridge().create(bodyOf(calendarId, event, tag))),
    update: (calendarId, id, event, tag) =>
      orRefused(bridge().update({ ...bodyOf(calendarId, event, tag), id })),
    remove: async (_, id) => bridge().remove(id),
    signIn,
    signOut() {},
  };
}

async function signIn(): Promise<void> {
  if ((await calendar.access()) !== 'granted')
    throw new Error(
      'Zarn needs access to the calendar. Allow it under Settings → Zarn → Calendars, then try again.',
    );
}

/** A calendar of the same name in a Google or Outlook account on the phone belongs to the account link. */
const isOurs = ({ title, allowsContentModifications, source }: PhoneCalendar): boolean =>
  title === CAL_NAME &&
  allowsContentModifications !== false &&
  (source?.type === LOCAL_SOURCE || /icloud/i.test(source?.title ?? ''));

/** The phone doesn't say why it fails to save an event. Lost access has already ended the run by then. */
const orRefused = <T>(saving: Promise<T>): Promise<T> =>
  saving.catch(cause => {
    throw new RequestRefused(reason(cause), { cause });
  });

const bodyOf = (calendarId: string, event: CalendarEvent, tag: EventTag): PhoneEvent => ({
  ...phoneEventOf(event),
  url: `${SITE}?event=${encodeURIComponent(event.id)}&zone=${encodeURIComponent(tag.zone)}&sent=${tag.sent}`,
  calendarId,
});

const keyOf = ({ url }: PhoneEvent): string | undefined => valueIn(url, /[?&]event=([^&#]*)/);

function valueIn(url: string | undefined, field: RegExp): string | undefined {
  try {
    return decodeURIComponent(field.exec(url ?? '')?.[1] ?? '') || undefined;
  } catch {
    // The app never writes a malformed escape, so this is someone else's event.
    return undefined;
  }
}

function listedEvent(event: PhoneEvent): ListedEvent {
  const [start, end] = timesOf(event);
  return {
    id: event.id ?? '',
    huvoId: keyOf(event),
    title: event.title ?? '',
    allDay: !!event.isAllDay,
    start,
    end,
    location: event.location ?? '',
    zone: valueIn(event.url, /[?&]zone=([^&#]*)/),
    sent: valueIn(event.url, /[?&]sent=([^&#]*)/),
    extras: event.description,
    updated: Number(event.lastModifiedDate) || 0,
  };
}

function timesOf({ isAllDay, startDate, endDate }: PhoneEvent): [start: string, end: string] {
  const [from, to] = [startDate ?? NaN, endDate ?? NaN];
  // `toJSON` returns null for an invalid date, where `toISOString` throws.
  if (!isAllDay) return [new Date(from).toJSON() ?? '', new Date(to).toJSON() ?? ''];
  const [start, end] = [ymd(from), ymd(to + ALL_DAY_SHORTFALL_MS)];
  return [start, end > start ? end : addDays(start, 1)];
}
