/** The app-to-calendar half of a run. Requests go one at a time, and the map is correct wherever one of them fails. */
import { SYNCED_AT } from '../../core/keys';
import { lsGet } from '../../core/store/device';
import { activeBookings } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { bookingEvents, dueEvents, editEvents, hashOf, type CalendarEvent } from '../events';
import type { CalendarService } from '../services/service';
import { rememberCreated } from './created-here';
import type { EventMap } from './event-map';
import type { Match } from './listing';
import type { ZoneShift } from './zone';

export interface Push {
  service: CalendarService;
  calendarId: string;
  matches: Map<string, Match>;
  map: EventMap;
  shift: ZoneShift;
}

/**
 * The events that the calendar should hold, one per key. Imported data can repeat an id, and two events with one key
 * would overwrite each other at every run.
 */
export function wantedEvents(): CalendarEvent[] {
  const all = [...bookingEvents(activeBookings()), ...dueEvents(), ...editEvents()];
  return [...new Map(all.map(event => [event.id, event])).values()];
}

/**
 * Returns the events not to send while the linked storage can't be read. This device's version may be outdated, and
 * another device would pull it into the booking as an edit. New events, and those changed here since the last storage
 * sync, are still sent.
 */
export function possiblyOutdated(wanted: CalendarEvent[], { matches, map }: Push): Set<CalendarEvent> {
  const syncedAt = Number(lsGet(SYNCED_AT));
  return new Set(
    wanted.filter(event => {
      const [entry, isListed] = [map.get(event.id), matches.has(event.id)];
      if (!entry && !isListed) return false;
      return entry?.hash === hashOf(event) ? !isListed : time(event.updatedAt) < syncedAt;
    }),
  );
}

/**
 * Empties the hashes of the events that are about to be sent. If a response is lost or the app is closed, the calendar
 * may hold either version. An empty hash makes the next run send the event again, instead of reading the difference as
 * an edit.
 */
export function markUnsent(wanted: CalendarEvent[], { matches, map, shift }: Push): void {
  for (const event of wanted) {
    const entry = map.get(event.id);
    if (entry?.hash === '' || (entry?.hash === hashOf(event) && matches.has(event.id))) continue;
    map.set(event.id, { id: entry?.id, hash: '', day: entry?.day ?? shift.dayOf(event) });
  }
}

export async function sendEvents(wanted: CalendarEvent[], push: Push): Promise<void> {
  const { service, calendarId, matches, map, shift } = push;
  for (const event of wanted) {
    const key = event.id;
    const [entry, match] = [map.get(key), matches.get(key)];
    const [hash, day] = [hashOf(event), shift.dayOf(event)];
    for (const { id } of match?.duplicates ?? []) await service.remove(calendarId, id);
    if (match && entry?.hash === hash) {
      if (entry.day !== day) map.set(key, { ...entry, day });
      continue;
    }
    let id = match?.event.id;
    if (id) await service.update(calendarId, id, event);
    else {
      id = await service.create(calendarId, event);
      rememberCreated(id);
    }
    map.set(key, { id, hash, day }, Date.now());
  }
}

/** @param keepUnlisted keep the map entries of events that are no longer in the calendar */
export async function removeUnwanted(
  wanted: CalendarEvent[],
  push: Push,
  keepUnlisted: boolean,
): Promise<void> {
  const { service, calendarId, matches, map } = push;
  const wantedKeys = new Set(wanted.map(event => event.id));
  for (const key of map.keys()) {
    const match = matches.get(key);
    if (wantedKeys.has(key) || (!match && keepUnlisted)) continue;
    for (const { id } of match?.all ?? []) await service.remove(calendarId, id);
    map.delete(key);
  }
}
