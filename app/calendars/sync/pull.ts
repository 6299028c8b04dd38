/** The calendar-to-app half of a run: adopts events that the map doesn't know, and applies edits to the bookings. */
import { cloud } from '../../core/store/cloud';
import { db, update } from '../../core/store/database';
import type { Booking, CalendarEntry } from '../../core/store/model';
import { editDaysOf } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { dueKey, editKey, eventOf, hasEvent, hashOf, recordIndex } from '../events';
import type { ListedEvent } from '../services/service';
import type { EventMap } from './event-map';
import type { Match } from './listing';
import { patchFromEvent, type BookingPatch } from './pull-rules';
import type { ZoneShift } from './zone';

export interface Pull {
  /** By booking id. */
  patches: Map<string, BookingPatch & Pick<Booking, 'pulledAt'>>;
  /** The entries to store along with the patches, with the calendar's timestamps as they are now. */
  looks: Map<string, CalendarEntry>;
}

/** Points the map at the listed events. An empty hash means that the app's version will be sent over the event. */
export function takeOver(matches: Map<string, Match>, map: EventMap): void {
  const known = knownKeys();
  for (const [key, { event }] of matches) {
    const entry = map.get(key);
    if (!entry) {
      // An unknown key belongs to a record that hasn't reached this device. Adopting it would delete the event.
      if (known.has(key)) map.set(key, { id: event.id, hash: '' });
    } else if (entry.id !== event.id) {
      // Another event than the one that was sent may be an outdated leftover. Trust it only if it is provably newer.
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
    // The booking has changed since it was sent, and the app's version wins.
    if (entry.hash !== hashOf(shift.toLink(sent))) continue;
    const patch = patchFromEvent(booking, shift.fromLink(listed, sent), sent);
    if (patch) pull.patches.set(booking.id, cloud.adapter ? { ...patch, pulledAt: listed.updated } : patch);
    const seen = listed.updated || null;
    if (seen !== (entry.seen || null)) pull.looks.set(booking.id, { ...entry, seen });
  }
  return pull;
}

/** The ids of the bookings whose start time would change. A move of the link to another zone looks just like that. */
export const retimedBy = ({ patches }: Pull): string[] =>
  [...patches].filter(([, patch]) => patch.start).map(([id]) => id);

export function applyPull({ patches, looks }: Pull, map: EventMap): void {
  for (const [key, entry] of looks) map.set(key, entry);
  if (!patches.size) return;
  update(({ bookings }) => {
    for (const booking of bookings) {
      const patch = patches.get(booking.id);
      if (!patch) continue;
      Object.assign(booking, patch);
      for (const field of ['endDate', 'start', 'end'] as const) if (!booking[field]) delete booking[field];
      // What looks like an edit may be the push of a device that couldn't reach the storage. Its version of the booking
      // also has notes and crew, so it has to win the merge: outrank only the version that was patched.
      booking.updatedAt = cloud.adapter ? time(booking.updatedAt) + 1 : Date.now();
    }
  });
}

/** Both timestamps are the calendar's own, so a wrong clock on this device doesn't matter. */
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
