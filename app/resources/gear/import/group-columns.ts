/** Some sheets have one column per kind of kit, or per place: "Camera", "Audio", "Lighting". */
import { cleanLine } from '../../../formats/bullets';
import { readListLine } from '../../../formats/list-line';
import type { Row } from '../../../formats/table';
import { filledCells, LONGEST, oneLine } from './cell-text';
import { groupMeaning } from './group-meaning';
import { headingKind, listedHeading } from './headings';
import { namesProduct } from './product-words';
import { profile } from './profile';

const SEARCHED_ROWS = 8;

/** Returns the columns below each other as a typed list, or null if the sheet has no such columns. */
export function columnsAsList(rows: Row[]): { at: number; rows: Row[] } | null {
  const at = rows.slice(0, SEARCHED_ROWS).findIndex(({ cells }) => filledCells(cells).length > 1);
  const head = rows[at];
  if (!head || !namesGroups(head)) return null;
  const below = rows.slice(at + 1);
  // "Item; Qty; Item; Qty" below "Camera; ; Audio" are two tables.
  if (below[0]?.cells.some(cell => listedHeading(cell)?.kind === 'name')) return null;
  const columns = [...head.cells.keys()].filter(column => head.cells[column] && !isQuantity(head, column));
  const hold = columns.map(column => profile(below, column));
  // Each cell is an item. Beside them can only be their quantities.
  if (hold.some(({ n, words, numeric, cats }) => n > 0 && (words < 0.6 || numeric > 0.2 || cats > 0.6)))
    return null;
  if (hold.filter(({ n }) => n > 1).length < 2) return null;
  const width = rows.reduce((most, { cells }) => Math.max(most, cells.length), 0);
  const others = Array.from({ length: width }, (_, column) => column).filter(
    column => !columns.includes(column) && profile(below, column).n > 0,
  );
  if (others.some(column => !columns.includes(column - 1) || profile(below, column).numeric < 0.8))
    return null;

  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  const heading = (row: Row, column: number): Row => ({
    n: row.n,
    cells: [oneLine(row.cells[column])],
    heading: true,
  });
  const list = columns.flatMap(column => [
    heading(head, column),
    ...below.flatMap((row): Row[] => {
      const text = cleanLine(row.cells[column]);
      if (!text) return [];
      if (namesGroups(row)) return [heading(row, column)];
      const { name, quantity, serial, price } = readListLine(text);
      const beside = others.includes(column + 1) ? row.cells[column + 1] : '';
      return [{ n: row.n, cells: [name, beside || quantity, serial, price] }];
    }),
  ]);
  return { at, rows: [made, ...list] };
}

/** Whether all cells of a row name a kind of kit, a maker or a place, and none is the usual heading of a column. */
function namesGroups(row: Row): boolean {
  const cells = row.cells.filter((cell, column) => cell && !isQuantity(row, column));
  const known = cells.filter(cell => {
    const { category, place, make } = groupMeaning(cell);
    return (category || place || make) && !namesProduct(cell, !!place || !!make);
  });
  return (
    cells.length > 1 &&
    new Set(cells).size === cells.length &&
    known.length >= 0.75 * cells.length &&
    cells.every(cell => cell.length <= LONGEST && [undefined, 'location'].includes(listedHeading(cell)?.kind))
  );
}

const isQuantity = ({ cells }: Row, column: number): boolean =>
  column > 0 && !!cells[column] && headingKind(cells[column])?.kind === 'qty';
