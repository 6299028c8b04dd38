/**
 * A booking's times have no time zone, but an event's have. Each event therefore carries the zone of the device that sent
 * it. Other devices read the event's wall-clock time in that zone: 09:00 stays 09:00, wherever they are.
 */
import type { CalendarEvent } from '../events';
import { DAY, localDateTime, TZ } from '../moments';
import type { ListedEvent } from '../services/service';

/** Converts events between the device's zone and another one, keeping the wall-clock time. */
interface ZoneShift {
  toZone(event: CalendarEvent): CalendarEvent;
  /** @param sent the event as this device would send it, for comparison */
  fromZone(listed: ListedEvent, sent?: CalendarEvent): ListedEvent;
}

const NO_SHIFT: ZoneShift = { toZone: event => event, fromZone: listed => listed };

/** The time zones of one run. */
export class RunZones {
  readonly own = TZ();
  readonly #shifts = new Map([[this.own, NO_SHIFT]]);

  to(zone: string): ZoneShift {
    const shift = this.#shifts.get(zone) ?? shiftFor(zone);
    this.#shifts.set(zone, shift);
    return shift;
  }
}

/** A zone that this browser doesn't know counts as the device's own. */
function shiftFor(zone: string): ZoneShift {
  const clock = clockIn(zone);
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
  const readBack = (listed: string, sent?: string | number): string =>
    typeof sent === 'number' && localDateTime(Date.parse(listed)) === localDateTime(shifted(sent))
      ? localDateTime(sent)
      : dateTimeAt(Date.parse(listed));
  return {
    toZone: event =>
      event.allDay ? event : { ...event, start: shifted(event.start), end: shifted(event.end) },
    fromZone: (listed, sent) =>
      listed.allDay
        ? listed
        : { ...listed, start: readBack(listed.start, sent?.start), end: readBack(listed.end, sent?.end) },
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
