/** Stands in for Microsoft Graph's Outlook calendars, which tests can't reach. `Microsoft` checks the token and calls this. */
import {
  CalendarAccount,
  isZone,
  momentIn,
  wallTime,
  type EventContent,
  type StoredEvent,
} from './calendar-account';
import { bodyOf, demand, json, only, queryOf } from './http';
import { UnknownRequest, type Call, type Reply } from './network';

type Json = Record<string, unknown>;

/**
 * The order is key, zone, sent. `contentOf` reads the values by position and `resourceOf` pairs
 * them by index, so a change of order here must be made in both.
 */
const PROPERTIES = ['HuvoId', 'HuvoZone', 'HuvoSent'].map(
  name => `String {66f5a359-4659-4830-9070-00047ec6ac6e} Name ${name}`,
);
/**
 * Events are listed and created under a calendar, but changed and deleted at `/me/events/ID`,
 * without the calendar's ID.
 */
const PATH = /^\/v1\.0\/me\/(calendars|events)(?:\/([^/]+)(\/events)?)?$/;
/**
 * All of these are required in a PATCH as well as a POST, so an edit always supplies the whole
 * content and nothing is merged.
 */
const FIELDS = [
  'subject',
  'body',
  'location',
  'isAllDay',
  'start',
  'end',
  'showAs',
  'singleValueExtendedProperties',
] as const;

/**
 * `contentOf` turns a request body into an event's content for both creating and editing, and
 * `resourceOf` turns a stored event back into Graph's form for listings. Unsupported requests
 * throw `UnknownRequest`; errors the app should handle are replies with a status.
 */
export class MicrosoftCalendar {
  readonly account = new CalendarAccount();
  /** Graph may return fewer items than `$top`. */
  pageSize = 3;
  /** If false, responses use UTC, as Graph does when it ignores the Prefer header. */
  knowsZone = true;

  answer(call: Call): Reply {
    const [, kind, id, events = ''] = PATH.exec(new URL(call.url).pathname) ?? [];
    demand(kind, 'no such endpoint');
    if (kind === 'events') return this.#event(call, id);
    if (!id) return this.#calendars(call);
    // An ID of the wrong form gets 400, while a well-formed ID that isn't in the account gets 404.
    if (!id.startsWith('calendar-')) return failure(400, 'Id is malformed.');
    if (!this.account.calendars.has(id)) return notFound();
    switch (call.method + events) {
      case 'GET':
        return json(200, { id, name: this.account.calendars.get(id) });
      case 'GET/events':
        return this.#list(call, id);
      case 'POST/events': {
        // The body is read before the write is counted, so a rejected event leaves `writes` as it
        // was.
        const content = contentOf(call);
        this.account.writes++;
        return json(201, { id: this.account.add(id, content).id });
      }
      default:
        throw new UnknownRequest('no such operation on a calendar');
    }
  }

  #calendars(call: Call): Reply {
    // Compares whole names, with case. The same lookup serves the search and the check for
    // duplicates when a calendar is created.
    const named = (wanted: unknown): Json[] =>
      [...this.account.calendars].filter(([, name]) => name === wanted).map(([id, name]) => ({ id, name }));
    if (call.method === 'GET') {
      const name = /^name eq '(.+)'$/.exec(only(queryOf(call), ['$filter']).$filter)?.[1];
      demand(name, 'invalid filter');
      return json(200, { value: named(name) });
    }
    demand(call.method === 'POST', 'no such operation');
    const { name } = only(bodyOf(call), ['name']);
    if (named(name).length) return failure(409, 'A folder with the specified name already exists.');
    this.account.writes++;
    return json(201, { id: this.account.addCalendar(String(name)) });
  }

  #list(call: Call, calendarId: string): Reply {
    // `$top` must be present, but `pageSize` alone sets the length of a page.
    const { $select, $expand, $skip } = only(queryOf(call), ['$top', '$select', '$expand'], ['$skip']);
    const filter = PROPERTIES.map(id => `id eq '${id}'`).join(' or ');
    // The text must match exactly, including the order of the three properties and the spaces
    // around `or`.
    demand($expand === `singleValueExtendedProperties($filter=${filter})`, 'invalid $expand');
    const preferred = /^outlook\.timezone="(.+)"$/.exec(call.headers.prefer ?? '')?.[1];
    demand(isZone(preferred), 'the Prefer header names no time zone');
    // The expanded properties are returned even though `$select` doesn't name them. Other fields
    // appear only if they were selected.
    const selected = [...$select.split(','), 'singleValueExtendedProperties'];
    // Events without a key are included, so the app has to tell its own events from the others.
    const all = this.account.events.filter(event => event.calendarId === calendarId);
    const from = Number($skip ?? 0);
    const to = from + this.pageSize;
    // The next link copies the request's URL, so it keeps `$select` and `$expand`, and `set`
    // replaces an earlier `$skip`. With seven events and a page size of 3, the links skip 3 and
    // then 6, and the last page has no link.
    const next = new URL(call.url);
    next.searchParams.set('$skip', String(to));
    const value = all.slice(from, to).map(event => {
      // The reply names the zone it used in each time, so an app that assumes its preferred zone
      // fails when `knowsZone` is false.
      const resource = resourceOf(event, this.knowsZone ? preferred : 'UTC');
      return Object.fromEntries(selected.map(field => [field, resource[field]]));
    });
    return json(200, { value, ...(to < all.length && { '@odata.nextLink': next.href }) });
  }

  #event(call: Call, id: string | undefined): Reply {
    demand(call.method === 'PATCH' || call.method === 'DELETE', 'no such operation on an event');
    const event = this.account.byId(id);
    if (!event) return notFound();
    this.account.writes++;
    if (call.method === 'DELETE') {
      this.account.remove(event);
      return { status: 204 };
    }
    // The body is checked before `edit` is called, so a rejected PATCH leaves the stored event
    // unchanged.
    this.account.edit(event, contentOf(call));
    return json(200, { id });
  }
}

