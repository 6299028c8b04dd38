/** How values from a link are compared with stored ones. */
import { groupBy, shortHash } from '../../core/base/text';
import type { Stakeholder } from '../../core/store/model';
import { isTime } from '../documents/rules';

export const low = (text: string | undefined): string => (text ?? '').trim().toLowerCase();

/** The key of an address. One device may have line breaks where the other has commas. */
export const squash = (text: string | undefined): string => low(text).replace(/[\s,]+/g, ' ');

export const digits = (phone: string | undefined): string => (phone ?? '').replace(/\D/g, '');

/**
 * The key of a person's name: capitals, European accents, punctuation and spacing don't count. In other scripts, combining
 * marks are vowels or tones, which tell two names apart.
 */
export const fold = (name: string | undefined): string =>
  (name ?? '')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f\p{Variation_Selector}]/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{Mn}\p{Mc}\p{N}]+/gu, ' ')
    .trim();

/** Returns a time as "07:30", or '' if the text isn't one. */
export const hhmm = (text = ''): string => (isTime(text) ? text.padStart(5, '0') : '');

/** Ignores what saving a form may change without the user editing anything: line endings and outer white space. */
export const same = (a: string | number, b: string | number): boolean => tidy(a) === tidy(b);

const tidy = (value: string | number): string => String(value).replace(/\r\n?/g, '\n').trim();

/**
 * Pairs incoming entries with stored ones, one to one: first all that share the first key, then those of the rest that
 * share the second, and so on. An empty key pairs nothing.
 */
export function pairUp<Entry, Old extends Entry>(
  incoming: readonly Entry[],
  stored: readonly Old[],
  keys: readonly ((entry: Entry) => string)[],
): Map<Entry, Old> {
  const pairs = new Map<Entry, Old>();
  for (const keyOf of keys) {
    const taken = new Set(pairs.values());
    const stacks = groupBy(stored.filter(entry => !taken.has(entry)).toReversed(), keyOf);
    for (const entry of incoming) {
      const key = keyOf(entry);
      const found = key && !pairs.has(entry) && stacks.get(key)?.pop();
      if (found) pairs.set(entry, found);
    }
  }
  return pairs;
}

/**
 * Returns the id of a line that a link adds. It follows from the content: if two devices take the link before they sync,
 * each line is then one line, and not two.
 * @param list tells the lines of this list from those of others, also of other bookings
 * @param taken the ids of the list's lines. The new one is added.
 */
export function newLineId(list: string, content: unknown, taken: Set<string>): string {
  const own = `${list}-${shortHash(JSON.stringify(content))}`;
  let id = own;
  for (let copy = 2; taken.has(id); copy++) id = `${own}-${copy}`;
  taken.add(id);
  return id;
}

/** Keys that recognise a person whose name was corrected: the role, with a part of the name or a way to reach them. */
export const RENAMED_PERSON_KEYS: readonly ((person: Omit<Stakeholder, 'id'>) => string)[] = [
  ({ name, role }) => `${low(role)}|${fold(name).split(' ')[0] ?? ''}`,
  ({ name, role }) => `${low(role)}|${fold(name).split(' ').at(-1) ?? ''}`,
  ({ phone, email, role }) => (phone || email ? `${low(role)}|${digits(phone) || low(email)}` : ''),
];

/**
 * Returns the new value of one field of a line. It follows the link only if the link really changed it, so that what the
 * user typed stays.
 * @param base what the link supplied last time. Undefined if that wasn't recorded.
 */
export function follow(incoming: string, base: string | number | undefined, current = ''): string {
  if (base !== undefined && same(incoming, base)) return current;
  return incoming || (base !== undefined && same(current, base) ? '' : current);
}
