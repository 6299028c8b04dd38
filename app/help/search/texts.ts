/** What the makers of index entries share: joined lines, days and lookups. */
import { ISO_DAY, fmtLong, fmtShort, todayISO } from '../../core/base/dates';
import { joinWithDots } from '../../core/base/text';
import type { Stored } from '../../core/store/model';

/** Joins the parts that have a text with " · ". */
export const joinTexts = (...parts: unknown[]): string =>
  joinWithDots(...parts.map(part => String(part ?? '').trim()));

/** Puts a mark such as "S/N " before a text, if there is one. */
export const withPrefix = (mark: string, text: unknown): string => (text ? `${mark}${text}` : '');

const isDay = (day: unknown): day is string => typeof day === 'string' && ISO_DAY.test(day);

/** A day in words and as it is stored, so that it can be found by its month, its weekday or its figures. */
export const searchableDay = (day: unknown): string => (isDay(day) ? `${fmtLong(day)} · ${day}` : '');

/** "Sat 21 Nov", with the year if it isn't this one. */
export function shortDay(day: unknown): string {
  if (!isDay(day)) return '';
  const year = day.slice(0, 4);
  return year === todayISO().slice(0, 4) ? fmtShort(day) : `${fmtShort(day)} ${year}`;
}

/** Looking each id up in its list would take quadratic time. */
export const indexById = <T extends Stored>(records: readonly T[]): ReadonlyMap<string, T> =>
  new Map(records.map(record => [record.id, record]));
