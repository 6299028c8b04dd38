/** Some sheets have one column per kind of kit, or per place: "Camera", "Audio", "Lighting". */
import { withoutBullet } from '../../../formats/bullets';
import { readListLine } from '../../../formats/list-line';
import { LIMITS, widthOf, type Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { filledCells, isNothing, LONGEST, oneLine } from './cell-text';
import { groupMeaning } from './group-meaning';
import { headingKind, listedHeading } from './headings';
import { namesPlace } from './place-words';
import { isMaker, namesProduct } from './product-words';
import { MAJORITY, NEARLY_ALL, profile, type ColumnStats } from './profile';

const SEARCHED_ROWS = 8;
const SAMPLE_ROWS = 200;
const MADE: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };

/** Returns the columns below each other as a typed list, or null if the sheet has no such columns. */
export function columnsAsList(rows: Row[]): { at: number; rows: Row[] } | null {
  const at = rows.slice(0, SEARCHED_ROWS).findIndex(({ cells }) => filledCells(cells).length > 1);
  const head = rows[at];
  // Each cell becomes an item, and a large sheet can have 600,000.
  const size = rows.reduce((sum, { cells }) => sum + filledCells(cells).length, 0);
  if (!head || size > LIMITS.rows) return null;
  const added = addUpCounts(rows, at);
  if (added || !namesGroups(head)) return added ?? countedColumnsAsList(rows);
  const below = rows.slice(at + 1);
  // "Item; Qty; Item; Qty" below "Camera; ; Audio" are two tables.
  if (below[0]?.cells.some(cell => listedHeading(cell)?.kind === 'name')) return null;

  const all = Array.from({ length: widthOf(rows) }, (_, column) => ({
    column,
    stats: profile(below, column),
  }));
  const filled = all.filter(({ stats }) => stats.n > 0);
  const [groups, others] = split(
    filled,
    ({ column }) => !!head.cells[column] && !isQuantity(head, column) && column >= ownerColumns(head),
  );
  if (groups.filter(({ stats }) => stats.n > 1).length < 2 || !groups.every(holdsItems)) return null;

  // Beside the items can only be their quantities, and at the start of each row its owner or purpose.
  const [counts, labels] = split(others, ({ stats }) => stats.numeric >= NEARLY_ALL);
  if (labels.some(({ column }) => column >= Math.max(1, ownerColumns(head)))) return null;
  const side = counts.some(({ column }) => column < (groups[0]?.column ?? 0)) ? -1 : 1;
  const counted = new Set(counts.map(({ column }) => column - side));
  const list = groups.flatMap(({ column }) =>
    [head, ...below].flatMap((row): Row[] => {
      const { n, cells } = row;
      const text = withoutBullet(cells[column]);
      if (!text) return [];
      if (row === head) return [{ n, cells: [oneLine(text)], heading: true }];
      const { name, quantity, serial, price } = readListLine(text);
      const count = counted.has(column) ? cells[column + side] : '';
      const item = { n, cells: [name, count || quantity, serial, price] };
      const label = labels.map(({ column: at }) => cells[at]).join(', ');
      return label ? [item, { n, cells: [label], remark: true }] : [item];
    }),
  );
  return { at, rows: [MADE, ...list] };
}

/**
 * Reads "Tripods; 3; 2" below "Item; Studio; Van" as three tripods in the studio and two in the van. Below "Item; Kit 1;
 * Kit 2", they are five.
 */
