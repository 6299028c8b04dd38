/** The app-to-calendar half of a run. Requests go one at a time, and the map is correct wherever one of them fails. */
import { SYNCED_AT } from '../../core/keys';
import { lsGet } from '../../core/store/device';
import { time } from '../../core/store/shape';
import {
  bookingEvents,
  calendarBookings,
  dueEvents,
  editEvents,
  hashOf,
  startDayOf,
  type CalendarEvent,
} from '../events';
import { RequestRefused, type CalendarService } from '../services/service';
import { rememberCreated } from './created-here';
import type { EventMap } from './event-map';
import type { ListedMatch } from './listing';
import { isAsSent, isFromNewerBooking, changedParts, sentVersionOf } from './parts';
import { isUnchangedSinceRead } from './pull';
import type { RunZones } from './zone';

interface Push {
  service: CalendarService;
  calendarId: string;
  matches: Map<string, ListedMatch>;
  map: EventMap;
  zones: RunZones;
  /** The device has changed its time zone since it last sent this link's events. They then move along. */
  hasTravelled: boolean;
}

export interface RefusedEvent {
  event: CalendarEvent;
  error: RequestRefused;
}

/** If the calendar refuses this many events in one run, the events are not the cause, and the run ends. */
const MOST_REFUSALS = 10;

/**
 * The events that the calendar should hold, one per key. Imported data can repeat an id, and two events with one key
 * would overwrite each other at every run.
 */
export function wantedEvents(): CalendarEvent[] {
  const all = [...bookingEvents(calendarBookings()), ...dueEvents(), ...editEvents()];
  return [...new Map(all.map(event => [event.id, event])).values()];
}

/** The time zone in which a listed event shows the booking's times. */
const currentZone = (key: string, { matches, map }: Push): string =>
  matches.get(key)?.event.zone ?? map.zoneOf(key);

/** An event keeps its time zone. Otherwise a computer at home would undo what the traveller's phone has sent. */
function zoneFor(event: CalendarEvent, push: Push): string {
  const listed = push.matches.get(event.id)?.event;
  return !listed || listed.allDay || push.hasTravelled ? push.zones.own : currentZone(event.id, push);
}

/** Whether the calendar shows the event as it should be. */
function isInStep(event: CalendarEvent, push: Push): boolean {
  const listed = push.matches.get(event.id)?.event;
  if (!listed || !push.map.isSent(event)) return false;
  const zone = currentZone(event.id, push);
  if (!event.allDay && zoneFor(event, push) !== zone) return false;
  // A device that didn't have the latest version may have sent the event since.
  const { sent } = listed;
  return (
    !sent || isFromNewerBooking(sent, event) || !changedParts(push.zones.to(zone).toZone(event), sent).length
  );
}

/**
 * Returns the events not to send while the linked storage can't be read. This device's version may be outdated, and would
 * overwrite what another device has sent. New events are still sent, and so are this device's own changes to events that
 * nobody else has touched.
 */
export function possiblyOutdatedEvents(wanted: CalendarEvent[], push: Push): Set<CalendarEvent> {
  const syncedAt = Number(lsGet(SYNCED_AT));
  return new Set(
    wanted.filter(event => {
      const [entry, listed] = [push.map.get(event.id), push.matches.get(event.id)?.event];
      if (isInStep(event, push) || (!entry && !listed)) return false;
      return !entry || !listed || !isUnchangedSinceRead(entry, listed) || time(event.updatedAt) < syncedAt;
    }),
  );
}

/** Notes in the map which events are about to be sent. */
export function noteAboutToSend(wanted: CalendarEvent[], push: Push): void {
  for (const event of wanted) if (!isInStep(event, push)) push.map.markUnsent(event);
}

/** Returns the events that the calendar refused. */
export async function sendEvents(wanted: CalendarEvent[], push: Push): Promise<RefusedEvent[]> {
  const refused: RefusedEvent[] = [];
  for (const event of wanted)
    try {
      await sendEvent(event, push);
    } catch (error) {
      if (!(error instanceof RequestRefused) || refused.length === MOST_REFUSALS) throw error;
      refused.push({ event, error });
    }
  return refused;
}

async function sendEvent(event: CalendarEvent, push: Push): Promise<void> {
  const { service, calendarId, matches, map, zones } = push;
  const [entry, match] = [map.get(event.id), matches.get(event.id)];
  for (const { id } of match?.duplicates ?? []) await service.remove(calendarId, id);
  if (isInStep(event, push)) {
    const day = startDayOf(event);
    if (entry?.day !== day) map.set(event.id, { ...entry, day });
    return;
  }
  const zone = zoneFor(event, push);
  const sent = zones.to(zone).toZone(event);
  let id = match?.event.id;
  const tag = { zone, sent: sentVersionOf(sent, event.updatedAt) };
  if (id) await service.update(calendarId, id, sent, tag);
  else {
    id = await service.create(calendarId, sent, tag);
    rememberCreated(id);
  }
  map.set(event.id, { id, hash: hashOf(sent), ...tag, day: startDayOf(event) }, Date.now());
}

interface RemoveOptions {
  /** Whether to keep the map entries of events that are no longer in the calendar. */
  keepUnlisted: boolean;
  /** Whether to keep events that were edited in the calendar, because the edits have not been pulled yet. */
  keepEdited: boolean;
}

export async function removeUnwanted(
  wanted: CalendarEvent[],
  push: Push,
  { keepUnlisted, keepEdited }: RemoveOptions,
): Promise<void> {
  const { service, calendarId, matches, map } = push;
  const wantedKeys = new Set(wanted.map(event => event.id));
  for (const key of map.keys()) {
    const match = matches.get(key);
    if (wantedKeys.has(key) || (!match && keepUnlisted)) continue;
    if (keepEdited && match && !isAsSent(match.event)) continue;
    for (const { id } of match?.all ?? []) await service.remove(calendarId, id);
    map.delete(key);
  }
}
