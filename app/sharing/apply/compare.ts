/** How values from a link are compared with stored ones. */
import { groupBy } from '../../core/base/text';
import { isTime } from '../documents/rules';

export const low = (text: string | undefined): string => (text ?? '').trim().toLowerCase();

/** The key of an address. One device may have line breaks where the other has commas. */
export const squash = (text: string | undefined): string => low(text).replace(/[\s,]+/g, ' ');

export const digits = (phone: string | undefined): string => (phone ?? '').replace(/\D/g, '');

/** The key of a person's name: capitals, accents, punctuation and spacing don't count. */
export const fold = (name: string | undefined): string =>
  (name ?? '')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

/** Returns a time as "07:30", or '' if the text isn't one. */
export const hhmm = (text = ''): string => (isTime(text) ? text.padStart(5, '0') : '');

/** Ignores what saving a form may change without the user editing anything: line endings and outer white space. */
export const same = (a: string | number, b: string | number): boolean => tidy(a) === tidy(b);

const tidy = (value: string | number): string => String(value).replace(/\r\n?/g, '\n').trim();

/**
 * Pairs incoming entries with stored ones, one to one.
 * @returns a function that takes out the first stored entry with a key, if one is left
 */
export function pairer<T>(stored: readonly T[], keyOf: (entry: T) => string): (key: string) => T | undefined {
  const stacks = groupBy(stored.toReversed(), keyOf);
  return key => stacks.get(key)?.pop();
}
