/** Local calendar dates as "YYYY-MM-DD" text, and how days and times are shown in the device's language. */

const dayLong = new Intl.DateTimeFormat(undefined, {
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
});
const dayShort = new Intl.DateTimeFormat(undefined, { weekday: 'short', day: 'numeric', month: 'short' });
const dayWithYear = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short', year: 'numeric' });
const clock = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

export const DAY_FORM = /^\d{4}-\d{2}-\d{2}$/;

export const pad = (value: number): string => String(value).padStart(2, '0');

const moment = (value: Date | number): Date => (typeof value === 'number' ? new Date(value) : value);

export function ymd(when: Date | number): string {
  const day = moment(when);
  return `${day.getFullYear()}-${pad(day.getMonth() + 1)}-${pad(day.getDate())}`;
}

export const todayISO = (): string => ymd(new Date());

/** The local midnight of a date text. Values out of range roll over, and what is no date gives an invalid moment. */
export function parseISO(day: string): Date {
  const [year, month, date] = day.split('-').map(Number);
  return new Date(year ?? NaN, (month ?? NaN) - 1, date ?? NaN);
}

/** The day so many days later (or earlier), counted on the calendar: a night when the clocks change shifts nothing. */
export function addDays(day: string, count: number): string {
  const start = parseISO(day);
  return ymd(new Date(start.getFullYear(), start.getMonth(), start.getDate() + count));
}

const show = (format: Intl.DateTimeFormat, when: Date): string =>
  Number.isNaN(when.getTime()) ? '—' : format.format(when);

export const fmtLong = (day: string): string => show(dayLong, parseISO(day));
export const fmtShort = (day: string): string => show(dayShort, parseISO(day));
/** "21 Nov 2026", for a day that can be in any year. What was typed in place of a date stays as it is. */
export const fmtDate = (day: string | undefined): string =>
  day && DAY_FORM.test(day) ? show(dayWithYear, parseISO(day)) : (day ?? '');
export const fmtTime = (when: Date | number | null | undefined): string =>
  when == null ? '—' : show(clock, moment(when));

/** Whole days from one day to another. Rounded, since a day can have 23 or 25 hours. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((parseISO(to).getTime() - parseISO(from).getTime()) / 86_400_000);

export const daysUntil = (day: string): number => daysBetween(todayISO(), day);
