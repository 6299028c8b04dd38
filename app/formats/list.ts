import { cleanLine, markOf, withoutEnd } from './bullets';
import {
  haveCountsAfter,
  countFigures,
  haveRunningNumbers,
  readDetail,
  readListLine,
  withMarkedCount,
  withoutFigures,
  withoutNumber,
} from './list-line';
import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

/** "Name: Sony FX6", above "Serial: 4011222". */
const NAME_LABEL = /^(?:item|name|product|artikel|article|nom|nombre|nome|naam): /i;

/**
 * Parses an equipment list typed in a notes app or a message. Each line is one item, with an optional bullet, count,
 * serial number and price. A line that ends in a colon is a heading. Only the first cell of each row is read.
 */
export async function listLines(rows: Row[], { abandoned }: ReadOptions = {}): Promise<Row[]> {
  const pause = pauser(abandoned);
  const lines: Row[] = [];
  const shown = [true, false, false, false];
  const written = rows.map(({ cells }) => cleanLine(cells[0]));
  const figures = countFigures(written);
  const texts = figures ? written.map(text => withoutFigures(text, figures)) : written;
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
    const above = lines.at(-1);
    const detail = above && !above.heading ? readDetail(line) : null;
    const { name, quantity, serial, price } = detail ?? readListLine(line.replace(NAME_LABEL, ''));
    const found = [name, quantity, serial, price];
    for (const [place, cell] of found.entries()) if (cell) shown[place] = true;
    if (detail && above) above.cells = above.cells.map((cell, place) => cell || (found[place] ?? ''));
    else if (name) lines.push({ n, cells: found, ...(cut && { cut }), ...style });
  }
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: row.cells.filter((_, place) => shown[place]) }));
}
