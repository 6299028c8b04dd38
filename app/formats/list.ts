import { cleanLine, markOf, withoutEnd } from './bullets';
import {
  haveCountsAfter,
  haveRunningNumbers,
  readListLine,
  withMarkedCount,
  withoutNumber,
} from './list-line';
import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

/**
 * Parses an equipment list typed in a notes app or a message. Each line is one item, with an optional bullet, count,
 * serial number and price. A line that ends in a colon is a heading. Only the first cell of each row is read.
 */
export async function listLines(rows: Row[], { abandoned }: ReadOptions = {}): Promise<Row[]> {
  const pause = pauser(abandoned);
  const lines: Row[] = [];
  let counted = false;
  let numbered = false;
  let priced = false;
  const texts = rows.map(({ cells }) => cleanLine(cells[0]));
  const prepare = haveRunningNumbers(texts)
    ? withoutNumber
    : haveCountsAfter(texts)
      ? withMarkedCount
      : (text: string) => text;
  for (const [i, { n, cells, cut, indent }] of rows.entries()) {
    if ((i + 1) % 64 === 0) await pause();
    const mark = markOf(cells[0]);
    const style = { ...(indent && { indent }), ...(mark && { mark }) };
    const line = prepare(texts[i] ?? '');
    if (/[:：]$/.test(line)) {
      const heading = withoutEnd(line, ' :：');
      if (heading) lines.push({ n, cells: [heading, '', '', ''], heading: true, ...style });
      continue;
    }
    const { name, quantity, serial, price } = readListLine(line);
    // A serial number on a line of its own belongs to the item above it.
    const above = lines.at(-1);
    if (!name && serial && above && !above.heading) above.cells[2] ||= serial;
    if (serial) numbered = true;
    if (!name) continue;
    if (quantity) counted = true;
    if (price) priced = true;
    lines.push({
      n,
      cells: [name, quantity, serial, price],
      ...(cut && { cut }),
      ...style,
    });
  }
  const shown = [true, counted, numbered, priced];
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: row.cells.filter((_, place) => shown[place]) }));
}
