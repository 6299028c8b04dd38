/** Prepares text that was copied from a chat or typed by hand, so that it can be read as a table or as a list. */
import type { Row } from './table';

const SAMPLE_LINES = 200;

/** "[14/03/2024, 09:15:30] Lou: Canon C70" and "14/03/24, 9:15 am - Lou: Canon C70". */
const CHAT_NAME =
  /^[\u200e\u200f]?\[?\d{1,4}[./-]\d{1,2}[./-]\d{2,4},? \d{1,2}[:.]\d\d(?:[:.]\d\d)?(?:\s?[ap]\.?m\.?)?(?:\] | - )[^:]{1,40}: /i;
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

/** Columns can be set apart by dashes or by several spaces, as in text copied from a PDF. Tabs take their place. */
export function withTabbedColumns(text: string): string {
  if (text.includes('\t')) return text;
  const sample = filledLines(text);
  // "Camera - Canon C70 - S/N 331000221" says itself what its parts are.
  if (sample.filter(line => /\b(?:s\/n|sn|serial)\b/i.test(line)).length * 2 > sample.length) return text;
  const gap = [/ [-–—] /g, / {2,}/g].find(separator => {
    const counts = sample.map(line => line.trim().split(separator).length);
    const usual = Math.max(...counts.slice(0, 3));
    return (
      usual > 2 && counts.length > 2 && counts.filter(count => count === usual).length >= 0.75 * counts.length
    );
  });
  return gap ? text.replace(gap, '\t') : text;
}

/**
 * Whether commas only punctuate typed lines, as in "Sony FX6, serial 4019922". Where they separate columns, most lines
 * have equally many.
 */
export function hasTypedCommas(text: string): boolean {
  const sample = filledLines(text).map(withoutDecimals);
  if (sample.some(line => /,\S/.test(line))) return false;
  const counts = sample.map(line => line.split(',').length);
  const even = counts.filter(count => count === counts[counts.length >> 1]).length >= 0.9 * counts.length;
  const labelled = sample.filter(line => /, (?:serial|s\/n|sn)\b/i.test(line)).length;
  return !even || labelled * 2 > sample.length || !sample.some(line => line.includes(','));
}

/** "4.199,00 €" and "999,- €" hold no comma that could separate. */
const withoutDecimals = (line: string): string =>
  line.replace(/(\d),(?:\d\d?(?!\d)|[-–])(?= ?[£$€)]|\s|$)/g, '$1');

const GROUP = /^\s*(?:[-*•] ?)?([^:,;\t]{2,30}): (\S.*)$/;
/** "Camera – Canon C70, Canon R7". */
const DASHED_GROUP = /^\s*(\p{L}+) [-–—] (\S.*)$/u;

/**
 * Whether the lines hold several items each: "Lenses: Sony 24-105, Laowa 24 probe". Without such labels, the parts must
 * look like items, because "Sony FX6, body only, scratched" is one.
 */
export function hasInlineGroups(text: string): boolean {
  const sample = filledLines(text);
  if (sample.some(line => /\t|,\S/.test(line.replace(/\d,\d/g, '')))) return false;
  if (sample.length === 1) return partsOf(sample[0] ?? '').length > 2;
  const groups = sample.filter(line => GROUP.test(line));
  const long = sample.filter(line => partsOf(line).length > 1);
  if (groups.length >= 0.6 * sample.length)
    return groups.filter(line => labelledParts(line).length > 1).length * 2 >= groups.length;
  if (sample.length > 2 && long.length === sample.length && sample.every(line => DASHED_GROUP.test(line)))
    return true;
  const others = long.flatMap(line => partsOf(line).slice(1));
  return (
    others.length > sample.length &&
    others.filter(part => /\d/.test(part)).length >= 0.4 * others.length &&
    !others.some(part => /[£$€¥円]|^(?:serial|serien|s\/?n\b|matricola|n[°º]|[\d.,]+$)/i.test(part))
  );
}

/** Gives each part of a line such as "Lenses: Sony 24-105, Laowa 24 probe" a row of its own, up to a number of rows. */
export function splitInlineGroups(rows: Row[], most: number): Row[] {
  const split: Row[] = [];
  for (const row of rows) {
    if (split.length >= most) break;
    const line = row.cells[0] ?? '';
    const [, label = '', rest = line] = GROUP.exec(line) ?? (DASHED_GROUP.exec(line) || []);
    for (const text of label ? [`${label}:`, ...labelledParts(rest)] : partsOf(rest))
      split.push({ ...row, cells: [text] });
  }
  return split.slice(0, most);
}

/** Behind a label, "FX6 + 24-105 + charger" are several items too. */
function labelledParts(text: string): string[] {
  const parts = partsOf(text);
  const added = text.split(' + ');
  return parts.length === 1 && added.length > 2 ? added : parts;
}

/** Splits at commas and semicolons outside brackets. */
function partsOf(text: string): string[] {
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

const filledLines = (text: string): string[] =>
  text
    .slice(0, 100_000)
    .split('\n', SAMPLE_LINES)
    .filter(line => line.trim());