const failure = (status: number, message: string): Reply => json(status, { error: { message } });
const notFound = (): Reply => failure(404, 'The specified object was not found in the store.');

function contentOf(call: Call): EventContent {
  const fields = only(bodyOf(call), [...FIELDS]);
  const body = only(fields.body as Json, ['contentType', 'content']);
  demand(body.contentType === 'text', 'the description would be read as HTML');
  demand(fields.showAs === 'busy' || fields.showAs === 'tentative', 'unknown showAs');
  const properties = fields.singleValueExtendedProperties as Json[];
  // Both lists are compared as comma-joined text, so all three properties must be present, in
  // order, with no extras. The next step depends on this, as it takes the values by position.
  demand(String(properties.map(({ id }) => id)) === String(PROPERTIES), 'unknown property');
  const [key, zone, sent] = properties.map(({ value }) => String(value));
  const [start, end] = [timeIn(fields.start, fields.isAllDay), timeIn(fields.end, fields.isAllDay)];
  // An all-day event ends at the midnight after its last day, so 1 March alone runs from
  // `2025-03-01` to `2025-03-02`, and equal dates are refused. A timed event may have no length.
  // ISO dates compare correctly as strings.
  demand(fields.isAllDay ? end > start : end >= start, 'the end is before the start');
  return {
    key,
    zone,
    sent,
    title: String(fields.subject).trim(),
    description: String(body.content),
    location: String(only(fields.location as Json, ['displayName']).displayName),
    start,
    end,
    tentative: fields.showAs === 'tentative',
  };
}

/**
 * Returns a plain date for an all-day event and a moment for a timed one. The date-time must be a
 * wall time without an offset or fraction, since `timeZone` gives it its meaning.
 */
function timeIn(value: unknown, allDay: unknown): string | number {
  const { dateTime, timeZone } = only(value as Record<string, string>, ['dateTime', 'timeZone']);
  demand(isZone(timeZone) && /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/.test(dateTime), 'invalid date-time');
  demand(!allDay || dateTime.endsWith('T00:00:00'), 'an all-day event must start and end at midnight');
  // The zone of an all-day event is checked but doesn't shift the date: `2025-03-01T00:00:00`
  // gives `2025-03-01` in every zone.
  return allDay ? dateTime.slice(0, 10) : momentIn(dateTime, timeZone);
}

function resourceOf(event: StoredEvent, timeZone: string): Json {
  // Adds a seven-digit fraction, which `timeIn` refuses, so an app can't send a listed time back
  // as it stands. An all-day date becomes midnight in whichever zone was asked for, with no
  // conversion.
  const timeOut = (when: string | number): Json => ({
    dateTime: `${typeof when === 'string' ? `${when}T00:00:00` : wallTime(when, timeZone)}.0000000`,
    timeZone,
  });
  // The type of `start` decides `isAllDay`. Each property gets its ID before empty values are
  // dropped and the list is reversed, so the pairs stay right, but readers must look them up by ID
  // and allow for missing ones.
  return {
    id: event.id,
    subject: event.title,
    isAllDay: typeof event.start === 'string',
    start: timeOut(event.start),
    end: timeOut(event.end),
    location: { displayName: event.location },
    lastModifiedDateTime: new Date(event.updated).toISOString(),
    bodyPreview: event.description.slice(0, 255),
    attendees: (event.guests ?? []).map(address => ({ emailAddress: { address } })),
    // Graph doesn't keep the order of the properties.
    singleValueExtendedProperties:
      event.key &&
      [event.key, event.zone, event.sent]
        .map((value, at) => ({ id: PROPERTIES[at], value }))
        .filter(({ value }) => value)
        .toReversed(),
  };
}
