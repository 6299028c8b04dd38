/** Splits lines that hold several items each, such as "Lenses: Sony 24-105, Laowa 24 probe". */
import type { Row } from './table';
import { hasLabelledParts, LABELLED } from './text-columns';
import { filledLines } from './typed-text';

const GROUP = /^\s*(?:[-*•] ?)?([^:,;\t]{2,30}): (\S.*)$/;
/** A kind of kit before its items: "Camera – Canon C70, Canon R7". */
const DASHED_GROUP = /^\s*(\p{L}+) [-–—] (\S.*)$/u;

/**
 * Whether the lines hold several items each: "Lenses: Sony 24-105, Laowa 24 probe". Without such labels, the parts must
 * look like items, because "Sony FX6, body only, scratched" is one.
 */
export function hasInlineGroups(text: string): boolean {
  const sample = filledLines(withoutTitle(text)).filter(line => !/[:：]\s*$/.test(line));
  if (sample.some(line => /\t|[,;]\S/.test(line.replace(/\d,\d/g, ''))) || hasLabelledParts(text))
    return false;
  if (sample.length === 1) return partsOf(sample[0] ?? '').length > 2;
  const groups = sample.filter(line => GROUP.test(line));
  const long = sample.filter(line => partsOf(line).length > 1);
  if (groups.length >= 0.6 * sample.length) return holdSeveral(groups);
  if (sample.length > 2 && long.length === sample.length && sample.every(line => DASHED_GROUP.test(line)))
    return true;
  if (haveColumns(sample.map(partsOf))) return false;
  const others = long.flatMap(line => partsOf(line).slice(1));
  // "Sachtler aktiv8 flowtech 75 MS, 0-12 kg" describes one item.
  const words = long.reduce((sum, line) => sum + (partsOf(line)[0] ?? '').trim().split(' ').length, 0);
  if (words >= 4 * long.length) return false;
  return (
    others.length > long.length &&
    long.length * 2 >= sample.length &&
    others.filter(part => /\d/.test(part)).length >= 0.4 * others.length &&
    !others.some(part => /[£$€¥円]|^(?:matricola|n[°º]|qty)/i.test(part) || LABELLED.test(`, ${part}`)) &&
    others.filter(part => /^[\d.,]+$/.test(part)).length <= 0.2 * others.length
  );
}

/** "Tripod, Manfrotto, 504" above "Camera, Sony, FX6" are columns. "FX6, 24-70, tripod" above "FX3, 35mm, gimbal" aren't. */
const haveColumns = (lines: string[][]): boolean =>
  lines.length > 2 && lines.every(parts => parts.length === lines[0]?.length && !/\d/.test(parts[0] ?? ''));

/** "Lens: 18-105" and "Light: Aputure, body only" hold one each. */
function holdSeveral(groups: string[]): boolean {
  const sizes = groups.map(line => labelledParts(line).length).filter(size => size > 1);
  return sizes.length * 2 >= groups.length || (sizes.length > 1 && sizes.some(size => size > 2));
}

/** "Canon C400 | RF 24-105 | RF 15-35" above "Canon C70 | RF 70-200" are items, and no columns. */
export function withCommasForBars(text: string): string {
  const sample = filledLines(text).filter(line => line.includes(' | '));
  const widths = new Set(sample.map(line => line.split(' | ').length));
  const listed = text.replaceAll(' | ', ', ');
  const isTable = widths.size < 2 || sample.some(line => /\|\s*$/.test(line));
  return !isTable && hasInlineGroups(listed) ? listed : text;
}

/** Leaves the list of a message such as "Thanks Abi, here they are: 1x FX9, 4x Titan tube. See you!". */
const withoutSentences = (message: string): string =>
  message
    .replace(/^(?:[^:]{31,150}|[^:,]{1,30},[^:,]{1,100}): (?=\S)/, '')
    .replace(/(?<=[\p{L}\d)]{2})\.(?: \p{Lu}[^,;]{0,100})?$/u, '');

