/**
 * The calendars of one account or phone, shared by the three calendar stand-ins. They translate their own wire format to
 * and from this one, and tests act on it as the user would in a calendar app.
 */
import { newId } from './http';

export interface EventContent {
  /** The key that the app attached, if any. */
  key?: string;
  /** The time zone and the marks that the app attached. Older events have neither. */
  zone?: string;
  sent?: string;
  title: string;
  description: string;
  location: string;
  /** Dates for an all-day event, with an exclusive end. Otherwise epoch ms. */
  start: string | number;
  end: string | number;
  tentative?: boolean;
  /** Email addresses. Only the user can invite them. */
  guests?: string[];
}

export interface StoredEvent extends EventContent {
  id: string;
  calendarId: string;
  updated: number;
}

export class CalendarAccount {
  /** Calendar names by id. */
  readonly calendars = new Map<string, string>();
  events: StoredEvent[] = [];
  /** How many requests have changed something. */
  writes = 0;
  /** This clock is years behind the devices' clocks, so that code which compares the two fails its tests. */
  #clock = Date.UTC(2020, 0, 1);

  addCalendar(name: string, id = newId('calendar')): string {
    this.calendars.set(id, name);
    return id;
  }

  removeCalendar(id: string): void {
    this.calendars.delete(id);
    this.events = this.events.filter(event => event.calendarId !== id);
  }

  add(calendarId: string, content: EventContent): StoredEvent {
    const event = { ...content, id: newId('event'), calendarId, updated: this.#tick() };
    this.events.push(event);
    return event;
  }

  edit(event: StoredEvent, changes: Partial<EventContent>): void {
    Object.assign(event, changes, { updated: this.#tick() });
  }

  remove(event: StoredEvent): void {
    this.events = this.events.filter(other => other !== event);
  }

  byId(id: unknown): StoredEvent | undefined {
    return this.events.find(event => event.id === id);
  }

  /** Returns the one event with this key, and throws if there are none or several. */
  only(key: string): StoredEvent {
    const [event, ...more] = this.events.filter(each => each.key === key);
    if (!event || more.length) throw new Error(`${event ? 'Several events' : 'No event'} with key ${key}`);
    return event;
  }

  #tick(): number {
    return (this.#clock += 1000);
  }
}

export const isDate = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value);

const clocks = new Map<string, Intl.DateTimeFormat>();

/** Swedish writes dates and times in ISO order. Formats are cached because creating one is slow. */
function clockIn(timeZone: string): Intl.DateTimeFormat {
  const clock =
    clocks.get(timeZone) ??
    new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' });
  clocks.set(timeZone, clock);
  return clock;
}

export function isZone(name: unknown): name is string {
  try {
    return typeof name === 'string' && !!clockIn(name);
  } catch {
    return false;
  }
}

/** The time on a zone's clocks, as "YYYY-MM-DDTHH:MM:SS". */
export const wallTime = (moment: number, timeZone: string): string =>
  clockIn(timeZone).format(moment).replace(' ', 'T');

export const offsetAt = (moment: number, zone: string): number =>
  Date.parse(`${wallTime(moment, zone)}Z`) - moment;

/** The reverse of `wallTime`. */
export function momentIn(wall: string, zone: string): number {
  const asUtc = Date.parse(`${wall}Z`);
  return asUtc - offsetAt(asUtc - offsetAt(asUtc, zone), zone);
}
