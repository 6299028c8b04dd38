import { groupBy } from '../core/base/text';
import { withoutBullet, bulletStyleOf, withoutTrailing } from './bullets';
import { lineLabel } from './line-parts';
import { isHabit, normaliseListLines, normaliseBullets } from './list-habits';
import { readDetailLine, readListLine } from './list-line';
import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

/** The label of a name, as in "Name: Sony FX6" above "Serial: 4011222". */
const NAME_LABEL = /^(?:item|name|product|artikel|article|nom|nombre|nome|naam)(?: \d{1,3})?: /i;

/** "(needs a new foot)" tells something about the item above it. */
const BRACKETED = /^\([^()]{3,}\)$/;

/** A row of dashes below a line makes it a heading. */
const UNDERLINE = /^\s*(?:-{3,}|={3,}|_{3,}|~{3,}|[–—]{2,})\s*$/;

/** Whether the last line has no details, and stands at the top or below an empty line. */
function opensBlock(lines: Row[]): boolean {
  const [before, last] = [lines.at(-2), lines.at(-1)];
  return !!last && !last.cells.slice(1).some(Boolean) && (!before || before.n < last.n - 1);
}

/** Finds labels that return below one item after the other, such as "with" in "with: charger, cage". */
function recurringLabels(lines: string[]): Set<string> {
  const places = groupBy(lines.keys(), index => lineLabel(lines[index] ?? ''));
  const isBelowItem = (index: number): boolean => index > 0 && !lineLabel(lines[index - 1] ?? '');
  return new Set(
    [...places].flatMap(([label, found]) =>
      label && found.length > 1 && found.every(isBelowItem) ? label : [],
    ),
  );
}

/**
 * Finds the lines between a name and its price that a shop adds, such as "In stock". Then each block of lines has one
 * price, below several others.
 */
function linesAbovePrices(rows: Row[], texts: string[]): Set<number> {
  const blocks = [...groupBy(rows.keys(), index => Number(rows[index]?.n) - index).values()];
  const priceIn = (block: number[]): number => {
    const priced = block.filter(index => readDetailLine(texts[index] ?? '')?.price);
    return priced.length === 1 ? block.indexOf(priced[0] ?? -1) : -1;
  };
  const items = blocks.filter(block => priceIn(block) > 1);
  return new Set(isHabit(items, blocks) ? items.flatMap(block => block.slice(1, priceIn(block))) : []);
}

/**
 * Parses an equipment list typed in a notes app or a message. Each line is one item, with an optional bullet, count,
 * serial number and price. A line that ends in a colon is a heading. Only the first cell of each row is read.
 */
export async function listLines(rows: Row[], { abandoned }: ReadOptions = {}): Promise<Row[]> {
  const pause = pauser(abandoned);
  const lines: Row[] = [];
  /** The last line that isn't a remark. */
  let above: Row | undefined;
  const given = normaliseBullets(rows.map(({ cells }) => cells[0] ?? ''));
  const texts = normaliseListLines(given.map(withoutBullet));
  const asides = recurringLabels(texts);
  const notices = linesAbovePrices(rows, texts);
  for (const [i, { n, cut, indent }] of rows.entries()) {
    if ((i + 1) % 64 === 0) await pause();
    const mark = bulletStyleOf(given[i]);
    const style = { ...(indent && { indent }), ...(mark && { mark }) };
    const line = texts[i] ?? '';
    if (UNDERLINE.test(given[i] ?? '') && lines.at(-1) === above && above?.n === n - 1 && opensBlock(lines)) {
      above.heading = true;
      continue;
    }
    // "Signed: ______" is a field of a form.
    if (/(?:[:：]|_{4})$/.test(line)) {
      const heading = withoutTrailing(line, ' :：_');
      if (!heading) continue;
      above = { n, cells: [heading, '', '', ''], heading: true, ...style };
      lines.push(above);
      continue;
    }
    const isBelowItem = above && !above.heading;
    const isIndented = (indent ?? 0) > (above?.indent ?? 0);
    const isAside =
      notices.has(i) ||
      (BRACKETED.test(line) && lines.at(-1)?.n === n - 1) ||
      (!!lineLabel(line) && (asides.has(lineLabel(line)) || isIndented));
    const detail = isBelowItem ? readDetailLine(line) : null;
    const {
      name,
      quantity,
      serial,
      price,
      remark: aside,
    } = detail ?? readListLine(line.replace(NAME_LABEL, ''));
    const found = [name, quantity, serial, price];
    // A second price or serial number has no cell left.
    const fits = detail && found.every((cell, place) => place === 0 || !cell || !above?.cells[place]);
    if (above && isBelowItem && (detail || isAside)) {
      if (fits) above.cells = above.cells.map((cell, place) => cell || (found[place] ?? ''));
      const remark = fits ? name : line;
      if (remark) lines.push({ n, cells: [remark, '', '', ''], remark: true, ...style });
    } else if (name) {
      above = { n, cells: found, ...(cut && { cut }), ...style };
      lines.push(above);
      if (aside) lines.push({ n, cells: [aside, '', '', ''], remark: true, ...style });
    }
  }
  const shown = [0, 1, 2, 3].filter(place => place === 0 || lines.some(({ cells }) => cells[place]));
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: shown.map(place => row.cells[place] ?? '') }));
}
