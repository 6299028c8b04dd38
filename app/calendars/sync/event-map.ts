/** One run's working copy of a link's event map. It records what the run changed, so that only that is saved. */
import { same } from '../../core/store/compare';
import type { CalendarEntry } from '../../core/store/model';
import { time } from '../../core/store/shape';
import { hashOf, startDayOf, type CalendarEvent } from '../events';
import type { Zones } from './zone';

type Entries = Readonly<Record<string, CalendarEntry>>;

/** What can be edited in the calendar, with the positions of its values in an event's hash. */
const PARTS = { title: [0], times: [1, 2, 3], place: [4] };
export type EventPart = keyof typeof PARTS;
const PART_NAMES = Object.keys(PARTS) as EventPart[];

export class EventMap {
  readonly #entries: Map<string, CalendarEntry>;
  /** Null marks a deleted entry. */
  readonly #changes = new Map<string, CalendarEntry | null>();
  readonly #zones: Zones;
  readonly #olderZone: string;

  /** @param olderZone the zone of the events that an older version of the app sent */
  constructor(stored: Entries, zones: Zones, olderZone = zones.own) {
    this.#entries = new Map(Object.entries(stored));
    this.#zones = zones;
    this.#olderZone = olderZone;
  }

  get(key: string): CalendarEntry | undefined {
    return this.#entries.get(key);
  }

  keys(): string[] {
    return [...this.#entries.keys()];
  }

  /** The time zone in which the event was last sent. */
  zoneOf(key: string): string {
    return this.get(key)?.zone ?? this.#olderZone;
  }

  /** Whether this is the version that was last sent, and that version surely arrived. */
  isSent(event: CalendarEvent): boolean {
    return this.get(event.id)?.hash === this.#hashAsSent(event);
  }

  /** Returns the parts that have changed in the app since the event was last sent, or that may have. */
  changedParts(event: CalendarEvent): EventPart[] {
    const entry = this.get(event.id);
    const [before, now] = [valuesIn(entry?.hash || entry?.was), valuesIn(this.#hashAsSent(event))];
    return PART_NAMES.filter(part => PARTS[part].some(at => before[at] !== now[at]));
  }

  /**
   * Notes that the event is about to be sent. If the response is lost or the app is closed, the calendar may hold either
   * version, so the next run sends the event again, and doesn't take the difference for an edit.
   * @param unsure the parts in which the two versions differ
   */
  markUnsent(event: CalendarEvent, unsure = this.changedParts(event)): void {
    const entry = this.get(event.id);
    const values: unknown[] = valuesIn(this.#hashAsSent(event)).slice(0, 5);
    for (const part of unsure) for (const at of PARTS[part]) values[at] = null;
    const marked = {
      ...entry,
      hash: '',
      was: JSON.stringify(values),
      zone: this.zoneOf(event.id),
      day: entry?.day ?? startDayOf(event),
    };
    if (!same(marked, entry)) this.set(event.id, marked);
  }

  /** Stores an entry with a later `at` than the one it replaces, so that it wins merges even if this clock is slow. */
  set(key: string, entry: Omit<CalendarEntry, 'at'>, now = 0): void {
    const before = this.#entries.get(key);
    const stamped = { ...entry, at: Math.max(now, before ? time(before.at) + 1 : 0) };
    this.#entries.set(key, stamped);
    this.#changes.set(key, stamped);
  }

  delete(key: string): void {
    this.#entries.delete(key);
    this.#changes.set(key, null);
  }

  get hasChanges(): boolean {
    return this.#changes.size > 0;
  }

  /** Applies the unsaved changes to the map as it is stored now, which may have gained another device's entries. */
  flushInto(stored: Entries): Entries {
    const result = new Map(Object.entries(stored));
    for (const [key, entry] of this.#changes)
      if (entry) result.set(key, entry);
      else result.delete(key);
    this.#changes.clear();
    return Object.fromEntries(result);
  }

  /** The event's hash in the zone in which it was last sent. */
  #hashAsSent(event: CalendarEvent): string {
    return hashOf(this.#zones.to(this.zoneOf(event.id)).toZone(event));
  }
}

/** The values in a stored hash. Entries come from other devices and backups, so they may hold anything. */
function valuesIn(hash: string | undefined): unknown[] {
  try {
    const values: unknown = JSON.parse(hash || '[]');
    return Array.isArray(values) ? values : [];
  } catch {
    return [];
  }
}
