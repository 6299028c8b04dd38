/** Prepares text that was copied from a chat or typed by hand, so that it can be read as a table or as a list. */
import { isHabit } from './list-habits';
import type { Row } from './table';

const SAMPLE_LINES = 200;

/** "[14/03/2024, 09:15:30] Lou: Canon C70", "14/03/24, 9:15 am - Lou: Canon C70" and "[09:15, 14/03/2024] Lou: Canon C70". */
const DAY = /\d{1,4}[./-]\d{1,2}[./-]\d{2,4}/.source;
const TIME = /\d{1,2}[:.]\d\d(?:[:.]\d\d)?(?:\s?[ap]\.?m\.?)?/.source;
const CHAT_NAME = new RegExp(
  `^[\\u200e\\u200f]?\\[?(?:${DAY},? ${TIME}|${TIME},? ${DAY})(?:\\] | - )[^:]{1,40}: `,
  'i',
);
const REPLY =
  /^(?:ye[sp]|yeah|no|ok(?:ay)?|sure|thanks?(?: you)?|cheers|great|perfect|hi|hey|hello|will do|ja|nein|danke|super|oui|non|merci|d'accord|s[ií]|gracias|vale|grazie|va bene|nee|bedankt)[\s.,!]*$/i;

/** Removes the times and names of a chat export, and the messages that only ask or answer. */
export function withoutChatNames(text: string): string {
  if (!CHAT_NAME.test(text.slice(0, 200).trimStart())) return text;
  return text
    .split('\n')
    .map(line => {
      const said = line.trimStart().replace(CHAT_NAME, '');
      return said !== line && (/\?\s*$|^\D*!\s*$/.test(said) || REPLY.test(said)) ? '' : said;
    })
    .join('\n');
}

/** Removes the ">" with which a mail program quotes each line. */
export function withoutQuoteMarks(text: string): string {
  const sample = filledLines(text);
  const quoted = sample.filter(line => /^\s*>/.test(line));
  return isHabit(quoted, sample) ? text.replace(/^[ \t]*(?:> ?)+/gm, '') : text;
}

const EMPHASIS = /(\*\*|~~|`)(?=\S)([^*~`\n]{1,200})(?<=\S)\1/g;

