/** Google Calendar, API version 3. The scope only reaches calendars that the app created. */
import { permissionError } from '../../cloudsync/adapter';
import { CALENDAR_SCOPE, forgetGoogleToken, googleToken } from '../../cloudsync/google/tokens';
import { asObject, asText, type Json } from '../../cloudsync/signin/http';
import { reason } from '../../core/base/text';
import { GOOGLE_REST } from '../../core/settings';
import { CAL_NAME, type CalendarEvent } from '../events';
import { isoOf, TZ } from '../moments';
import { truncate, type CalendarService, type EventTag, type ListedEvent } from './service';
import { calendarWebApi } from './web-api';

/**
 * The last filter is `huvo=1` in encoded form, the mark that `bodyOf` puts on each event. Events
 * without it, such as those the user typed in by hand, are not listed.
 */
const LIST_QUERY = 'maxResults=2500&singleEvents=true&privateExtendedProperty=huvo%3D1';

/** Google refuses an event whose description has more characters than this. */
const LONGEST_DESCRIPTION = 8192;

/** PATCH merges nested objects, and Google refuses a time that ends up with both a `date` and a `dateTime`. */
const CLEARED_TIME = { date: null, dateTime: null, timeZone: null };

export function googleCalendar(beforeRequest?: () => void): CalendarService {
  const { send, idOf, allPages, patch } = calendarWebApi({
    name: 'Google Calendar',
    base: `${GOOGLE_REST}/calendar/v3`,
    // Asks for a token without interaction, so an ordinary request never opens a sign-in window.
    // Only `signIn` and an interactive `ensureCalendar` do.
    token: () => googleToken(CALENDAR_SCOPE, false),
    forgetToken: signOut,
    expired: 'Google sign-in expired — tap Sync now to reconnect',
    goneStatuses: [404, 410],
    beforeRequest,
  });
  return {
    async ensureCalendar(keptId, interactive, beforeReplace) {
      // Comes before any request so that the window can still open within the user's tap. A
      // failure is rethrown as a permission error with the same reason.
      await googleToken(CALENDAR_SCOPE, interactive).catch(error => {
        throw permissionError(reason(error));
      });
      // A calendar that is gone gives an answer that isn't `ok`, and the code goes on to create
      // another.
      if (keptId && (await send('GET', calendarPath(keptId))).ok) return keptId;
      // Awaited before the new calendar is made, so if it fails, none is created.
      await beforeReplace?.();
      return idOf(await send('POST', '/calendars', { summary: CAL_NAME, timeZone: TZ() }));
    },
    async list(calendarId) {
      const path = `${calendarPath(calendarId)}/events?${LIST_QUERY}`;
      const items = await allPages(path, 'items', page => {
        // Without a token this returns the empty text, which marks the last page. Otherwise the
        // same query is repeated with the token added.
        const token = asText(page.nextPageToken);
        return token && `${path}&pageToken=${encodeURIComponent(token)}`;
      });
      return items.filter(item => item.status !== 'cancelled').map(listedEvent);
    },
    create: async (calendarId, event, tag) =>
      idOf(await send('POST', `${calendarPath(calendarId)}/events`, bodyOf(event, tag))),
    // An all-day event that becomes timed needs its old `date` set to null, which `CLEARED_TIME`
    // does. A new event has nothing to clear.
    update: (calendarId, eventId, event, tag) =>
      patch(eventPath(calendarId, eventId), bodyOf(event, tag, CLEARED_TIME)),
    async remove(calendarId, eventId) {
      await send('DELETE', eventPath(calendarId, eventId));
    },
    async signIn() {
      await googleToken(CALENDAR_SCOPE, true);
    },
    signOut,
  };
}

const signOut = (): void => forgetGoogleToken(CALENDAR_SCOPE);

/**
 * Google's calendar ids can contain characters such as "@", so they are encoded before they go
 * into a path.
 */
const calendarPath = (id: string): string => `/calendars/${encodeURIComponent(id)}`;
const eventPath = (calendarId: string, id: string): string =>
  `${calendarPath(calendarId)}/events/${encodeURIComponent(id)}`;

function bodyOf(event: CalendarEvent, tag: EventTag, timeDefaults = {}): Json {
  // The defaults are spread first so that real values replace the nulls: on an update,
  // '2026-03-03' gives that `date` with `dateTime` and `timeZone` null.
  const timeOf = (when: string | number): Json => ({
    ...timeDefaults,
    ...(typeof when === 'string' ? { date: when } : { dateTime: isoOf(when), timeZone: TZ() }),
  });
  return {
    summary: event.title,
    description: truncate(LONGEST_DESCRIPTION, event.description),
    location: event.location,
    start: timeOf(event.start),
    end: timeOf(event.end),
    status: event.status === 'TENTATIVE' ? 'tentative' : 'confirmed',
    extendedProperties: { private: { huvo: '1', huvoId: event.id, huvoZone: tag.zone, huvoSent: tag.sent } },
  };
}

/**
 * Reads back what `bodyOf` wrote. Missing tags become undefined, an unreadable change time becomes
 * 0, and the description and attendees are joined into one string that can be compared.
 */
function listedEvent(item: Json): ListedEvent {
  const [start, end] = [asObject(item.start), asObject(item.end)];
  const own = asObject(asObject(item.extendedProperties).private);
  return {
    id: asText(item.id),
    huvoId: asText(own.huvoId) || undefined,
    title: asText(item.summary),
    allDay: !!start.date,
    start: asText(start.date || start.dateTime),
    end: asText(end.date || end.dateTime),
    location: asText(item.location),
    zone: asText(own.huvoZone) || undefined,
    sent: asText(own.huvoSent) || undefined,
    extras: JSON.stringify([item.description, item.attendees]),
    updated: Date.parse(asText(item.updated)) || 0,
  };
}
