/** Decides what to list, and which listed event stands for each key. */
import { groupBy } from '../../core/base/text';
import { startDayOf, type CalendarEvent } from '../events';
import { isDay, momentOf } from '../moments';
import type { ListedEvent, Span } from '../services/service';
import { createdHere } from './created-here';
import type { EventMap } from './event-map';

/** The listed events that carry one key. There are several if the event was copied, repeated or created twice. */
export interface Match {
  /** The one that is read and updated. */
  event: ListedEvent;
  /** Exact twins of it, and events that the app created in a race. Other copies are the user's own. */
  duplicates: ListedEvent[];
  all: ListedEvent[];
}

const DAY = 86_400_000;

/** Covers every event that is wanted and every event that was sent, with a margin for other time zones. */
export function spanOf(wanted: CalendarEvent[], map: EventMap): Span | undefined {
  const days = [...wanted.map(startDayOf), ...map.keys().map(key => map.get(key)?.day)].filter(isDay).sort();
  const [first, last] = [days[0], days.at(-1)];
  return first && last ? { from: momentOf(first) - 2 * DAY, to: momentOf(last) + 3 * DAY } : undefined;
}

export function matchByKey(listed: ListedEvent[], map: EventMap): Map<string, Match> {
  const matches = new Map<string, Match>();
  const created = new Set(createdHere());
  // Pages can overlap while the calendar changes, and an event must not be taken for its own twin.
  const distinct = new Map(listed.map(event => [event.id, event])).values();
  for (const [key, all] of groupBy(distinct, event => event.huvoId)) {
    if (!key) continue;
    const chosen = all.find(({ id }) => id === map.get(key)?.id) ?? all.reduce(earlier);
    // The lowest id survives whatever the map says, so that two devices never delete each other's twin.
    const [event = chosen, ...twins] = all
      .filter(other => contentOf(other) === contentOf(chosen))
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
const contentOf = ({ title, start, end, location }: ListedEvent): string =>
  JSON.stringify([title, start, end, location]);
