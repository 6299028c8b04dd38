/** Text helpers shared by all the cell readers. */

/**
 * What a reader makes of a cell: a value, '' when the cell holds no value, or null when it can't be understood.
 * Callers leave the field out in both cases, but report only the last.
 */
export type CellReading<T> = T | '' | null;

/** No number, date or interval is longer. Checking this first keeps huge cells away from the regular expressions. */
export const LONGEST = 60;

const NOTHING =
  /^(?:n\/a|na|n\.a\.?|none|nil|null|unknown|not known|tb[cda]|not applicable|no serial|no s\/n|\?+|\[[ x]?\]|[☐☑☒✓✔✗✘✅❌]+|:?-+:?|\.+|–|—)?$/i;

export type CellValue = string | number | null | undefined;

export const trimmedText = (cell: CellValue): string => String(cell ?? '').trim();

/** True for an empty cell, and for the placeholders people type instead of leaving it empty ("n/a", "-", "TBC"). */
export const isNothing = (cell: CellValue): boolean => NOTHING.test(trimmedText(cell));

export const filledCells = (cells: string[]): string[] => cells.filter(Boolean);

/** Customs forms number their columns below the headings: 1, 2, 3, 4, 5, 6, 7. */
export function areColumnNumbers(cells: string[]): boolean {
  const numbers = cells.join(' ').split(' ');
  return numbers.length > 2 && numbers.every((number, column) => number === String(column + 1));
}

export const oneLine = (cell: CellValue): string =>
  withoutFormulaGuard(
    String(cell ?? '')
      // oxlint-disable-next-line no-control-regex -- control characters are what this removes
      .replace(/[\s\x00-\x1f\x7f]{2,}|[^\S ]|[\x00-\x1f\x7f]/g, ' ')
      .trim(),
  );

/** Like `oneLine`, but keeps line breaks, with at most one blank line in a row. */
export const manyLines = (cell: CellValue): string =>
  withoutFormulaGuard(
    String(cell ?? '')
      .replace(/\r\n?/g, '\n')
      // oxlint-disable-next-line no-control-regex -- control characters are what this removes
      .replace(/[ \x00-\x09\x0b-\x1f\x7f]+/g, ' ')
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
  );

/** Lower case without accents, so that "Qté" and "QTE" compare equal. */
export const withoutAccents = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('ł', 'l')
    .replaceAll('ø', 'o')
    .replaceAll('æ', 'ae');

export const isUpperCase = (text: string): boolean =>
  text === text.toUpperCase() && text !== text.toLowerCase();

/** Splits a comma-separated vocabulary. The word tables are written this way to stay compact. */
export const splitWordList = (words: string): string[] => words.split(/,\s+/);

/** Exports put an apostrophe before text that a spreadsheet would otherwise run as a formula. */
const withoutFormulaGuard = (text: string): string => text.replace(/^'(?=[=+\-@])/, '');
