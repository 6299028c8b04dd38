/** Ids, hashes and small text helpers. */

/** Returns a random id for a new record or line. It isn't suitable as a secret. */
export const uid = (): string => Math.random().toString(36).slice(2, 10) + Date.now().toString(36).slice(-4);

/** Returns a short stable hash: 32-bit FNV-1a over the code points, in base 36. */
export function shortHash(text: string): string {
  let state = 2166136261;
  for (const letter of text) state = Math.imul(state ^ (letter.codePointAt(0) ?? 0), 16777619);
  return (state >>> 0).toString(36);
}

/**
 * Cleans text from outside. Direction characters can make an address or a name read as another one, and half an emoji makes
 * the browser's URL functions throw.
 */
export const withoutDeceptiveCharacters = (text: string): string =>
  text.replace(/[\p{Bidi_Control}\p{Surrogate}]/gu, '');

/** Replaces the digits of other scripts with 0 to 9. */
export const withLatinDigits = (text: string): string =>
  text.replace(/\p{Nd}/gu, digit => {
    // Unicode stores each script's digits in order from zero, so the distance from the start of the run is the value.
    const point = digit.codePointAt(0) ?? 0;
    let zero = point;
    while (/\p{Nd}/u.test(String.fromCodePoint(zero - 1))) zero--;
    return String((point - zero) % 10);
  });

/** Splits text into trimmed lines, dropping blank ones. */
export const typedLines = (text: string | null | undefined): string[] =>
  (text ?? '')
    .split(/\r\n?|\n/)
    .map(line => line.trim())
    .filter(Boolean);

export function groupBy<T, K>(list: Iterable<T>, key: (item: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const item of list) {
    const name = key(item);
    const group = groups.get(name);
    if (group) group.push(item);
    else groups.set(name, [item]);
  }
  return groups;
}

/** Returns a comparator that compares a string key by code unit. Use it for dates, times and ids. */
export const by =
  <T>(key: (item: T) => string) =>
  (a: T, b: T): number => {
    const [left, right] = [key(a), key(b)];
    return left < right ? -1 : left > right ? 1 : 0;
  };

/** Compares names in the device's locale. */
export const { compare } = new Intl.Collator();

/** Escapes text as an iCalendar value. */
export const icsText = (text: string | null | undefined): string =>
  (text ?? '').replace(/\\/g, '\\\\').replace(/;/g, '\\;').replace(/,/g, '\\,').replace(/\r?\n/g, '\\n');

const utf8Length = (point: number): number =>
  point < 0x80 ? 1 : point < 0x800 ? 2 : point < 0x10000 ? 3 : 4;

/** Folds an iCalendar content line at 74 bytes, without splitting a character. */
export function icsFold(line: string): string {
  let folded = '';
  let bytes = 0;
  for (const letter of line) {
    const length = utf8Length(letter.codePointAt(0) ?? 0);
    if (bytes + length > 74) {
      folded += '\r\n ';
      bytes = 1;
    }
    folded += letter;
    bytes += length;
  }
  return folded;
}

/**
 * Returns a count with its noun: "1 item", "1,200 items". Digits are always grouped as in English, because some of these
 * texts are compared with what a device with another language has written.
 */
export const count = (amount: number, one: string, many = `${one}s`): string =>
  `${amount.toLocaleString('en')} ${amount === 1 ? one : many}`;

/** Joins the non-empty parts with a middle dot: "2 days · breaks 1h 00m". */
export const joinWithDots = (...parts: (string | number | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(' · ');

export const capitalise = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** Returns the message of a thrown value. */
export const reason = (failure: unknown): string =>
  (failure as { message?: string } | null | undefined)?.message || String(failure);

/** Drops the final full stop, so that the text can go inside a longer sentence. */
export const withoutFullStop = (words: string): string => words.replace(/\.$/, '');
