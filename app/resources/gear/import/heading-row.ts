/** Finds the row of a sheet that holds the headings of its columns. */
import type { Row } from '../../../formats/table';
import { filledCells, LONGEST } from './cell-text';
import { headingKind, listedHeading } from './headings';
import { namesProduct } from './product-words';
import { MAJORITY, profile } from './profile';
import { parseDate } from './read-dates';
import { parseAmount } from './read-numbers';

/** The heading row is looked for in this many rows. */
const SEARCHED_ROWS = 25;

/** Returns the index of the heading row, or -1. */
export function findHeader(rows: Row[]): number {
  if (rows[0]?.made) return 0;
  let widestAbove = 0;
  let narrow = -1;
  for (const [index, row] of rows.slice(0, SEARCHED_ROWS).entries()) {
    const cells = filledCells(row.cells);
    // A group line such as "Storage" is also a heading word. Taking it would drop every item above it.
    const groupLine = cells.length <= 2 && widestAbove > cells.length;
    if (!groupLine && areKnownHeadings(cells)) {
      if (cells.length > 2) return index;
      // "Equipment" heads a narrow list, but can also be the title above the headings of a wide one.
      if (cells.length > widestAbove) narrow = index;
      // Look one row further: a row that names groups of columns ("Gear; Money") can stand between the title and the headings.
    } else if (narrow >= 0 && index > narrow + 1) break;
    widestAbove = Math.max(widestAbove, cells.length);
  }
  return narrow >= 0 ? narrow : findUnknownHeadings(rows);
}

export function areKnownHeadings(cells: string[]): boolean {
  if (!cells.some(listedHeading) || cells.some(cell => cell.length > LONGEST || isNumber(cell))) return false;
  const known = cells.filter(cell => {
    // "114 mm" is a size, and no heading.
    const heading = /^\d/.test(cell) ? undefined : headingKind(cell);
    // A whole sentence can contain "name" or "price" without being a heading.
    return heading && !(heading.loose && cell.trim().split(/\s+/).length > 4);
  }).length;
  // A wide export has many headings that we don't know.
  return (
    known === cells.length ||
    (known >= 2 && known * 2 >= cells.length) ||
    cells.filter(listedHeading).length >= 3
  );
}

/** Headings that we don't know still stand out as short words above a column of numbers, dates or ticks. */
function findUnknownHeadings(rows: Row[]): number {
  const candidates = rows.slice(0, Math.max(0, Math.min(SEARCHED_ROWS, rows.length - 2)));
  const widths = rows.slice(0, 60).map(({ cells }) => filledCells(cells).length);
  const usual = widths.sort((a, b) => a - b)[widths.length >> 1] ?? 0;
  // Lines such as "Printed by; J. Smith" stand above the headings of an export.
  const at = candidates.findIndex(({ cells }) => filledCells(cells).length >= Math.max(2, usual / 2));
  const cells = rows[at]?.cells;
  if (!cells || !filledCells(cells).every(isLabel)) return -1;
  const below = rows.slice(at + 1, at + 60);
  // Models, codes and sizes have digits, and the words above them don't.
  const numbered = cells.filter(
    (cell, column) => cell && below.every(row => /\d/.test(row.cells[column] ?? '1')),
  );
  if (
    below.length > 2 &&
    numbered.length * 2 >= filledCells(cells).length &&
    !cells.some(cell => /\d/.test(cell))
  )
    return at;
  const standsOut = cells.some((cell, column) => {
    if (!cell) return false;
    const { n, numeric, dates, length } = profile(below, column);
    // Ticks such as "x" are shorter than any heading.
    return n >= 2 && (numeric >= MAJORITY || dates >= MAJORITY || (length === 1 && cell.length > 2));
  });
  // No item is called "Item".
  const named =
    cells.some(cell => listedHeading(cell)?.kind === 'name') && !cells.some(cell => namesProduct(cell));
  return standsOut || named ? at : -1;
}

export const isNumber = (cell: string): boolean => Number.isFinite(parseAmount(cell));

export const isLabel = (cell: string): boolean =>
  cell.length <= 40 && /[a-z£$€]/i.test(cell) && !isNumber(cell) && parseDate(cell) === null;
