/** The calendar-to-app half of a run: adopts events that the map doesn't know, and applies edits to the bookings. */
import { cloud } from '../../core/store/cloud';
import { db, update } from '../../core/store/database';
import type { Booking, CalendarEntry } from '../../core/store/model';
import { editDaysOf } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { editTime } from '../../core/store/stamps';
import { dueKey, editKey, eventOf, hasEvent, recordIndex, type CalendarEvent } from '../events';
import type { ListedEvent } from '../services/service';
import type { EventMap } from './event-map';
import type { Match } from './listing';
import { isNewer, PARTS, partsUnlike, versionOf, type EventPart } from './parts';
import { patchFromEvent, type BookingPatch } from './pull-rules';
import type { Zones } from './zone';

export interface Pull {
  /** The edits to apply, by booking id. */
  edits: Map<string, BookingPatch & Pick<Booking, 'pulledAt'>>;
  /** The event map entries to store with the edits. Their `seen` is the event's current modification time. */
  looks: Map<string, CalendarEntry>;
}

/** Stores the ids of the calendar's events in the map. An empty hash makes the push overwrite that event. */
export function takeOver(matches: Map<string, Match>, map: EventMap): void {
  const known = knownKeys();
  for (const [key, { event }] of matches) {
    const entry = map.get(key);
    if (!entry) {
      // An unknown key belongs to a record that hasn't reached this device. Adopting it would delete the event.
      if (known.has(key)) map.set(key, { id: event.id, hash: '' });
    } else if (entry.id !== event.id) {
      // This isn't the event that was sent, and may be an old duplicate. Read edits from it only if it is newer.
      const newer = !!entry.seen && event.updated > entry.seen;
      // `pulled` is about the old event. An event that was created again since doesn't undo the edit.
      map.set(key, newer ? { ...entry, id: event.id, pulled: undefined } : { id: event.id, hash: '' });
    }
  }
}

export function planPull(matches: Map<string, Match>, map: EventMap, zones: Zones): Pull {
  const pull: Pull = { edits: new Map(), looks: new Map() };
  const records = recordIndex();
  for (const booking of db.bookings) {
    const [entry, listed] = [map.get(booking.id), matches.get(booking.id)?.event];
    if (!entry || !listed || isUntouched(entry, listed) || !hasEvent(booking)) continue;
    const event = eventOf(booking, records);
    const { sent, zone = map.zoneOf(booking.id) } = listed;
    const { toZone, fromZone } = zones.to(zone);
    const lastKnown = zones.to(map.zoneOf(booking.id)).toZone(event);
    // Older versions of the app didn't say what they sent. The map then tells only whether anything has changed here.
    const changedHere = sent
      ? partsChangedHere(toZone(event), lastKnown, { ...listed, sent }, entry)
      : map.isSent(event)
        ? []
        : PARTS;
    const patch = patchFromEvent(booking, fromZone(listed, event), event, changedHere);
    if (patch) pull.edits.set(booking.id, cloud.adapter ? { ...patch, pulledAt: listed.updated } : patch);
    const seen = listed.updated || null;
    if (patch && sent) pull.looks.set(booking.id, { ...entry, seen, pulled: [sent, versionOf(listed)] });
    else if (seen !== (entry.seen || null)) pull.looks.set(booking.id, { ...entry, seen });
  }
  return pull;
}

/**
 * Returns the parts that were changed in the app since the event was sent, or an edit was pulled. There the app wins.
 * @param event the booking's event, in the time zone of the listed one
 * @param known the booking's event, in the time zone of the map entry
 */
function partsChangedHere(
  event: CalendarEvent,
  known: CalendarEvent,
  listed: ListedEvent & { sent: string },
  { sent, pulled }: CalendarEntry,
): EventPart[] {
  const changedSinceKnown = sent ? partsUnlike(known, sent) : null;
  // Another device has sent a change that hasn't reached this one by way of the linked storage. Only the version that
  // this device knows tells what has changed here.
  if (isNewer(listed.sent, event)) return changedSinceKnown ?? [];
  const changed = partsUnlike(event, listed.sent, ...(pulled?.[0] === listed.sent ? [pulled[1]] : []));
  // This device's booking can also be the newer one because of another part. A part that was then edited in the calendar
  // has not been changed here if it is still as in the version that this device knows.
  const edited = partsUnlike(listed, listed.sent);
  return changed.filter(part => !edited.includes(part) || (changedSinceKnown ?? PARTS).includes(part));
}

export function applyPull({ edits, looks }: Pull, map: EventMap): void {
  for (const [key, entry] of looks) map.set(key, entry);
  if (!edits.size) return;
  update(({ bookings }, track) => {
    for (const booking of bookings) {
      const patch = edits.get(booking.id);
      if (!patch) continue;
      track('bookings', booking);
      Object.assign(booking, patch);
      for (const field of ['endDate', 'start', 'end'] as const) if (!booking[field]) delete booking[field];
      // The "edit" may have been sent by a device that couldn't reach the linked storage. That device's booking may
      // also have new notes or crew and must win the later merge, so add only 1 to the timestamp.
      booking.updatedAt = cloud.adapter ? time(booking.updatedAt) + 1 : editTime(booking.updatedAt);
    }
  });
}

/** Whether the event is unchanged since it was last read. Both timestamps come from the calendar's clock. */
export const isUntouched = ({ seen }: CalendarEntry, { updated }: ListedEvent): boolean =>
  !!seen && !!updated && updated <= seen;

/** The keys of everything in the database that can have an event, whether or not it is wanted now. */
const knownKeys = (): Set<string> =>
  new Set(
    db.bookings.flatMap(booking => [
      booking.id,
      ...(booking.deliverables ?? []).map(dueKey),
      ...editDaysOf(booking).map(day => editKey(booking, day)),
    ]),
  );
