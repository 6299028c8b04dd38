/** Stands in for Google Calendar API version 3, which tests can't reach. `Google` checks the token and calls this. */
import {
  CalendarAccount,
  isDate,
  isZone,
  offsetAt,
  wallTime,
  type EventContent,
  type StoredEvent,
} from './calendar-account';
import { bodyOf, demand, json, newId, only, queryOf } from './http';
import { UnknownRequest, type Call, type Reply } from './network';

type Json = Record<string, unknown>;

const PATH = /^\/calendar\/v3\/calendars(?:\/([^/@#]+)(\/events)?(?:\/([^/]+))?)?$/;
/** Google answers in the calendar's zone, whatever zone the request used. */
const ZONE = 'Asia/Kolkata';
/**
 * `#write` requires every one of these keys and refuses others. A PATCH must therefore repeat them
 * too, except `start` and `end`, which `#event` fills in from the stored event.
 */
const FIELDS = [
  'summary',
  'description',
  'location',
  'start',
  'end',
  'status',
  'extendedProperties',
] as const;

export class GoogleCalendar {
  readonly account = new CalendarAccount();
  /** Google may return fewer items than `maxResults`. */
  pageSize = 3;
  /** Deleted events. Google keeps them as cancelled. */
  readonly #cancelled: StoredEvent[] = [];

  answer(call: Call): Reply {
    // A path that doesn't match leaves `path` undefined, which `demand` then rejects. `events`
    // defaults to an empty string so that the switch can join it to the method: `GET` reads the
    // calendar and `GET/events` lists its events.
    const [path, encodedId, events = '', eventId] = PATH.exec(new URL(call.url).pathname) ?? [];
    demand(path, 'no such endpoint');
    if (!encodedId) return this.#createCalendar(call);
    const calendarId = decodeURIComponent(encodedId);
    if (!this.account.calendars.has(calendarId)) return failure(404, 'Not Found');
    if (eventId) return this.#event(call, calendarId, eventId);
    switch (call.method + events) {
      case 'GET':
        return json(200, { id: calendarId, summary: this.account.calendars.get(calendarId) });
      case 'GET/events':
        return this.#list(call, calendarId);
      case 'POST/events':
        return this.#write(bodyOf(call), content => this.account.add(calendarId, content));
      default:
        throw new UnknownRequest('no such operation on a calendar');
    }
  }

  #createCalendar(call: Call): Reply {
    demand(call.method === 'POST', 'calendars can’t be listed with this scope');
    const { summary, timeZone } = only(bodyOf(call), ['summary', 'timeZone']);
    demand(isZone(timeZone), 'unknown time zone');
    this.account.writes++;
    // The new ID contains an `@`, so later requests must encode it for `PATH` to match.
    return json(200, { id: this.account.addCalendar(String(summary), `${newId('c')}@group.example`) });
  }

  #list(call: Call, calendarId: string): Reply {
    const query = only(
      queryOf(call),
      ['maxResults', 'singleEvents', 'privateExtendedProperty'],
      ['pageToken'],
    );
    demand(Number(query.maxResults) <= 2500 && query.singleEvents === 'true', 'invalid query');
    demand(query.privateExtendedProperty === 'huvo=1', 'unknown property');
    // Having a key stands for carrying the `huvo=1` property. An event without a key is left out
    // of the listing, whether it is live or cancelled.
    const ours = (event: StoredEvent): boolean => event.calendarId === calendarId && !!event.key;
    const items = [
      ...this.account.events.filter(ours).map(resourceOf),
      ...this.#cancelled.filter(ours).map(event => ({ ...resourceOf(event), status: 'cancelled' })),
    ];
    // A token looks like `+3=`. If the app puts it in the URL without percent-encoding, the `+` is
    // read as a space, the pattern fails, `from` becomes NaN, and the check `from >= 0` rejects
    // it.
    const from = query.pageToken ? Number(/^\+(\d+)=$/.exec(query.pageToken)?.[1]) : 0;
    demand(from >= 0, 'invalid pageToken');
    // With seven items and a page size of 3, the pages start at 0, 3 and 6. The first two carry
    // the tokens `+3=` and `+6=`; the last has one item and no token, because 9 is not below 7.
    const to = from + this.pageSize;
    return json(200, {
      items: items.slice(from, to),
      ...(to < items.length && { nextPageToken: `+${to}=` }),
    });
  }

  #event(call: Call, calendarId: string, id: string): Reply {
    const event = this.account.byId(id);
    // This comes before the 404 check, so a second DELETE or a late PATCH of a deleted event gets
    // 410.
    if (this.#cancelled.some(each => each.id === id)) return failure(410, 'Resource has been deleted');
    // An unknown ID fails this comparison as well as an event of another calendar, so `event` is
    // defined from here on.
    if (event?.calendarId !== calendarId) return failure(404, 'Not Found');
    if (call.method === 'DELETE') {
      this.account.writes++;
      this.account.remove(event);
      this.#cancelled.push(event);
      return { status: 204 };
    }
    demand(call.method === 'PATCH', 'no such operation on an event');
    // A patch merges nested objects: a stored `dateTime` survives beside a new `date` unless it is set to null.
    const [stored, patch] = [resourceOf(event), bodyOf(call)];
    // To turn a timed event into an all-day one, a patch needs `{ date: '2025-03-01', dateTime:
    // null }`. Without the null, both values reach `timeIn`, which returns null, and `#write`
    // answers 400. The opposite change needs `date: null`.
    const merged = (field: string): Json => ({ ...(stored[field] as Json), ...(patch[field] as Json) });
    return this.#write({ ...patch, start: merged('start'), end: merged('end') }, content => {
      this.account.edit(event, content);
      return event;
    });
  }

  /**
   * Calls `store` only after every check has passed, so a refused request changes no event and
   * isn't counted in `writes`.
   */
  #write(body: Json, store: (content: EventContent) => StoredEvent): Reply {
    const fields = only(body, [...FIELDS]);
    demand(fields.status === 'confirmed' || fields.status === 'tentative', 'unknown status');
    const properties = only(only(fields.extendedProperties as Json, ['private']).private as Json, [
      'huvo',
      'huvoId',
      'huvoZone',
      'huvoSent',
    ]);
    demand(properties.huvo === '1', 'the listing would not find this event');
    const [start, end] = [timeIn(fields.start), timeIn(fields.end)];
    // `timeIn` gives a string for an all-day time and a number for a timed one, so differing types
    // mean that the two were mixed. An unreadable date-time parses to NaN, which `!start` or
    // `!end` catches.
    if (!start || !end || typeof start !== typeof end) return failure(400, 'Invalid start time.');
    if (end < start) return failure(400, 'The specified time range is empty.');
    if (String(fields.description).length > 8192) return failure(400, 'The description is too long.');
    this.account.writes++;
    const event = store({
      key: String(properties.huvoId),
      zone: String(properties.huvoZone),
      sent: String(properties.huvoSent),
      title: String(fields.summary).trim(),
      description: String(fields.description),
      location: String(fields.location).trim(),
      start,
      end,
      tentative: fields.status === 'tentative',
    });
    return json(200, resourceOf(event));
  }
}

