/** The calendar-to-app half of a run: adopts events that the map doesn't know, and applies edits to the bookings. */
import { moveSchedule } from '../../bookings/form/save-rules';
import { cloud } from '../../core/store/cloud';
import { db, update } from '../../core/store/database';
import type { Booking, CalendarEntry } from '../../core/store/model';
import { editDaysOf } from '../../core/store/queries';
import { time } from '../../core/store/shape';
import { editTime } from '../../core/store/stamps';
import {
  deliverableEventKey,
  editDayEventKey,
  eventOf,
  hasEvent,
  indexRecords,
  type CalendarEvent,
} from '../events';
import type { ListedEvent } from '../services/service';
import type { EventMap } from './event-map';
import type { ListedMatch } from './listing';
import { isFromNewerBooking, PARTS, changedParts, versionTime, sentVersionOf, type EventPart } from './parts';
import { patchFromEvent, type BookingPatch } from './pull-rules';
import type { RunZones } from './zone';

interface Edit {
  fields: BookingPatch & Pick<Booking, 'pulledAt'>;
  /** The booking's new timestamp has to be later than this. */
  after: number;
}

interface Pull {
  /** Changes that another device has sent to the calendar, but not shared through the linked storage yet. By booking id. */
  pushed: Map<string, Edit>;
  /** What the user has edited in the calendar, by booking id. */
  edits: Map<string, Edit>;
  /** The event map entries to store with the edits. Their `seen` is the event's current modification time. */
  looks: Map<string, CalendarEntry>;
}

/** Stores the ids of the calendar's events in the map. An empty hash makes the push overwrite that event. */
export function adoptListedEvents(matches: Map<string, ListedMatch>, map: EventMap): void {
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

export function planPull(matches: Map<string, ListedMatch>, map: EventMap, zones: RunZones): Pull {
  const pull: Pull = { pushed: new Map(), edits: new Map(), looks: new Map() };
  const records = indexRecords();
  for (const booking of db.bookings) {
    const [entry, listed] = [map.get(booking.id), matches.get(booking.id)?.event];
    if (!entry || !listed || isUnchangedSinceRead(entry, listed) || !hasEvent(booking)) continue;
    const event = eventOf(booking, records);
    const { sent, zone = map.zoneOf(booking.id) } = listed;
    const { toZone, fromZone } = zones.to(zone);
    const lastKnown = zones.to(map.zoneOf(booking.id)).toZone(event);
    // Older events don't say what was sent. The map then tells only whether anything has changed here.
    const changedHere = sent
      ? partsChangedHere(toZone(event), lastKnown, { ...listed, sent }, entry)
      : map.isSent(event)
        ? []
        : PARTS;
    const edited = sent ? changedParts(listed, sent) : [];
    const pulledFields = (parts: readonly EventPart[]): Edit['fields'] | null => {
      const others = PARTS.filter(part => !parts.includes(part));
      const patch = patchFromEvent(booking, fromZone(listed, event), event, [...changedHere, ...others]);
      return patch && cloud.adapter ? { ...patch, pulledAt: listed.updated } : patch;
    };
    const pushedFields = pulledFields(PARTS.filter(part => !edited.includes(part)));
    const editedFields = pulledFields(edited);
    // The other device's booking may also have new notes or crew and must win the later merge. An edit in the calendar was
    // made after that version, so it must win.
    if (pushedFields) pull.pushed.set(booking.id, { fields: pushedFields, after: 0 });
    if (editedFields) pull.edits.set(booking.id, { fields: editedFields, after: versionTime(sent ?? '') });
    const seen = listed.updated || null;
    if (sent && (pushedFields ?? editedFields))
      pull.looks.set(booking.id, { ...entry, seen, pulled: [sent, sentVersionOf(listed)] });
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
  const changedSinceKnown = sent ? changedParts(known, sent) : null;
  // Another device has sent a change that hasn't reached this one by way of the linked storage. Only the version that
  // this device knows tells what has changed here.
  if (isFromNewerBooking(listed.sent, event)) return changedSinceKnown ?? [];
  const changed = changedParts(event, listed.sent, ...(pulled?.[0] === listed.sent ? [pulled[1]] : []));
  // This device's booking can also be the newer one because of another part. A part that was then edited in the calendar
  // has not been changed here if it is still as in the version that this device knows.
  const edited = changedParts(listed, listed.sent);
  return changed.filter(part => !edited.includes(part) || (changedSinceKnown ?? PARTS).includes(part));
}

export function applyPull({ pushed, edits, looks }: Pull, map: EventMap): void {
  for (const [key, entry] of looks) map.set(key, entry);
  applyEdits(pushed);
  applyEdits(edits);
}

function applyEdits(edits: Map<string, Edit>): void {
  if (!edits.size) return;
  update(({ bookings }, track) => {
    for (const booking of bookings) {
      const edit = edits.get(booking.id);
      if (!edit) continue;
      const before = track('bookings', booking);
      Object.assign(booking, edit.fields);
      for (const field of ['endDate', 'start', 'end'] as const) if (!booking[field]) delete booking[field];
      moveSchedule(booking, before);
      const held = Math.max(time(booking.updatedAt), edit.after);
      // Another device may have changed the same version, and not shared it yet. Adding only 1 lets that change win.
      booking.updatedAt = cloud.adapter ? held + 1 : editTime(held);
    }
  });
}

/** Whether the event is unchanged since it was last read. Both timestamps come from the calendar's clock. */
export const isUnchangedSinceRead = ({ seen }: CalendarEntry, { updated }: ListedEvent): boolean =>
  !!seen && !!updated && updated <= seen;

/** The keys of everything in the database that can have an event, whether or not it is wanted now. */
const knownKeys = (): Set<string> =>
  new Set(
    db.bookings.flatMap(booking => [
      booking.id,
      ...(booking.deliverables ?? []).map(deliverableEventKey),
      ...editDaysOf(booking).map(day => editDayEventKey(booking, day)),
    ]),
  );
