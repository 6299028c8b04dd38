/** Outlook calendars, through Microsoft Graph version 1.0. */
import { permissionError } from '../../cloudsync/adapter';
import {
  forgetMicrosoftToken,
  microsoftSignOut,
  microsoftToken,
  MS_CAL,
} from '../../cloudsync/microsoft/auth';
import { SIGN_IN_AGAIN } from '../../cloudsync/microsoft/errors';
import { asObject, objectsIn, asText, type Json } from '../../cloudsync/signin/http';
import { LINKED_PROVIDER } from '../../core/keys';
import { MICROSOFT_GRAPH } from '../../core/settings';
import { lsGet } from '../../core/store/device';
import { CAL_NAME, type CalendarEvent } from '../events';
import { isoOf, localDateTime, TZ } from '../moments';
import { unreadableCalendar, type CalendarService, type EventTag, type ListedEvent } from './service';
import { calendarWebApi } from './web-api';

const NAME = 'Microsoft 365';
const GRAPH = `${MICROSOFT_GRAPH}/v1.0`;

/** The extended property that holds the event key. */
const MS_PROP = 'String {66f5a359-4659-4830-9070-00047ec6ac6e} Name HuvoId';
const ZONE_PROP = MS_PROP.replace('HuvoId', 'HuvoZone');
const SENT_PROP = MS_PROP.replace('HuvoId', 'HuvoSent');
const PROPERTIES = [MS_PROP, ZONE_PROP, SENT_PROP].map(id => `id eq '${id}'`).join(' or ');

const BY_NAME = `/me/calendars?$filter=${encodeURIComponent(`name eq '${CAL_NAME}'`)}`;
const LIST_QUERY = [
  '$top=500',
  '$select=id,subject,start,end,isAllDay,location,lastModifiedDateTime,bodyPreview,attendees',
  `$expand=${encodeURIComponent(`singleValueExtendedProperties($filter=${PROPERTIES})`)}`,
].join('&');

export function microsoftCalendar(beforeRequest?: () => void): CalendarService {
  const { send, idOf, listOf, allPages, patch } = calendarWebApi({
    name: NAME,
    base: GRAPH,
    token: () => microsoftToken([MS_CAL], false, 'calendar'),
    forgetToken: () => forgetMicrosoftToken([MS_CAL]),
    expired: 'Microsoft wants you to sign in again — tap Sync now',
    goneStatuses: [404],
    headers: { Prefer: `outlook.timezone="${TZ()}"` },
    beforeRequest,
  });
  return {
    async ensureCalendar(keptId, interactive, beforeReplace) {
      if (interactive) await tokenOrSignIn();
      if (keptId && (await send('GET', `/me/calendars/${keptId}`)).ok) return keptId;
      await beforeReplace?.();
      const [named] = listOf(await send('GET', BY_NAME), 'value');
      return asText(named?.id) || idOf(await send('POST', '/me/calendars', { name: CAL_NAME }));
    },
    list: async calendarId =>
      (await allPages(`/me/calendars/${calendarId}/events?${LIST_QUERY}`, 'value', nextPath)).map(
        listedEvent,
      ),
    create: async (calendarId, event, tag) =>
      idOf(await send('POST', `/me/calendars/${calendarId}/events`, bodyOf(event, tag))),
    update: (_, eventId, event, tag) => patch(`/me/events/${eventId}`, bodyOf(event, tag)),
    async remove(_, eventId) {
      await send('DELETE', `/me/events/${eventId}`);
    },
    async signIn() {
      await microsoftToken([MS_CAL], true, 'calendar');
    },
    // OneDrive uses the same token, and the stored account name belongs to the linked storage.
    signOut: () => microsoftSignOut({ keepToken: lsGet(LINKED_PROVIDER) === 'onedrive', keepWho: true }),
  };
}

/**
 * A sign-in redirects the page, so its promise never settles. This rejects if the Back button restores the page from
 * the back-forward cache. Otherwise the pending sync would block every later one.
 */
function tokenOrSignIn(): Promise<string> {
  const settled = new AbortController();
  return new Promise<string>((resolve, reject) => {
    const onPageShow = (event: PageTransitionEvent): void => {
      if (event.persisted) reject(permissionError(SIGN_IN_AGAIN));
    };
    addEventListener('pageshow', onPageShow, { signal: settled.signal });
    microsoftToken([MS_CAL], true, 'calendar').then(resolve, reject);
  }).finally(() => settled.abort());
}

/** Returns the path of the next page of results. A link to another host is refused: it would get the access token. */
function nextPath(page: Json): string {
  const link = asText(page['@odata.nextLink']);
  if (link && !link.startsWith(`${GRAPH}/`)) throw unreadableCalendar(NAME);
  return link.slice(GRAPH.length);
}

function bodyOf(event: CalendarEvent, tag: EventTag): Json {
  function timeOf(when: string | number): Json {
    if (typeof when === 'string') return { dateTime: `${when}T00:00:00`, timeZone: TZ() };
    // When daylight saving ends, one hour occurs twice. Local time would mean the first, so the second goes as UTC.
    return Date.parse(localDateTime(when)) === when
      ? { dateTime: localDateTime(when), timeZone: TZ() }
      : { dateTime: isoOf(when).slice(0, 19), timeZone: 'UTC' };
  }
  return {
    subject: event.title,
    body: { contentType: 'text', content: event.description },
    location: { displayName: event.location },
    isAllDay: event.allDay,
    start: timeOf(event.start),
    end: timeOf(event.end),
    showAs: event.status === 'TENTATIVE' ? 'tentative' : 'busy',
    singleValueExtendedProperties: [
      { id: MS_PROP, value: event.id },
      { id: ZONE_PROP, value: tag.zone },
      { id: SENT_PROP, value: tag.sent },
    ],
  };
}

function listedEvent(item: Json): ListedEvent {
  const allDay = item.isAllDay === true;
  // Microsoft may return the property's GUID in another case, so compare only the name.
  const property = (name: string): string | undefined =>
    asText(
      objectsIn(item.singleValueExtendedProperties).find(({ id }) => asText(id).endsWith(` ${name}`))?.value,
    ) || undefined;
  function timeOf(value: unknown): string {
    const { dateTime, timeZone } = asObject(value);
    if (allDay) return asText(dateTime).slice(0, 10);
    // Graph answers in UTC when it doesn't apply the preferred zone. Read as local, that would move every booking.
    return asText(dateTime) + (timeZone === 'UTC' ? 'Z' : '');
  }
  return {
    id: asText(item.id),
    huvoId: property('HuvoId'),
    title: asText(item.subject),
    allDay,
    start: timeOf(item.start),
    end: timeOf(item.end),
    location: asText(asObject(item.location).displayName),
    zone: property('HuvoZone'),
    sent: property('HuvoSent'),
    extras: JSON.stringify([item.bodyPreview, item.attendees]),
    updated: Date.parse(asText(item.lastModifiedDateTime)) || 0,
  };
}
