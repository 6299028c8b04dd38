/** Reads text in which each item has several labelled lines, such as "Name: Sony FX6" above "Serial: 4011222". */
import { LIMITS, type Row } from './table';

interface Line {
  n: number;
  /** In lower case, or '' if the line has none. */
  label: string;
  heading: string;
  value: string;
  afterGap: boolean;
}

/** The value begins with a letter, so that a long gap before it is matched in only one way. */
const FIELD = /^(?:[-*•] ?)?([^:\t]{1,30}?) ?[:\t]\s*((?:\S[^\t]*)?)$/;
const PRICE = /^(?:[£$€] ?[\d.,]+|[\d.,]+ ?[£$€])$/;
const SAMPLE_LINES = 400;

/**
 * Returns one row per item, below a row with the labels. An item's name may stand above the labelled lines without a
 * label of its own. Returns null if the text isn't written in this way.
 */
export function readRecords(text: string): Row[] | null {
  if (!areRecords(linesOf(text.split('\n', SAMPLE_LINES)))) return null;
  const lines = linesOf(text.split('\n'));
  const headings = new Map([['', '']]);
  const rows: Row[] = [];
  let row: Row | undefined;
  let last = 0;
  for (const [index, { n, label, heading, value, afterGap }] of lines.entries()) {
    if (!headings.has(label) && headings.size < LIMITS.cols) headings.set(label, heading);
    const column = [...headings.keys()].indexOf(label);
    const begins = label ? !!row?.cells[column] : afterGap || !!lines[index + 1]?.label;
    if (!row || begins) rows.push((row = { n, cells: [] }));
    // A line without a label continues the one above it, unless it begins an item.
    const place = label || begins ? Math.max(column, 0) : last;
    row.cells[place] = [row.cells[place], value].filter(Boolean).join('\n').slice(0, LIMITS.cell);
    last = place;
  }
  if (rows.filter(({ cells }) => cells[0]).length * 2 > rows.length) headings.set('', 'Name');
  const width = headings.size;
  return [{ n: 0, cells: [...headings.values()] }, ...rows].map(({ n, cells }) => ({
    n,
    cells: Array.from({ length: width }, (_, column) => cells[column] ?? ''),
  }));
}

function linesOf(texts: string[]): Line[] {
  return texts.flatMap((text, index) => {
    // "2 of: SD card" counts the item, and is no label.
    const written = text.trim().replace(/^(\d{1,3}) of: /, '$1 x ');
    if (!written) return [];
    const [, heading = '', value = written] =
      FIELD.exec(PRICE.test(written) ? `Price: ${written}` : written) ?? [];
    return {
      n: index + 1,
      label: heading.toLowerCase(),
      heading,
      value,
      afterGap: !texts[index - 1]?.trim(),
    };
  });
}

/** Whether most lines have one of several labels that keep recurring in turn. */
function areRecords(lines: Line[]): boolean {
  const counts = new Map<string, number>();
  for (const { label, value } of lines) if (label && value) counts.set(label, (counts.get(label) ?? 0) + 1);
  const most = Math.max(...counts.values());
  const recurring = [...counts].filter(([, count]) => count > 1 && count * 2 >= most);
  const inTurn = lines.every(({ label }, index) => !label || label !== lines[index - 1]?.label);
  const covered = recurring.reduce((sum, [, count]) => sum + count, 0);
  // "Bay A: C-stands (24), sandbags (10)" holds several items.
  const labelled = lines.filter(({ label }) => label);
  const holdLists = labelled.filter(({ value }) => value.includes(', ')).length * 2 > labelled.length;
  return recurring.length > 1 && inTurn && covered >= 0.6 * lines.length && !holdLists;
}
