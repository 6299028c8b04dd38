/** Field cleaners for untrusted documents. None of them throws: a value of the wrong type gives the empty value. */
import { safeUrl } from '../../core/base/links';
import { withoutDeceptiveCharacters } from '../../core/base/text';
import { isObject } from '../../core/base/value';

export type SentFields = Record<string, unknown>;

/** The fields that every cleaned document starts with. */
export interface DocumentHead<Kind extends string> {
  kind: Kind;
  v: number;
  /** True if a newer version of the app wrote it, so that some of it may have been left out. */
  newer: boolean;
  /** When the link was made, in epoch ms. 0 if it doesn't say. */
  made: number;
}

/** The document version that this build writes and fully understands. */
export const VERSION = 1;

export function head<Kind extends string>(kind: Kind, sent: SentFields): DocumentHead<Kind> {
  const v = count(sent.v, 999);
  const made = asNumber(sent.made);
  return { kind, v, newer: v > VERSION, made: made > 0 && made < 4e12 ? Math.floor(made) : 0 };
}

/** True for a real calendar day from 1970 to 2200, written as "YYYY-MM-DD". */
export function isDate(value: string | null | undefined): boolean {
  if (!value || !/^\d{4}-\d{2}-\d{2}$/.test(value) || value < '1970' || value >= '2201') return false;
  // Date rolls 30 February over into March, so compare the result with the input.
  return new Date(`${value}T00:00Z`).toJSON()?.startsWith(value) ?? false;
}

export const isTime = (value: string | null | undefined): boolean =>
  /^([01]?\d|2[0-3]):[0-5]\d$/.test(value ?? '');

export const asText = (value: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : '';

/* oxlint-disable no-control-regex -- these two remove control characters */
export const line = (value: unknown, limit = 200): string =>
  truncate(withoutDeceptiveCharacters(asText(value)).replace(/[\0-\x1f\x7f\u2028\u2029]+/g, ' '), limit);

/** Like `line`, but keeps line breaks. */
export const text = (value: unknown, limit = 4000): string =>
  truncate(
    withoutDeceptiveCharacters(asText(value))
      .replace(/\r\n?/g, '\n')
      .replace(/[\0-\t\v-\x1f\x7f]+/g, ' '),
    limit,
  );
/* oxlint-enable no-control-regex */

export const day = (value: unknown): string => keepIf(line(value, 10), isDate);

export const time = (value: unknown): string => keepIf(line(value, 5), isTime);

/** Returns a whole number from 1 to `max`. */
export const count = (value: unknown, max = 9999): number =>
  Math.min(max, Math.max(1, Math.floor(asNumber(value)) || 1));

export function amount(value: unknown, max: number): number | '' {
  const number = asNumber(value);
  return number >= 0 && number <= max ? number : '';
}

/** Returns the e-mail address, or '' if the text could carry more into a mail link, such as a second recipient. */
export const mail = (value: unknown): string =>
  keepIf(line(value), address => /^[^@]+@[^@]+\.[^@]+$/.test(address) && !/[\s?&#<>"'\\,;:%]/.test(address));

/** Returns a normalised http or https address, or ''. */
export function site(value: unknown): string {
  try {
    const url = new URL(safeUrl(line(value, 500)));
    return url.hostname.includes('.') ? url.href : '';
  } catch {
    return ''; // not a URL
  }
}

export const fieldsOf = (value: unknown): SentFields => (isObject(value) ? value : {});

export const entriesOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Cleans the first `max` objects of a list, skipping entries of other types. */
export const list = <T>(value: unknown, max: number, clean: (entry: SentFields) => T): T[] =>
  entriesOf(value)
    .filter(isObject)
    .slice(0, max)
    .map(entry => clean(entry));

/** `Number()` would read null and '' as 0, and throws for an object that has its own `toString` field. */
const asNumber = (value: unknown): number =>
  typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : NaN;

const keepIf = (value: string, valid: (value: string) => boolean): string => (valid(value) ? value : '');

/** The cut can leave half an emoji. */
const truncate = (value: string, limit: number): string =>
  value
    .trim()
    .slice(0, limit)
    .replace(/[\ud800-\udbff]$/, '');
