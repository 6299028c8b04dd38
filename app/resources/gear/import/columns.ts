/** Finds a row's cells by target, and knows each column's number style and date order. */
import { groupBy } from '../../../core/base/text';
import { quantityReader } from '../../../formats/line-count';
import type { Row } from '../../../formats/table';
import { isNothing, manyLines, oneLine, type CellReading } from './cell-text';
import { headingKind, isRegister } from './headings';
import type { Layout } from './layout';
import { isNumberCell } from './profile';
import { dateOrder, parseDate, type DateOrder } from './read-dates';
import { commonCurrency, numberStyle, readNumber, type NumberStyle } from './read-numbers';
import { DATE_TARGETS, MONEY_TARGETS, type Target } from './targets';

/** Reads the cells of a row by what their columns hold. */
export interface ColumnReader {
  /** The list is the app's own asset register. */
  register: boolean;
  /** The indexes of the columns that have this target, from the left. */
  of(target: Target): number[];
  /** The first cell under this target that holds a value, in one line, or ''. */
  text(row: Row, target: Target): string;
  /** The make, the model and the name joined, without repeating what the name already says. */
  name(row: Row): string;
  /** Takes the quantity out of a name, if the list has no column for it. */
  counted(name: string): { name: string; quantity: string };
  amount(row: Row, target: (typeof MONEY_TARGETS)[number]): number | '';
  /** Whether the cell that `text` returns belongs to a merged cell that starts in a row above. */
  isMerged(row: Row, target: Target): boolean;
  date(row: Row, target: (typeof DATE_TARGETS)[number]): CellReading<string>;
  /** The cells of all place columns, joined. */
  place(row: Row): string;
  notes(row: Row): string;
}

export function columnReader({ head, body, width }: Layout, targets: Target[]): ColumnReader {
  const byTarget = groupBy(targets.slice(0, width).keys(), column => targets[column]);
  const of = (target: Target): number[] => byTarget.get(target) ?? [];
  const perColumn = <T>(wanted: readonly Target[], decide: (column: number) => T): Map<number, T> =>
    new Map(wanted.flatMap(of).map(column => [column, decide(column)]));
  const cellsIn = (rows: Row[], column: number): string[] => rows.map(({ cells }) => cells[column] ?? '');

  const register = isRegister(head);
  const styles = perColumn<NumberStyle>(MONEY_TARGETS, column => {
    // The register writes plain numbers, so its "1.125" never means 1125.
    if (register) return { dotThousands: false };
    const typed = body.filter(row => !isNumberCell(row, column));
    const cells = cellsIn(typed, column);
    return { ...numberStyle(cells, { heading: head?.[column] ?? '' }), currency: commonCurrency(cells) };
  });
  const orders = perColumn<DateOrder>(DATE_TARGETS, column => dateOrder(cellsIn(body, column)));
  const notePrefixes = perColumn(['notes'], column => notePrefix(oneLine(head?.[column])));

  const firstFilled = ({ cells }: Row, target: Target): number =>
    of(target).find(column => !isNothing(cells[column])) ?? -1;
  const text = (row: Row, target: Target): string => oneLine(row.cells[firstFilled(row, target)]);

  const name = (row: Row): string =>
    prefixed(text(row, 'make'), prefixed(text(row, 'model'), text(row, 'name')));
  const hasCounts = register || of('qty').length > 0;

  return {
    register,
    of,
    text,
    name,
    counted: hasCounts ? (whole: string) => ({ name: whole, quantity: '' }) : quantityReader(body.map(name)),
    amount(row, target) {
      const column = firstFilled(row, target);
      const style = styles.get(column);
      return style ? readNumber(row.cells[column] ?? '', isNumberCell(row, column), style) : '';
    },
    isMerged: (row, target) => !!row.merged?.includes(firstFilled(row, target)),
    date(row, target) {
      const column = firstFilled(row, target);
      return parseDate(row.cells[column], orders.get(column));
    },
    place({ cells }) {
      const columns = of('location').filter(column => !isNothing(cells[column]));
      const parts = columns.map(column => {
        const part = oneLine(cells[column]).replace(/^(?:@ ?|in (?:the )?)/, '');
        // "Shelf 3, Bin 12" makes sense, and "3, 12" doesn't.
        const heading = columns.length > 1 && !/\p{L}{2}/u.test(part) ? oneLine(head?.[column]) : '';
        return `${heading} ${part}`.trim();
      });
      return [...new Set(parts)].join(', ');
    },
    notes: ({ cells }) =>
      [...notePrefixes]
        .flatMap(([column, prefix]) => {
          const note = manyLines(cells[column]);
          return isNothing(note) ? [] : prefix + note;
        })
        .join('\n'),
  };
}

const prefixed = (prefix: string, name: string): string =>
  name.toLowerCase().includes(prefix.toLowerCase()) ? name : `${prefix} ${name}`.trim();

/** "good" makes sense in the notes only with its heading, "Condition". "Notes" itself adds nothing. */
function notePrefix(heading: string): string {
  const { kind, rank } = headingKind(heading) ?? {};
  return heading && !(kind === 'notes' && rank === 0) && kind !== 'name' ? `${heading}: ` : '';
}
