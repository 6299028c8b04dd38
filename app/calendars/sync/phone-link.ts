/** The link to the phone's own calendar. It stays on this device, because its ids mean nothing elsewhere. */
import { isObject } from '../../core/base/value';
import { lsJson, lsSet } from '../../core/store/device';
import type { CalendarEntry, CalendarLink } from '../../core/store/model';

export type LinkRecord = Pick<CalendarLink, 'calendarId' | 'events'>;

const KEY = 'huvo-cal-phone';

/** Returns null if there is no link, or it can't be read. */
export function phoneLink(): LinkRecord | null {
  const stored = lsJson(KEY);
  if (!isObject(stored)) return null;
  const entries = Object.entries(isObject(stored.events) ? stored.events : {});
  return {
    calendarId: typeof stored.calendarId === 'string' ? stored.calendarId : null,
    events: Object.fromEntries(entries.filter((pair): pair is [string, CalendarEntry] => isObject(pair[1]))),
  };
}

/** Null removes the link. Returns false if the write was refused. */
export const setPhoneLink = (record: LinkRecord | null): boolean =>
  lsSet(KEY, record && JSON.stringify({ ...record, updatedAt: Date.now() }));
