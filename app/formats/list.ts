import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

const BULLET = /^ ?(?:[-*•·–—▪◦☐☑✓✔]+|\(?\d{1,3}[.)] )?(?: ?\[[ xX]?\])? ?/;
// "3xC-stand" and "3 x 4K monitor" are counts; "4x5 camera", "3 XLR cables" and "4 xenon lamps" are not.
const COUNT_BEFORE = /^(\d{1,3})(?: ?[x×] | ?×(?=\D)|x(?!lr\b)(?=\D))/i;
const COUNT_AFTER = / (?:[xX×] ?(\d{1,3})|\((\d{1,3})\)) ?$/;
const ONLY_COUNT = /^(?:\d{1,3} ?[xX×]|[xX×] ?\d{1,3}|\(\d{1,3}\))?$/;
const SERIAL = /\b(s\/n|sn|serial(?: number| no\.?)?)( ?[:#]? ?)([a-z0-9][a-z0-9\-/_.]{2,39}) ?[)\]]?/i;

interface Item {
  name: string;
  quantity: string;
  serial: string;
}

/**
 * Reads lines as people jot kit down in a notes app or a message: an item on each, with a count, a serial number or a
 * bullet where they felt like it, under headings that end in a colon. The first cell of each row is the line.
 */
export async function listLines(rows: Row[], { abandoned }: ReadOptions = {}): Promise<Row[]> {
  const pause = pauser(abandoned);
  const lines: Row[] = [];
  let counted = false;
  let numbered = false;
  for (const [i, { n, cells, cut }] of rows.entries()) {
    if ((i + 1) % 64 === 0) await pause();
    // White space first: every pattern below may then count on single spaces.
    const line = (cells[0] ?? '')
      .replace(/\s{2,}|[^\S ]/g, ' ')
      .replace(BULLET, '')
      .trim();
    if (/[:：]$/.test(line)) {
      const heading = withoutEnd(line, ' :：');
      if (heading) lines.push({ n, cells: [heading, '', ''], heading: true });
      continue;
    }
    const { name, quantity, serial } = readItem(line);
    if (!name) continue;
    if (quantity) counted = true;
    if (serial) numbered = true;
    lines.push({ n, cells: [name, quantity, serial], ...(cut && { cut }) });
  }
  const shown = [true, counted, numbered];
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: row.cells.filter((_, place) => shown[place]) }));
}

function readItem(line: string): Item {
  const found = SERIAL.exec(line);
  const [match = '', label = '', between = '', serial = ''] = found ?? [];
  if (!found || !/\d/.test(serial)) return readCount(line);

  const before = withoutEnd(line.slice(0, found.index), ' ,;([');
  const rest = `${before} ${line.slice(found.index + match.length)}`.trim();
  // "SN850X" and "SnapBag-40 grey" are names: "sn" right before a number labels it only where it leaves a name, and
  // where it isn't the start of a word.
  const glued = label.toLowerCase() === 'sn' && !between;
  if (glued && (ONLY_COUNT.test(rest) || /^Sn[a-z]/.test(match))) return readCount(line);
  return { ...readCount(rest), serial };
}

function readCount(line: string): Item {
  const before = COUNT_BEFORE.exec(line);
  const after = before ? null : COUNT_AFTER.exec(line);
  let name = line;
  if (before) name = line.slice(before[0].length);
  else if (after) name = line.slice(0, after.index);
  const quantity = before?.[1] ?? after?.[1] ?? after?.[2] ?? '';
  return { name: withoutEnd(name, ' ,;:–—-').trim(), quantity, serial: '' };
}

/** Takes these characters off the end, counting back from it: a pattern could start again at each one of a long run. */
function withoutEnd(text: string, characters: string): string {
  let end = text.length;
  while (end && characters.includes(text.charAt(end - 1))) end--;
  return text.slice(0, end);
}
