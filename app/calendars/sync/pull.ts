/** The calendar-to-app half of a run: adopts events that the map doesn't know, and applies edits to the bookings. */
import { cloud } from '../../core/store/cloud';
import { db, update } from '../../core/store/database';
import type { Booking, CalendarEntry } from '../../core/store/model';
import { editDaysOf } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { editTime } from '../../core/store/stamps';
import { dueKey, editKey, eventOf, hasEvent, hashOf, recordIndex } from '../events';
import type { ListedEvent } from '../services/service';
import type { EventMap } from './event-map';
import type { Match } from './listing';
import { patchFromEvent, type BookingPatch } from './pull-rules';
import type { ZoneShift } from './zone';

export interface Pull {
  /** The changes to apply, by booking id. */
  patches: Map<string, BookingPatch & Pick<Booking, 'pulledAt'>>;
  /** The event map entries to store with the patches. Their `seen` is the event's current modification time. */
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
      map.set(key, newer ? { ...entry, id: event.id } : { id: event.id, hash: '' });
    }
  }
}

export function planPull(matches: Map<string, Match>, map: EventMap, shift: ZoneShift): Pull {
  const pull: Pull = { patches: new Map(), looks: new Map() };
  const records = recordIndex();
  for (const booking of db.bookings) {
    const [entry, listed] = [map.get(booking.id), matches.get(booking.id)?.event];
    if (!entry || !listed || isUntouched(entry, listed) || !hasEvent(booking)) continue;
    const sent = eventOf(booking, records);
    // If the booking changed after it was last sent to the calendar, ignore any edit made there: the app wins.
    if (entry.hash !== hashOf(shift.toLink(sent))) continue;
    const patch = patchFromEvent(booking, shift.fromLink(listed, sent), sent);
    if (patch) pull.patches.set(booking.id, cloud.adapter ? { ...patch, pulledAt: listed.updated } : patch);
    const seen = listed.updated || null;
    if (seen !== (entry.seen || null)) pull.looks.set(booking.id, { ...entry, seen });
  }
  return pull;
}

/** The ids of the bookings whose start time the pull would change. A change of the link's time zone can cause that. */
export const retimedBy = ({ patches }: Pull): string[] =>
  [...patches].filter(([, patch]) => patch.start).map(([id]) => id);

export function applyPull({ patches, looks }: Pull, map: EventMap): void {
  for (const [key, entry] of looks) map.set(key, entry);
  if (!patches.size) return;
  update(({ bookings }, track) => {
    for (const booking of bookings) {
      const patch = patches.get(booking.id);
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
const isUntouched = ({ seen }: CalendarEntry, { updated }: ListedEvent): boolean =>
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