/** Gives each part of a line such as "Lenses: Sony 24-105, Laowa 24 probe" a row of its own, up to a number of rows. */
export function splitInlineGroups(rows: Row[], most: number): Row[] {
  const split: Row[] = [];
  const isMessage = rows.length === 1;
  const areLabelled = rows.filter(({ cells }) => GROUP.test(cells[0] ?? '')).length >= 0.6 * rows.length;
  for (const [index, row] of rows.entries()) {
    if (split.length >= most) break;
    const line = isMessage ? withoutSentences(row.cells[0] ?? '') : (row.cells[0] ?? '');
    const [, label = '', rest = line] = GROUP.exec(line) ?? (DASHED_GROUP.exec(line) || []);
    const next = rows[index + 1]?.cells[0] ?? '';
    // A name such as "LISA" above "Cam: FX3, FX30" heads the lines below it.
    if (!label && areLabelled && (index === 0 || /^[^,;:]{2,30}$/.test(line)) && GROUP.test(next)) {
      split.push({ ...row, cells: [`${line}:`] });
      continue;
    }
    for (const text of label ? [`${label}:`, ...labelledParts(rest)] : partsOf(rest))
      split.push({ ...row, cells: [text] });
  }
  return split.slice(0, most);
}

const COUNTED = /^\W*\d{1,3} ?[x×] ?\p{L}/u;

/** Gives both items of "2 x softboxes, 1 x octabox" a row of their own. */
export const splitCountedItems = (rows: Row[]): Row[] =>
  rows.flatMap(row => {
    const parts = partsOf(row.cells[0] ?? '');
    return parts.length > 1 && parts.every(part => COUNTED.test(part))
      ? parts.map(text => ({ ...row, cells: [text] }))
      : row;
  });

/** Behind a label, "FX6 + 24-105 + charger" and "FX6 / 24-105 / charger" are several items too. */
function labelledParts(text: string): string[] {
  const parts = partsOf(text);
  if (parts.length > 1) return parts;
  const added = [' + ', ' / '].map(sign => text.split(sign)).find(({ length }) => length > 2);
  // "Leica Hugo 21 / 28 / 35" are the lenses of a set.
  return added && !added.slice(1).every(part => /^\d+$/.test(part.trim())) ? added : parts;
}

/** "60x90", "2.7 x 11 m", "7 kg" and "f2.8" describe the item before them. A "50 mm" or "128 GB" can be one. */
const SIZE =
  /^ ?[ft]\/?\d\d?(?:\.\d)?$|^ ?\d[\d.,]*(?: ?["”'’]| ?(?:[x×] ?\d[\d.,]*)+(?: ?(?:[cm]?m|ft|in|["”'’]))?| ?(?:c?m|ft|inch|in|kg|lbs?|w|wh))$/i;

/** Splits at commas and semicolons outside brackets, but not before a size. */
function partsOf(text: string): string[] {
  const parts: string[] = [];
  for (const part of splitOutsideBrackets(text)) {
    const above = parts.at(-1);
    if (above && part.length < 20 && SIZE.test(part)) parts[parts.length - 1] = `${above}, ${part}`;
    else parts.push(part);
  }
  return parts;
}

function splitOutsideBrackets(text: string): string[] {
  const parts: string[] = [];
  let start = 0;
  let depth = 0;
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at);
    if (char === '(') depth++;
    else if (char === ')') depth--;
    else if (depth <= 0 && (char === ',' || char === ';') && text.charAt(at + 1) === ' ') {
      parts.push(text.slice(start, at));
      start = at + 2;
    }
  }
  return [...parts, text.slice(start)].filter(part => part.trim());
}

/** Removes the first line if a gap follows. */
const withoutTitle = (text: string): string => text.trimStart().replace(/^[^\n]+\n[ \t\r]*\n(?=\s*\S)/, '');
