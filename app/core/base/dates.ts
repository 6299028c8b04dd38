/** Local calendar dates as "YYYY-MM-DD" text, and how days and times are shown in the device's language. */

/**
 * The formats show a local time as if it were UTC. A format keeps the zone of the moment it was made in, and people
 * travel with the app open: their shoot must not move to the day before.
 */
const format = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' });

const dayLong = format({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' });
const dayShort = format({ weekday: 'short', day: 'numeric', month: 'short' });
const dayPlain = format({ day: 'numeric', month: 'short' });
const dayWithYear = format({ day: 'numeric', month: 'short', year: 'numeric' });
const month = format({ month: 'long', year: 'numeric' });
const clock = format({ hour: '2-digit', minute: '2-digit' });

export const DAY_FORM = /^\d{4}-\d{2}-\d{2}$/;
/** What a box for a date takes. Without them, a slip of the finger is the year 20266, and "26" the year 26. */
export const DAY_LIMITS = { min: '1900-01-01', max: '9999-12-31' } as const;

export const pad = (value: number): string => String(value).padStart(2, '0');

export function ymd(when: Date | number): string {
  const day = new Date(when);
  return `${day.getFullYear()}-${pad(day.getMonth() + 1)}-${pad(day.getDate())}`;
}

export const todayISO = (): string => ymd(new Date());

/** The local midnight of a date text. Values out of range roll over, and what is no date gives an invalid moment. */
export function parseISO(day: string | null | undefined): Date {
  const [, year, month, date] = /^(\d+)-(\d+)-(\d+)$/.exec(day ?? '') ?? [];
  return new Date(Number(year), Number(month) - 1, Number(date));
}

/** Twelve hours into a day: the moment that stands for the whole of it. */
export const noonOf = (day: string): Date => new Date(parseISO(day).getTime() + 12 * 3_600_000);

/** The day so many days later (or earlier), counted on the calendar: a night when the clocks change shifts nothing. */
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
/** "21 Nov", where the year is plain. */
export const fmtDay = (day: string): string => show(dayPlain, parseISO(day));
/** "21 Nov 2026", for a day that can be in any year. What was typed in place of a date stays as it is. */
export const fmtDate = (day: string | undefined): string =>
  day && DAY_FORM.test(day) ? show(dayWithYear, parseISO(day)) : (day ?? '');
/** "November 2026", of any day in it. */
export const fmtMonth = (day: string): string => show(month, parseISO(day));
export const fmtTime = (when: Date | number | null | undefined): string => show(clock, new Date(when ?? NaN));

/** Whole days from one day to another. Rounded, since a day can have 23 or 25 hours. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((parseISO(to).getTime() - parseISO(from).getTime()) / 86_400_000);

export const daysUntil = (day: string): number => daysBetween(todayISO(), day);
