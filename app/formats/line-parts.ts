/** Splits a typed line into its name and the details behind it: "Sony FX6 - SN 4011223, £5,000 (van)". */

interface Part {
  text: string;
  /** What stands before the part: " - ", ", " or a bracket. */
  sign: string;
  /** The bracket that holds the part. */
  bracket: { opening: string } | null;
}

const SIGNS = / [-–—|/·•] |[,;] (?=\S)| ?[([](?=\S)|[)\]]/g;

/**
 * Removes the parts that `take` returns true for, and their signs and brackets. Without any, the line is returned as it
 * is. The first part is the name, and is never offered.
 */
export function removeDetails(line: string, take: (part: string) => boolean): string {
  const parts = partsOf(line);
  const kept = parts.filter(({ text }, index) => index === 0 || !take(text));
  return kept.length === parts.length ? line : joined(kept);
}

function partsOf(line: string): Part[] {
  const parts: Part[] = [];
  let [start, sign] = [0, ''];
  let bracket: Part['bracket'] = null;
  const end = (at: number): void => {
    const text = line.slice(start, at).trim();
    if (text) parts.push({ text, sign: /^[)\]]/.test(sign) ? ' ' : sign, bracket });
  };
  for (const { 0: found, index } of line.matchAll(SIGNS)) {
    end(index);
    start = index + found.length;
    sign = found;
    if (/[([]/.test(found)) bracket = { opening: found.trim() };
    else if (/[)\]]/.test(found)) bracket = null;
  }
  end(line.length);
  return parts;
}

function joined(parts: Part[]): string {
  const closing = (open: Part['bracket']): string => (open ? (open.opening === '[' ? ']' : ')') : '');
  let line = '';
  let open: Part['bracket'] = null;
  for (const { text, sign, bracket } of parts) {
    if (bracket === open) line += (line && sign) + text;
    else line += closing(open) + (bracket ? ` ${bracket.opening}` : sign) + text;
    open = bracket;
  }
  return line + closing(open);
}

/** Returns the label of a line such as "Supplier: Northlight" in lower case, or ''. */
export const lineLabel = (line: string): string =>
  /^(\p{L}[\p{L} ]{1,29}): \S/u.exec(line)?.[1]?.toLowerCase() ?? '';
