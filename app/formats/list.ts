import { cleanLine, hasBullet, markOf, withoutEnd } from './bullets';
import type { ReadOptions, Row } from './table';
import { pauser } from './turns';

// "3xC-stand" and "3 x 4K monitor" are counts; "4x5 camera" is not.
const COUNT_BEFORE = /^(\d{1,3})(?: ?[x×] | ?×(?=\D)|x(?!lr\b)(?=\D))/i;
// "2 light stands", "N° 08 diffusori" and "3 Stk. Kabel" are counts; "360 camera" is not.
const PLAIN_COUNT =
  /^(?:(?:n[°º.]|nr\.?) ?)?0*(\d{1,2})(?: ?(?:pcs?|nos?|off|stk|st[uü]ck|uds?|pz|stuks?)\b\.? ?(?=\S)| (?=\p{L}))/iu;
// "16 mm camera", "3 point lighting kit" and "2 in 1 reflector" start with a measure.
const MEASURE =
  /^(?:[cmk]?m|k?w|watts?|m?[av]|volts?|m?ah|wh|k?hz|[kmgt]b|in|inch(?:es)?|ft|f(?:oo|ee)t|zoll|pouces|pollici|k?g|lbs?|oz|[diklps]|min|hours?|ch|channels?|kan[aä]le?|canaux|canal[ei]s?|way|wege|point|stops?|steps?|pins?|ports?|bay|axis|light (?:kit|set)|person|piece|part|section|stage|degrees?|series|gen|er|fach|fold|pack|x)(?![\p{L}\d-])/iu;
