/** The app-to-calendar half of a run. Requests go one at a time, and the map is correct wherever one of them fails. */
import { SYNCED_AT } from '../../core/keys';
import { lsGet } from '../../core/store/device';
import { activeBookings } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { bookingEvents, dueEvents, editEvents, hashOf, startDayOf, type CalendarEvent } from '../events';
import type { CalendarService } from '../services/service';
import type { EventMap } from './event-map';
import { createdHere, type Match } from './listing';

export interface Push {
  service: CalendarService;
  calendarId: string;
  matches: Map<string, Match>;
  map: EventMap;
}

/** One event per key. Imported data can repeat an id, and the two would overwrite each other at every run. */
export function wantedEvents(): CalendarEvent[] {
  const all = [...bookingEvents(activeBookings()), ...dueEvents(), ...editEvents()];
  return [...new Map(all.map(event => [event.id, event])).values()];
}

/**
 * Returns the events to hold back while the linked storage can't be read. This device's version of them may be outdated,
 * and another device would pull it into the booking as an edit. New events and changes made here since still go out.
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

export async function sendEvents(wanted: CalendarEvent[], push: Push): Promise<void> {
  const { service, calendarId, matches, map } = push;
  for (const event of wanted) {
    const key = event.id;
    const [entry, match] = [map.get(key), matches.get(key)];
    const [hash, day] = [hashOf(event), startDayOf(event)];
    for (const { id } of match?.duplicates ?? []) await service.remove(calendarId, id);
    if (match && entry?.hash === hash) {
      if (entry.day !== day) map.set(key, { ...entry, day });
      continue;
    }
    // If the response is lost, the calendar may hold either version. The empty hash makes the next run send it again,
    // instead of reading the difference as an edit.
    if (entry?.hash !== '') map.set(key, { id: entry?.id, hash: '', day: entry?.day ?? day });
    let id = match?.event.id;
    if (id) await service.update(calendarId, id, event);
    else {
      id = await service.create(calendarId, event);
      createdHere.add(id);
    }
    map.set(key, { id, hash, day }, Date.now());
  }
}

/** @param keepUnlisted leaves the entries whose event is already gone */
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