function addUpCounts(rows: Row[], at: number): { at: number; rows: Row[] } | null {
  const [name = '', ...groups] = rows[at]?.cells ?? [];
  const below = rows.slice(at + 1);
  const areCounts =
    groups.length > 1 &&
    (!name || listedHeading(name)?.kind === 'name') &&
    groups.every((group, index) => group && holdsCounts(below, index + 1));
  const arePlaces = groups.every(namesPlace);
  // "Expected; Counted" hold the same items twice.
  const areKits = groups.some(group => /\d$/.test(group));
  if (!areCounts || (!arePlaces && !areKits)) return null;

  const itemsWith = (count: (cells: string[]) => number): Row[] =>
    below.flatMap(({ n, cells }): Row[] => {
      const [item = ''] = cells;
      return item && count(cells) ? [{ n, cells: [item, String(count(cells)), '', ''] }] : [];
    });
  const sum = (cells: string[]): number => cells.slice(1).reduce((total, cell) => total + countIn(cell), 0);
  const { n = 0 } = rows[at] ?? {};
  const list = arePlaces
    ? groups.flatMap((place, index): Row[] => [
        { n, cells: [place], heading: true },
        ...itemsWith(cells => countIn(cells[index + 1])),
      ])
    : itemsWith(sum);
  return { at, rows: [MADE, ...list] };
}

const countIn = (cell = ''): number => (isNothing(cell) ? 0 : Number(cell));

/** Whether a column holds nothing but counts. Another cell, such as "2 spare", couldn't be added up. */
function holdsCounts(rows: Row[], column: number): boolean {
  const cells = rows.flatMap(({ cells: all }) => (isNothing(all[column]) ? [] : (all[column] ?? '')));
  return cells.length > 0 && cells.every(cell => /^\s*\d{1,3}\s*$/.test(cell));
}

/** Reads "C-stand (20)   Sandbag (30)": several columns of items, each with its own count. */
function countedColumnsAsList(rows: Row[]): { at: number; rows: Row[] } | null {
  const sample = rows.slice(0, SAMPLE_ROWS);
  const width = widthOf(sample);
  const columns = Array.from({ length: width }, (_, column) => column);
  const isCounted = (column: number): boolean => {
    const lines = linesIn(sample, column);
    return lines.length > 1 && lines.filter(({ cells }) => cells[1]).length >= NEARLY_ALL * lines.length;
  };
  if (width < 2 || rows.length < 3 || !columns.every(isCounted)) return null;
  return { at: 0, rows: [MADE, ...columns.flatMap(column => linesIn(rows, column))] };
}

const linesIn = (rows: Row[], column: number): Row[] =>
  rows.flatMap(({ n, cells }): Row[] => {
    const { name, quantity, serial, price } = readListLine(withoutBullet(cells[column]));
    return name ? [{ n, cells: [name, quantity, serial, price] }] : [];
  });

const holdsItems = ({ stats: { words, numeric, cats } }: { stats: ColumnStats }): boolean =>
  words >= MAJORITY && numeric <= 0.4 && cats <= MAJORITY;

const split = <T>(list: T[], test: (entry: T) => boolean): [T[], T[]] => [
  list.filter(test),
  list.filter(entry => !test(entry)),
];

/** Whether all cells of a row name a kind of kit, a maker or a place, and none is the usual heading of a column. */
function namesGroups(row: Row): boolean {
  const owners = ownerColumns(row);
  const cells = row.cells.filter((cell, column) => cell && column >= owners && !isQuantity(row, column));
  const known = cells.filter(cell => {
    const { category, place, make } = groupMeaning(cell);
    return (category || place || make) && !namesProduct(cell, !!place || !!make);
  });
  return (
    cells.length > 1 &&
    new Set(cells).size === cells.length &&
    known.length >= NEARLY_ALL * cells.length &&
    cells.every(cell => cell.length <= LONGEST && [undefined, 'location'].includes(listedHeading(cell)?.kind))
  );
}

/** Counts the columns that come before those for the kinds of kit, as in "Hotel; City; Camera; Audio". */
function ownerColumns({ cells }: Row): number {
  const first = cells.findIndex(standardCategory);
  const others = cells.slice(0, first);
  const areKinds = cells.slice(first).every(cell => !cell || standardCategory(cell));
  return first > 0 && areKinds && !others.some(cell => isMaker(cell) || listedHeading(cell)?.kind === 'name')
    ? first
    : 0;
}

const isQuantity = ({ cells }: Row, column: number): boolean =>
  !!cells[column] && headingKind(cells[column])?.kind === 'qty';
