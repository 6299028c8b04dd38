/** Splits a sheet into its title lines, its heading row and its body. */
import { LIMITS, type Row } from '../../../formats/table';
import { filledCells, LONGEST, oneLine } from './cell-text';
import { headingKind, listedHeading } from './headings';
import { profile } from './profile';
import { parseDate } from './read-dates';
import { parseAmount } from './read-numbers';

/** `auto` looks for the heading row, true takes the first row, false takes none. */
export type HeaderChoice = 'auto' | boolean;

export interface Layout {
  header: boolean;
  /** One heading per column, or null without a heading row. */
  head: string[] | null;
  body: Row[];
  width: number;
  /** The source was a list with one item on each line. */
  list: boolean;
  /** The number of title lines set aside above a table that has no heading row. */
  titles: number;
  above: { n: number; text: string }[];
}

const MAX_TITLES = 8;

/** Returns the index of the heading row, or -1. */
export function findHeader(rows: Row[]): number {
  if (rows[0]?.made) return 0;
  let widestAbove = 0;
  for (const [index, row] of rows.slice(0, 25).entries()) {
    const cells = filledCells(row.cells);
    // A group line such as "Storage" is also a heading word. Taking it would drop every item above it.
    const groupLine = cells.length <= 2 && widestAbove > cells.length;
    if (!groupLine && areKnownHeadings(cells)) return index;
    widestAbove = Math.max(widestAbove, cells.length);
  }
  return findUnknownHeadings(rows);
}

export function layout(rows: Row[], header: HeaderChoice = 'auto'): Layout {
  const at = header === 'auto' ? findHeader(rows) : header ? 0 : -1;
  const headRow = rows[at];
  const widest = rows.reduce((most, { cells }) => Math.max(most, cells.length), 0);
  const width = Math.min(widest, LIMITS.cols);
  const titles = headRow || width < 3 ? [] : titleLines(rows);
  return {
    header: !!headRow,
    head: headRow ? Array.from({ length: width }, (_, column) => headRow.cells[column] ?? '') : null,
    body: rows.slice(headRow ? at + 1 : titles.length),
    width,
    list: !!headRow?.made,
    titles: titles.length,
    above: titles.map(({ n, cells }) => ({ n, text: oneLine(cells.find(Boolean)).slice(0, 80) })),
  };
}

function areKnownHeadings(cells: string[]): boolean {
  if (!cells.some(listedHeading) || cells.some(cell => cell.length > LONGEST || isNumber(cell))) return false;
  const known = cells.filter(cell => {
    const heading = headingKind(cell);
    // A whole sentence can contain "name" or "price" without being a heading.
    return heading && !(heading.loose && cell.trim().split(/\s+/).length > 4);
  }).length;
  return known === cells.length || (known >= 2 && known * 2 >= cells.length);
}

/** Headings that we don't know still stand out as short words above a column of numbers or dates. */
function findUnknownHeadings(rows: Row[]): number {
  const candidates = rows.slice(0, Math.max(0, Math.min(5, rows.length - 2)));
  const at = candidates.findIndex(({ cells }) => filledCells(cells).length >= 2);
  const cells = rows[at]?.cells;
  if (!cells || !filledCells(cells).every(isLabel)) return -1;
  const below = rows.slice(at + 1, at + 60);
  const aboveFigures = cells.some((cell, column) => {
    if (!cell) return false;
    const { n, numeric, dates } = profile(below, column);
    return n >= 2 && (numeric >= 0.7 || dates >= 0.7);
  });
  return aboveFigures ? at : -1;
}

function titleLines(rows: Row[]): Row[] {
  const opening = rows.slice(0, Math.min(MAX_TITLES, rows.length - 1));
  const end = opening.findIndex(({ cells }) => filledCells(cells).length !== 1);
  return end < 0 ? opening : opening.slice(0, end);
}

const isNumber = (cell: string): boolean => Number.isFinite(parseAmount(cell));

const isLabel = (cell: string): boolean =>
  cell.length <= 40 && /[a-z]/i.test(cell) && !isNumber(cell) && parseDate(cell) === null;
