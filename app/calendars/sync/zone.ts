/**
 * A booking's times have no time zone, but an event's have. Each link therefore stores one zone, in which every device
 * sends and reads its events. Otherwise devices in two zones would take each other's events for edits.
 */
import { startDayOf, type CalendarEvent } from '../events';
import { DAY, localDateTime, TZ } from '../moments';
import type { ListedEvent } from '../services/service';

/** Converts events between this device's time zone and the link's, keeping the wall-clock time: 09:00 stays 09:00. */
export interface ZoneShift {
  toLink(event: CalendarEvent): CalendarEvent;
  /** @param sent the event as it was before `toLink` */
  fromLink(listed: ListedEvent, sent: CalendarEvent): ListedEvent;
  /** The date on which an event from `toLink` starts. It is the same on every device. */
  dayOf(event: CalendarEvent): string;
}

const NO_SHIFT: ZoneShift = { toLink: event => event, fromLink: listed => listed, dayOf: startDayOf };

/** A missing zone, or one that this browser doesn't know, counts as the device's own. */
export function shiftFor(zone: string | undefined): ZoneShift {
  const clock = zone && zone !== TZ() && clockIn(zone);
  if (!clock) return NO_SHIFT;

  const dateTimeAt = (moment: number): string => {
    const part = Object.fromEntries(clock.formatToParts(moment).map(({ type, value }) => [type, value]));
    return `${part.year}-${part.month}-${part.day}T${part.hour}:${part.minute}:${part.second}`;
  };
  const offsetAt = (moment: number): number => Date.parse(`${dateTimeAt(moment)}Z`) - moment;
  const shifted = (moment: number): number => {
    const asUtc = Date.parse(`${localDateTime(moment)}Z`);
    const [before, after] = [asUtc - offsetAt(asUtc - DAY), asUtc - offsetAt(asUtc + DAY)];
    const fits = (candidate: number): boolean => candidate + offsetAt(candidate) === asUtc;
    // A skipped or repeated time gets the offset from before the clock change, as `Date` does on a device in that zone.
    return fits(after) && !fits(before) ? after : before;
  };
  /**
   * Converts a listed time to the device's zone. If it wasn't edited, the sent time is returned: converting back would
   * be an hour off around a daylight saving change.
   */
  const readBack = (listed: string, sent: string | number): string =>
    typeof sent === 'number' && localDateTime(Date.parse(listed)) === localDateTime(shifted(sent))
      ? localDateTime(sent)
      : dateTimeAt(Date.parse(listed));
  return {
    toLink: event =>
      event.allDay ? event : { ...event, start: shifted(event.start), end: shifted(event.end) },
    fromLink: (listed, sent) =>
      listed.allDay
        ? listed
        : { ...listed, start: readBack(listed.start, sent.start), end: readBack(listed.end, sent.end) },
    dayOf: event => (event.allDay ? event.start : dateTimeAt(event.start).slice(0, 10)),
  };
}

function clockIn(timeZone: string): Intl.DateTimeFormat | null {
  try {
    return new Intl.DateTimeFormat('en-US', {
      timeZone,
      hourCycle: 'h23',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      second: '2-digit',
    });
  } catch {
    // Unknown time zone. The name may come from another device with a newer browser.
    return null;
  }
}
