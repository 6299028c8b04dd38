/** Tells the rows that describe items from the headings, group lines and totals between them. */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { filledCells, isNothing, oneLine } from './cell-text';
import type { Columns } from './columns';
import { headKey, listedHeading } from './headings';
import type { Layout } from './layout';
import { NAME_TARGETS, TARGETS } from './targets';
import { isTotalLine } from './total-lines';

/** What to make of a row that holds only a word for a kind of kit: "Monitor" may be an item or head a group. */
export type LoneChoice = 'auto' | 'headings' | 'items';

export type LeftOut = 'blank' | 'totals' | 'headings' | 'sections' | 'unnamed';

export interface RowKind {
  kind: LeftOut | 'item';
  /** An item's name, or the text under which a skipped heading is reported. */
  text?: string;
  /** Set on a group heading: the category of the items below it, or '' when it names none. */
  group?: string;
  /** Set when the row is one that the `LoneChoice` applies to. */
  loneWord?: string;
}

/** These are written in capitals anyway, so their capitals don't mark a heading. */
const ACRONYMS = /^(?:leds?|hmi|evf|uavs?|uas|ssds?|dslrs?)$/i;

export function rowClassifier(layout: Layout, columns: Columns, lone: LoneChoice): (row: Row) => RowKind {
  const { head, body, width, list } = layout;
  const isRepeatedHead = repeatedHeadTest(layout);
  const entryType = head?.findIndex(heading => headKey(heading) === 'entry type') ?? -1;
  const nameColumns = NAME_TARGETS.flatMap(target => columns.of(target));

  // A row with a single cell stands out only in a table whose rows usually have more.
  const dense =
    width >= 3 && body.filter(row => filledCells(row.cells).length >= 2).length >= 0.3 * body.length;
  const onlyCell = ({ cells }: Row): string =>
    dense && filledCells(cells).length === 1 ? oneLine(cells.find(Boolean)) : '';
  const loneWordOf = (row: Row): string => {
    const text = onlyCell(row);
    return text && nameColumns.some(column => row.cells[column]) && standardCategory(text) ? text : '';
  };

  // A list that opens with a plain "Cameras" writes its other group headings plainly too.
  const lastTitle = (dense && !head && layout.above.at(-1)?.text) || '';
  const opener = (body[0] && loneWordOf(body[0])) || (standardCategory(lastTitle) && lastTitle);
  const plainOpener = !!opener && !isWrittenAsHeading(opener);
  const headsGroup = (word: string): boolean =>
    lone === 'auto'
      ? !columns.of('category').length && (plainOpener || isWrittenAsHeading(word))
      : lone === 'headings';

  return row => {
    const [first, second] = filledCells(row.cells);
    if (!first) return { kind: 'blank' };
    if (isRepeatedHead(row)) return { kind: 'headings' };
    if (row.heading) return groupHeading(oneLine(first));
    if (list && row === body[0] && !second && listedHeading(first)?.kind === 'name')
      return { kind: 'headings', text: oneLine(first) };

    const name = columns.name(row);
    if (row.cells[entryType]?.trim().toLowerCase() === 'folder')
      return { kind: 'sections', text: name || oneLine(first) };
    if (isTotalLine(row, name, columns)) return { kind: 'totals' };

    const loneWord = loneWordOf(row);
    if (loneWord)
      return headsGroup(loneWord)
        ? { ...groupHeading(loneWord), loneWord }
        : { kind: 'item', text: name, loneWord };
    if (name) return { kind: 'item', text: name };
    if (onlyCell(row)) return groupHeading(onlyCell(row));
    const hasDetails = TARGETS.some(
      ([target]) => target && columns.of(target).some(column => !isNothing(row.cells[column])),
    );
    return { kind: hasDetails ? 'unnamed' : 'blank' };
  };
}

const groupHeading = (text: string): RowKind => ({ kind: 'sections', text, group: standardCategory(text) });

const isWrittenAsHeading = (text: string): boolean =>
  /[:：]$/.test(text) || (text === text.toUpperCase() && text !== text.toLowerCase() && !ACRONYMS.test(text));

/** Lists that were made for printing repeat their heading row on every page. */
function repeatedHeadTest({ head, width }: Layout): (row: Row) => boolean {
  if (!head) return () => false;
  // Text without Latin letters has an empty key. Comparing those would drop every row of a Japanese list.
  const keyOf = (cell: string): string => headKey(cell) || oneLine(cell);
  const keys = head.map(keyOf);
  return ({ cells }) =>
    cells.every((cell, column) => !cell || keyOf(cell) === keys[column]) &&
    filledCells(cells).length >= Math.min(width, 2);
}
