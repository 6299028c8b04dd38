import { cleanLine, markOf, withoutEnd } from './bullets';
import {
  countFigures,
  haveCountsAfter,
  haveOutlineNumbers,
  haveRunningNumbers,
  readDetail,
  readListLine,
  withMarkedCount,
  withoutFigures,
  withoutNumber,
  withoutOutlineNumber,
} from './list-line';
import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

/** "Name: Sony FX6", above "Serial: 4011222". */
const NAME_LABEL = /^(?:item|name|product|artikel|article|nom|nombre|nome|naam): /i;

/** "(needs a new foot)" tells something about the item above it. */
const BRACKETED = /^\([^()]{3,}\)$/;

/**
 * Parses an equipment list typed in a notes app or a message. Each line is one item, with an optional bullet, count,
 * serial number and price. A line that ends in a colon is a heading. Only the first cell of each row is read.
 */
export async function listLines(rows: Row[], { abandoned }: ReadOptions = {}): Promise<Row[]> {
  const pause = pauser(abandoned);
  const lines: Row[] = [];
  const shown = [true, false, false, false];
  const cleaned = rows.map(({ cells }) => cleanLine(cells[0]));
  const written = haveOutlineNumbers(cleaned) ? cleaned.map(withoutOutlineNumber) : cleaned;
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
    const above = lines.findLast(({ remark }) => !remark);
    const isBelowItem = above && !above.heading;
    const detail = isBelowItem ? readDetail(line) : null;
    const { name, quantity, serial, price } = detail ?? readListLine(line.replace(NAME_LABEL, ''));
    const found = [name, quantity, serial, price];
    // A second price or serial number has no cell left.
    const fits = detail && found.every((cell, place) => place === 0 || !cell || !above?.cells[place]);
    if (isBelowItem && (detail || BRACKETED.test(line))) {
      if (fits) above.cells = above.cells.map((cell, place) => cell || (found[place] ?? ''));
      const remark = fits ? name : line;
      if (remark) lines.push({ n, cells: [remark, '', '', ''], remark: true, ...style });
    } else if (name) lines.push({ n, cells: found, ...(cut && { cut }), ...style });
    else continue;
    if (!detail || fits) for (const [place, cell] of found.entries()) if (cell) shown[place] = true;
  }
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: row.cells.filter((_, place) => shown[place]) }));
}
