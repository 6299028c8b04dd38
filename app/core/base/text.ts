/** Ids, marks and small text tools. */

/** The id of a new record or line. Told apart by its random part; it is no secret. */
export const uid = (): string => Math.random().toString(36).slice(2, 10) + Date.now().toString(36).slice(-4);

/** A short stable mark of a text: 32-bit FNV-1a over its code points, in base 36. */
export function shortHash(text: string): string {
  let state = 2166136261;
  for (const letter of text) state = Math.imul(state ^ (letter.codePointAt(0) ?? 0), 16777619);
  return (state >>> 0).toString(36);
}

/** A text typed one thing a line: each thing trimmed, without blank lines. */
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

/** Sorts by a text of each item, compared letter by letter: for dates, times and ids. */
export const by =
  <T>(key: (item: T) => string) =>
  (a: T, b: T): number => {
    const [left, right] = [key(a), key(b)];
    return left < right ? -1 : left > right ? 1 : 0;
  };

/** Sorts names as the device's language does. */
export const { compare } = new Intl.Collator();

/** A text as a value of a calendar file. */
export const icsText = (text: string | null | undefined): string =>
  (text ?? '').replace(/\\/g, '\\\\').replace(/;/g, '\\;').replace(/,/g, '\\,').replace(/\r?\n/g, '\\n');

const utf8Length = (point: number): number =>
  point < 0x80 ? 1 : point < 0x800 ? 2 : point < 0x10000 ? 3 : 4;

/** One content line of a calendar file, folded so that no line is over 74 bytes and no letter is cut in two. */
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

/** "1 item", "2 items": the count with the right word. */
export const count = (amount: number, one: string, many = `${one}s`): string =>
  `${amount} ${amount === 1 ? one : many}`;

/** The parts that there are, in one line: "2 days · breaks 1h 00m". */
export const dotted = (...parts: (string | number | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(' · ');

export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** Why something failed, in the failure's own words. */
export const reason = (failure: unknown): string =>
  (failure as { message?: string } | null | undefined)?.message || String(failure);

/** A reason to set inside a longer sentence: without its own full stop. */
export const withoutFullStop = (words: string): string => words.replace(/\.$/, '');
