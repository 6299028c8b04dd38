/** Local calendar dates as "YYYY-MM-DD" strings, and date and time formatting in the device's locale. */

/**
 * Formatters are fixed to UTC and given local times shifted to UTC. An `Intl` formatter keeps the time zone that it
 * was created in, so for a user who travels with the app open it would show shoots on the wrong day.
 */
const format = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' });

const dayLong = format({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' });
const dayShort = format({ weekday: 'short', day: 'numeric', month: 'short' });
const dayPlain = format({ day: 'numeric', month: 'short' });
const dayWithYear = format({ day: 'numeric', month: 'short', year: 'numeric' });
const month = format({ month: 'long', year: 'numeric' });
const clock = format({ hour: '2-digit', minute: '2-digit' });

export const ISO_DAY = /^\d{4}-\d{2}-\d{2}$/;
/** Limits for date inputs. Without them, a typo is accepted as the year 20266 or 26. */
export const DAY_LIMITS = { min: '1900-01-01', max: '9999-12-31' } as const;

export const pad = (value: number): string => String(value).padStart(2, '0');

export function ymd(when: Date | number): string {
  const day = new Date(when);
  return `${day.getFullYear()}-${pad(day.getMonth() + 1)}-${pad(day.getDate())}`;
}

export const todayISO = (): string => ymd(new Date());

/** Returns local midnight of a day. Out-of-range parts roll over, and other text gives an invalid Date. */
export function parseISO(day: string | null | undefined): Date {
  const [, year, month, date] = /^(\d+)-(\d+)-(\d+)$/.exec(day ?? '') ?? [];
  return new Date(Number(year), Number(month) - 1, Number(date));
}

/** Converts a local date and "HH:MM" time to epoch ms. A missing time counts as midnight. */
export function momentOf(day: string, time = ''): number {
  const [, hours = 0, minutes = 0] = /^(\d{1,2}):(\d{2})/.exec(time) ?? [];
  return parseISO(day).setHours(Number(hours), Number(minutes));
}

/** The local time as "HH:MM". */
export function timeOfDay(moment: number): string {
  const local = new Date(moment);
  return `${pad(local.getHours())}:${pad(local.getMinutes())}`;
}

/** Returns the time 12 hours after midnight, for calculations that need one moment to represent the day. */
export const noonOf = (day: string): Date => new Date(parseISO(day).getTime() + 12 * 3_600_000);

/** Adds calendar days, so that daylight saving changes have no effect. */
export function addDays(day: string, count: number): string {
  const start = parseISO(day);
  return ymd(new Date(start.getFullYear(), start.getMonth(), start.getDate() + count));
}

function show(how: Intl.DateTimeFormat, when: Date): string {
  const local = Date.UTC(
    when.getFullYear(),
    when.getMonth(),
    when.getDate(),
    when.getHours(),
    when.getMinutes(),
  );
  return Number.isNaN(local) ? '—' : how.format(local);
}

export const fmtLong = (day: string | null | undefined): string => show(dayLong, parseISO(day));
export const fmtShort = (day: string | null | undefined): string => show(dayShort, parseISO(day));
/** Formats as "21 Nov". */
export const fmtDay = (day: string): string => show(dayPlain, parseISO(day));
/** Formats as "21 Nov 2026". Text that isn't a date is returned unchanged. */
export const fmtDate = (day: string | undefined): string =>
  day && ISO_DAY.test(day) ? show(dayWithYear, parseISO(day)) : (day ?? '');
/** Formats a day's month as "November 2026". */
export const fmtMonth = (day: string): string => show(month, parseISO(day));
export const fmtTime = (when: Date | number | null | undefined): string => show(clock, new Date(when ?? NaN));

/** Whole days from one day to another. Rounded, since a day can have 23 or 25 hours. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((parseISO(to).getTime() - parseISO(from).getTime()) / 86_400_000);

export const daysUntil = (day: string): number => daysBetween(todayISO(), day);