/** Removes the signs of bold, deleted and code text, as in "| **Sony FX6** | 2 |". A line that is bold as a whole can be a heading. */
export const withoutEmphasis = (text: string): string =>
  text.replace(/^.*(?:\*\*|~~|`).*$/gm, line =>
    /^\s*\*\*[^*]+\*\*\s*$/.test(line) ? line : line.replace(EMPHASIS, '$2'),
  );

const FIGURE = /^[£$€¥]? ?\d[\d.,' ]*[£$€¥]?$/;
const MOST_STACKED = 8;
const MOST_STACKED_TEXT = 200_000;

/** Some PDFs put every cell on a line of its own. The headings then come first, and figures return at equal distances. */
export function joinStackedCells(text: string): string {
  if (text.length > MOST_STACKED_TEXT || /[\t;|]/.test(text.slice(0, 2000))) return text;
  const lines = text.split('\n').flatMap(line => line.trim() || []);
  for (let width = 2; width <= MOST_STACKED; width++) {
    const head = lines.slice(0, width);
    const rows = lines.length / width;
    if (!Number.isInteger(rows) || rows < 4 || head.some(cell => /\d/.test(cell))) continue;
    const isColumn = (column: number, test: (cell: string) => boolean): boolean =>
      lines.every((cell, at) => at < width || at % width !== column || test(cell));
    const figures = head.filter((_, column) => isColumn(column, cell => FIGURE.test(cell)));
    if (!figures.length) continue;
    return Array.from({ length: rows }, (_, row) =>
      lines.slice(row * width, (row + 1) * width).join('\t'),
    ).join('\n');
  }
  return text;
}

const LABELLED =
  /[-–—|/·•,;(] ?(?:s\/?n|sn|serial|serien?-?(?:nr|num)\p{L}*|matricola|n[°ºo]\.? (?:de |di )?s[eé]rie|bought|purchased|gekauft|achet[eé]|comprad[oa]|acquistat[oa]|gekocht|value|worth|paid|replacement|insured|neuwert|valeur|kept|stored|location|@|[-=]>|→)(?![\p{L}])/iu;

/** Whether most lines say themselves what their parts are, as in "Canon C70 - S/N 331000221 - bought May 2021". */
export function hasLabelledParts(text: string): boolean {
  const sample = filledLines(text);
  return sample.filter(line => LABELLED.test(line)).length * 2 > sample.length;
}

/** Columns can be set apart by dashes, slashes or several spaces, as in text copied from a PDF. Tabs take their place. */
export function withTabbedColumns(text: string): string {
  if (text.includes('\t')) return text;
  const sample = filledLines(text);
  // A letter or a form can stand around the columns.
  const [block = ''] = text.split(/\n[ \t\r]*\n/).sort((a, b) => b.length - a.length);
  const starts = [sample, filledLines(block)].map(alignedColumns).find(({ length }) => length > 1) ?? [];
  if (starts.length > 1) return text.replace(/^.*/gm, line => cutAt(line, starts));
  if (hasLabelledParts(text)) return text;
  // "Item - Price" above lines such as "Sony ZV-E1 - 2200".
  if (
    sample.length > 3 &&
    / [-–—] \D+$/.test(sample[0] ?? '') &&
    sample.slice(1).every(line => / [-–—] \d[\d.,]{2,}$/.test(line.trimEnd()))
  )
    return text.replace(/ [-–—] (?=[^-–—\n]*$)/gm, '\t');
  const gap = [/ [-–—] /g, / {2,}/g, / [/·] /g].find(separator => {
    const counts = sample.map(line => line.trim().split(separator).length);
    const usual = Math.max(...counts.slice(0, 3));
    return (
      usual > 2 && counts.length > 2 && counts.filter(count => count === usual).length >= 0.75 * counts.length
    );
  });
  return gap ? text.replace(gap, '\t') : text;
}

const WIDEST_LINE = 400;

/** Returns where the columns of text begin that was aligned with spaces. Lines without wide gaps, such as titles, don't count. */
function alignedColumns(sample: string[]): number[] {
  const lines = sample.filter(line => / {2,}\S/.test(line.trim()));
  if (lines.length < 3 || lines.length < 0.6 * sample.length || lines.some(line => line.length > WIDEST_LINE))
    return [];
  const width = Math.max(...lines.map(line => line.length));
  const isFree = (at: number): boolean => lines.every(line => (line[at] ?? ' ') === ' ');
  const starts: number[] = [];
  for (let at = 0; at < width; at++)
    if (!isFree(at) && (at === 0 || (isFree(at - 1) && (at === 1 || isFree(at - 2))))) starts.push(at);
  // A gap within a cell means that the lines aren't aligned.
  const cells = lines.flatMap(line => cutAt(line, starts).split('\t'));
  return cells.some(cell => / {2}/.test(cell)) ? [] : starts;
}

/** Puts a tab before each column. A line that runs through the gaps stays whole. */
function cutAt(line: string, starts: number[]): string {
  const fits = starts.every(start => (line[start - 1] ?? ' ') === ' ');
  if (!fits || !/ {2}/.test(line.trim())) return line;
  return starts.map((start, index) => line.slice(start, starts[index + 1]).trim()).join('\t');
}

/**
 * Whether commas or semicolons only punctuate typed lines, as in "Sony FX6, serial 4019922". Where they separate columns,
 * most lines have equally many.
 */
export function isOnlyPunctuation(sign: string, text: string): boolean {
  const sample = filledLines(text).map(line => withoutDecimals(line.replace(/\([^()]*\)/g, '')));
  if (
    sample.some(line =>
      line
        .split(sign)
        .slice(1)
        .some(part => /^\S/.test(part)),
    )
  )
    return false;
  // A title above the columns has none.
  const counts = sample.map(line => line.split(sign).length);
  if (counts[0] === 1 && Number(counts[1]) > 2) counts.shift();
  const even = counts.filter(count => count === counts[counts.length >> 1]).length >= 0.9 * counts.length;
  const usual = counts.sort((a, b) => a - b)[counts.length >> 1];
  return usual === 1 || !even || hasLabelledParts(text);
}

/** "4.199,00 €" and "999,- €" hold no comma that could separate. */
const withoutDecimals = (line: string): string =>
  line.replace(/(\d),(?:\d\d?(?!\d)|[-–])(?= ?[£$€)]|\s|$)/g, '$1');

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

const filledLines = (text: string): string[] =>
  text
    .slice(0, 100_000)
    .split('\n', SAMPLE_LINES)
    .filter(line => line.trim());
