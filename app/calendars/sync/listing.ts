/** Picks the time range to fetch from a calendar, and matches the fetched events to event keys. */
import { momentOf } from '../../core/base/dates';
import { groupBy } from '../../core/base/text';
import { startDayOf, type CalendarEvent } from '../events';
import { DAY, isDay, localDateTime } from '../moments';
import type { ListedEvent, TimeSpan } from '../services/service';
import { createdHere } from './created-here';
import type { EventMap } from './event-map';
import { isAsSent } from './parts';
import type { RunZones } from './zone';

/** The listed events that carry one key. There are several if the event was copied, repeated or created twice. */
export interface ListedMatch {
  /** The event that the sync reads and updates. */
  event: ListedEvent;
  /**
   * The events to delete: extra ones that this device created, and exact copies, which another device created at the same
   * time. Copies that the user has changed in any way stay.
   */
  duplicates: ListedEvent[];
  all: ListedEvent[];
}

/** Returns a time range that covers all current and previously sent events, with a margin for other time zones. */
export function spanOf(wanted: CalendarEvent[], map: EventMap): TimeSpan | undefined {
  const days = [...wanted.map(startDayOf), ...map.keys().map(key => map.get(key)?.day)].filter(isDay).sort();
  const [first, last] = [days[0], days.at(-1)];
  return first && last ? { from: momentOf(first) - 2 * DAY, to: momentOf(last) + 3 * DAY } : undefined;
}

export function matchByKey(listed: ListedEvent[], map: EventMap, zones: RunZones): Map<string, ListedMatch> {
  const matches = new Map<string, ListedMatch>();
  const created = new Set(createdHere());
  // Result pages can overlap while the calendar changes. An event listed twice must not count as a duplicate.
  const distinct = new Map(listed.map(event => [event.id, event])).values();
  for (const [key, all] of groupBy(distinct, event => event.huvoId)) {
    if (!key) continue;
    const mapped = all.find(({ id }) => id === map.get(key)?.id);
    // A copy that the user has moved must not move the booking, so the original is preferred.
    const chosen = mapped ?? all.find(isAsSent) ?? all.reduce(earlier);
    // Of identical events, every device keeps the lowest id. Otherwise two devices could each delete a different one.
    const [event = chosen, ...twins] = all
      .filter(other => other === chosen || contentOf(other, zones) === contentOf(chosen, zones))
      .sort((a, b) => (a.id < b.id ? -1 : 1));
    const duplicates = all.filter(
      other => other !== event && (twins.includes(other) || created.has(other.id)),
    );
    matches.set(key, { event, duplicates, all });
  }
  return matches;
}

const earlier = (a: ListedEvent, b: ListedEvent): ListedEvent => (startOf(b) < startOf(a) ? b : a);
const startOf = ({ allDay, start }: ListedEvent): number => (allDay ? momentOf(start) : Date.parse(start));

/** Two devices in different time zones send different moments for the same booking, so this compares local times. */
function contentOf(event: ListedEvent, zones: RunZones): string {
  const { title, allDay, start, end, location, extras } = zones.to(event.zone ?? zones.own).fromZone(event);
  const times = [start, end].map(when => (allDay ? when : localDateTime(Date.parse(when))));
  return JSON.stringify([title, times, location, extras]);
}