const failure = (code: number, message: string): Reply => json(code, { error: { code, message } });

/**
 * Returns the date itself for an all-day time, or milliseconds since 1970 for a timed one. Null
 * leads to a 400 in `#write`, but an unknown zone on a timed value throws.
 */
function timeIn(value: unknown): string | number | null {
  const { date, dateTime, timeZone } = only(value as Json, [], ['date', 'dateTime', 'timeZone']);
  if (date) return isDate(date) && !dateTime ? date : null;
  demand(isZone(timeZone), 'unknown time zone');
  // The date-time must end in `Z` or an offset such as `+05:30`. Without one, `Date.parse` would
  // read it in the zone of the machine that runs the tests.
  return /(Z|[+-]\d\d:\d\d)$/.test(String(dateTime)) ? Date.parse(String(dateTime)) : null;
}

function timeOut(when: string | number): Json {
  if (typeof when === 'string') return { date: when };
  // Formats the offset by treating it as a time of day: 19,800,000 ms after the epoch is 05:30
  // UTC, so the slice gives `05:30`. The fixed `+` in the result is right because `ZONE` is ahead
  // of UTC.
  const offset = new Date(offsetAt(when, ZONE)).toISOString().slice(11, 16);
  return { dateTime: `${wallTime(when, ZONE)}+${offset}`, timeZone: ZONE };
}

/** Google leaves empty fields out. */
const resourceOf = (event: StoredEvent): Json => ({
  id: event.id,
  status: event.tentative ? 'tentative' : 'confirmed',
  updated: new Date(event.updated).toISOString(),
  summary: event.title || undefined,
  description: event.description || undefined,
  attendees: event.guests?.map(email => ({ email })),
  location: event.location || undefined,
  start: timeOut(event.start),
  end: timeOut(event.end),
  extendedProperties: {
    private: { huvo: '1', huvoId: event.key, huvoZone: event.zone, huvoSent: event.sent },
  },
});