// "Batteries: 8x NP-F970".
const LABEL = /^[^:]{2,40}: (?=\d|n[°º.r])(?!.*, ?\d)/i;
// "Lens x2" is a count. A capital X joined to its number is a model: "Fuji X100", "Insta360 X4".
const COUNT_AFTER = / (?:(?:[x×] ?|X )(\d{1,3})|\((?:[x×] ?)?(\d{1,3})[x×]?\)) ?$|: ?(?<= )(\d{1,3})$/;
// "12 x 12 silk", "4 x 5.65 filter" and "8 x 8ft frame" are sizes. "2 x 50 mm" and "4 x 64 GB" are counts.
const SIZE_BEFORE =
  /^(\d{1,3}) ?[x×] ?(?:\1 ?(?:ft|cm|in|['’"”])|\d\d?(?:\.\d+)?(?: |$)(?!(?:x|[cm]?m|[gt]b|k?wh?|k|v|ft|in|inch|kg|lbs?|pin)\b))/i;
// "Silk 12 x 12" is a size too, but "DJI Mic 2 x 2" is probably two of them.
const SIZE_AFTER = / ([4-9]|\d{2,3}) [x×] \1$/i;
const ONLY_COUNT = /^(?:\d{1,3} ?[xX×]|[xX×] ?\d{1,3}|\(\d{1,3}\))?$/;
const SERIAL = /\b(s\/n|sn|serial(?: number| no\.?)?)( ?[:#]? ?)([a-z0-9][a-z0-9\-/_.]{2,39}) ?[)\]]?/i;

/** A product number such as the "850X" of "SN850X". Serial numbers are longer. */
const MODEL_NUMBER = /^\d{3,4}[a-z]{0,2}$/i;

// "Sony FX9 - £9,500" and "Stativ (45 €)" end in a price.
const PRICE = /[ ,;:=–—(-](?:[£$€] ?(\d[\d.,' ]*)|(\d[\d.,' ]*) ?[£$€])\)?$/;
const LONGEST_PRICE = 20;

interface Item {
  name: string;
  quantity: string;
  serial: string;
}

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
  const runningNumbers = haveRunningNumbers(rows);
  const headings = unbulletedHeadings(rows);
  for (const [i, { n, cells, cut, indent }] of rows.entries()) {
    if ((i + 1) % 64 === 0) await pause();
    const mark = markOf(cells[0]);
    const style = { ...(indent && { indent }), ...(mark && { mark }) };
    const text = cleanLine(cells[0]);
    const line = runningNumbers ? text.replace(PLAIN_COUNT, '') : text;
    if (headings.has(n) || /[:：]$/.test(line)) {
      const heading = withoutEnd(line, ' :：');
      if (heading) lines.push({ n, cells: [heading, '', '', ''], heading: true, ...style });
      continue;
    }
    const [price = ''] = PRICE.exec(line.slice(-LONGEST_PRICE)) ?? [];
    const { name, quantity, serial } = readItem(line.slice(0, line.length - price.length));
    if (!name) continue;
    if (quantity) counted = true;
    if (serial) numbered = true;
    if (price) priced = true;
    lines.push({
      n,
      cells: [name, quantity, serial, price.replace(/^.|\)$/g, '').trim()],
      ...(cut && { cut }),
      ...style,
    });
  }
  const shown = [true, counted, numbered, priced];
  const made: Row = { n: 0, cells: ['Item', 'Quantity', 'Serial number', 'Value'], made: true };
  return [made, ...lines].map(row => ({ ...row, cells: row.cells.filter((_, place) => shown[place]) }));
}

function readItem(line: string): Item {
  const found = SERIAL.exec(line);
  const [match = '', label = '', between = '', serial = ''] = found ?? [];
  if (!found || !/\d/.test(serial)) return readCount(line);

  const before = withoutEnd(line.slice(0, found.index), ' ,;([');
  const rest = `${before} ${line.slice(found.index + match.length)}`.trim();
  // "SN850X 2TB" and "SnapBag-40 grey" are names. An "sn" that is joined to its value is a label only after a name.
  const glued = label.toLowerCase() === 'sn' && !between;
  if (glued && (ONLY_COUNT.test(before) || MODEL_NUMBER.test(serial) || /^Sn[a-z]/.test(match)))
    return readCount(line);
  return { ...readCount(rest), serial };
}

function readCount(line: string): Item {
  const [label = ''] = LABEL.exec(line) ?? [];
  const before = countBefore(line.slice(label.length));
  const after = before || SIZE_AFTER.test(line) ? null : COUNT_AFTER.exec(line);
  const name = before ? label + before.rest : line.slice(0, after?.index);
  const quantity = before?.count ?? after?.[1] ?? after?.[2] ?? after?.[3] ?? '';
  return { name: withoutEnd(name, ' ,;:–—-').trim(), quantity, serial: '' };
}

function countBefore(line: string): { count: string; rest: string } | null {
  if (SIZE_BEFORE.test(line)) return null;
  const times = COUNT_BEFORE.exec(line);
  const [match = '', count = ''] = times ?? PLAIN_COUNT.exec(line) ?? [];
  const rest = line.slice(match.length);
  return count && (times || !MEASURE.test(rest)) ? { count, rest } : null;
}

/**
 * Returns the row numbers of the lines that stand above bullets without having one. If any other line lacks its bullet,
 * the list isn't that tidy, and there are none.
 */
function unbulletedHeadings(rows: Row[]): Set<number> {
  const bulleted = rows.map(({ cells }) => hasBullet(cells[0]));
  const headings = rows.filter((_, place) => !bulleted[place]);
  const tidy =
    headings.length * 2 < rows.length && bulleted.every((bullet, place) => bullet || bulleted[place + 1]);
  return new Set(tidy ? headings.map(({ n }) => n) : []);
}

/** True if the lines are numbered without a dot, as in "1 Camera", "2 Tripod", "3 Monitor", "4 Drone". */
function haveRunningNumbers(rows: Row[]): boolean {
  const numbers = rows.flatMap(({ cells }) => Number(PLAIN_COUNT.exec(cleanLine(cells[0]))?.[1]) || []);
  return numbers.length > 3 && numbers.every((number, place) => number === place + 1);
}
