/** One run's working copy of a link's event map. It records what the run changed, so that only that is saved. */
import type { CalendarEntry } from '../../core/store/model';
import { time } from '../../core/store/shape';
import { hashOf, startDayOf, type CalendarEvent } from '../events';
import type { RunZones } from './zone';

type Entries = Readonly<Record<string, CalendarEntry>>;

export class EventMap {
  readonly #entries: Map<string, CalendarEntry>;
  /** Null marks a deleted entry. */
  readonly #changes = new Map<string, CalendarEntry | null>();
  readonly #zones: RunZones;

  constructor(stored: Entries, zones: RunZones) {
    this.#entries = new Map(Object.entries(stored));
    this.#zones = zones;
  }

  get(key: string): CalendarEntry | undefined {
    return this.#entries.get(key);
  }

  keys(): string[] {
    return [...this.#entries.keys()];
  }

  /** The time zone in which the event was last sent. */
  zoneOf(key: string): string {
    return this.get(key)?.zone ?? this.#zones.own;
  }

  /** Whether this is the version that was last sent, and that version surely arrived. */
  isSent(event: CalendarEvent): boolean {
    const { toZone } = this.#zones.to(this.zoneOf(event.id));
    return this.get(event.id)?.hash === hashOf(toZone(event));
  }

  /**
   * Notes that the event is about to be sent. If the response is lost or the app is closed, the calendar may hold either
   * version. An empty hash makes the next run send the event again.
   */
  markUnsent(event: CalendarEvent): void {
    const entry = this.get(event.id);
    if (entry?.hash !== '') this.set(event.id, { ...entry, hash: '', day: entry?.day ?? startDayOf(event) });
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
}
