/** Converts between a booking's local dates and times and the moments (epoch ms) that calendars use. */
import { addDays, timeOfDay, ISO_DAY, momentOf, parseISO, ymd } from '../core/base/dates';

const HOUR = 3_600_000;
export const DAY = 24 * HOUR;

/**
 * The device's IANA time zone. It is read at every use because people travel with the app open, and a stale zone would
 * shift the local times exchanged with Microsoft.
 */
export const TZ = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

/** Whether the text is a real date. "2026-02-30" is not. */
export const isDay = (text: unknown): text is string =>
  typeof text === 'string' && ISO_DAY.test(text) && ymd(parseISO(text)) === text;

export const isTime = (text: string | undefined): text is string => /^\d{1,2}:\d{2}/.test(text ?? '');

/**
 * Returns an event's end in epoch ms. A finish time that is not after the start is on the next day. Without a finish
 * time, the event lasts an hour.
 */
export function endAfter(start: number, day: string, finish?: string): number {
  if (!isTime(finish)) return start + HOUR;
  const sameDay = momentOf(day, finish);
  return sameDay > start ? sameDay : momentOf(addDays(day, 1), finish);
}

/** The local date and time as "YYYY-MM-DDTHH:MM:00". */
export const localDateTime = (moment: number): string => `${ymd(moment)}T${timeOfDay(moment)}:00`;

export const isoOf = (moment: number): string => new Date(moment).toISOString();

/** iCalendar's compact form: "20260302" for a date, "20260302T090000Z" for a moment. */
export const compactForm = (when: string | number): string =>
  (typeof when === 'string' ? when : isoOf(when)).replace(/[-:]|\.\d+/g, '');
