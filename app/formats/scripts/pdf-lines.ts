/**
 * A PDF holds no paragraphs, only pieces of text placed on pages. This groups them back into rows and paragraphs,
 * leaves out what the page repeats, and reads a page with a picture and a sound column one column at a time.
 */
import { beginsScene, type ScriptLine } from './script';

/** Positions are in the page's own units, y growing upward. */
export interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  /** The height of its letters. */
  size: number;
}

interface Row {
  y: number;
  size: number;
  /** From left to right. */
  pieces: Piece[];
}

interface Paragraph {
  text: string;
  x: number;
  y: number;
  /** Where its last row stands. */
  last: number;
}

/** What stands alone on a row and belongs to the page, not to the script: numbers, and "more" or "continued" at its ends. */
const FURNITURE = new RegExp(
  `^(?:${[
    '\\d{1,3}\\.?',
    'page \\d+(?: of \\d+)?',
    '\\(?more\\)?',
    '\\(?continued\\)?:?',
    // With the scene's number in one margin or in both.
    '(?:\\d+[a-z]{0,2})? ?continued:?(?: ?\\(\\d+\\))?(?: \\d+[a-z]{0,2})?',
    "cont['’]?d",
  ].join('|')})$`,
  'i',
);

const VIDEO = /^(?:video|visuals?|vision|pictures?|images?|shots?|on ?screen)(?![a-z\d_])/i;
const AUDIO = /^(?:audio|sound|v\.? ?o|voice ?-?over|narration|dialogue|script|words)(?![a-z\d_])/i;

/** Text that stops here has been said to its end; without it, the next page may go on with the same words. */
const FINISHED = /[.!?:"”')\]]$/;

export class PageLines {
  readonly lines: ScriptLine[] = [];
  /** Left of it stand the pictures, right of it the sound. A page without column headings keeps the one before. */
  private split?: number;
  /** Where the last paragraph began. */
  private x = NaN;

  /** Adds the lines of the next page. */
  add(pieces: Piece[]): void {
    const rows = rowsOf(pieces);
    const heading = rows.find(row => splitOf(row) !== undefined);
    if (heading) this.split = splitOf(heading, rows.slice(rows.indexOf(heading) + 1));
    if (this.split === undefined) this.addPlain(paragraphs(rows));
    else
      this.addColumns(
        rows.filter(row => row !== heading),
        this.split,
      );
  }

  private addPlain(page: Paragraph[]): void {
    const [first, ...rest] = page;
    if (!first) return;
    const before = this.lines.at(-1);
    const runsOn =
      before && Math.abs(this.x - first.x) < 2 && !FINISHED.test(before.text) && !beginsScene(before.text);
    if (runsOn) before.text += ` ${first.text}`;
    else rest.unshift(first);
    for (const { text, x } of rest) {
      this.lines.push({ text, heading: false });
      this.x = x;
    }
  }

  private addColumns(rows: Row[], split: number): void {
    const side = (left: boolean) =>
      paragraphs(
        rows
          .map(row => ({ ...row, pieces: row.pieces.filter(({ x }) => x < split === left) }))
          .filter(row => row.pieces.length),
      ).map(({ text, y }) => ({ y, line: { text, heading: false, ...(left && { dir: true as const }) } }));
    // Sorting keeps the picture before the words spoken at its height.
    const page = [...side(true), ...side(false)].sort((a, b) => b.y - a.y);
    for (const { line } of page) this.lines.push(line);
  }
}

function rowsOf(pieces: Piece[]): Row[] {
  const rows: Row[] = [];
  for (const piece of pieces.filter(({ text }) => text.trim()).sort((a, b) => b.y - a.y || a.x - b.x)) {
    const row = rows.at(-1);
    if (row && row.y - piece.y <= Math.max(2, 0.45 * row.size)) row.pieces.push(piece);
    else rows.push({ y: piece.y, size: piece.size, pieces: [piece] });
  }
  for (const row of rows) row.pieces.sort((a, b) => a.x - b.x);
  return rows;
}

/** Where the sound column begins, when the row is made of the columns' headings. */
function splitOf(row: Row, below: Row[] = []): number | undefined {
  const cells = cellsOf(row);
  if (cells.length > 6) return undefined;
  const video = cells.find(({ pieces }) => VIDEO.test(join(pieces)));
  const audio = cells.find(({ pieces }) => AUDIO.test(join(pieces)));
  if (!video || !audio || video.x >= audio.x || hasLabelledValues(cells)) return undefined;

  // A heading can be centred over its column. Then more text runs on below it than begins where it does.
  const text = below.flatMap(({ pieces }) => pieces);
  const margin = 0.5 * row.size;
  const beginning = text.filter(({ x }) => Math.abs(x - audio.x) <= margin);
  const crossing = text.filter(
    ({ x, width }) => x > video.end && x < audio.x - margin && x + width > audio.x,
  );
  if (crossing.length <= beginning.length) return audio.x - margin;
  return crossing.reduce((least, { x }) => Math.min(least, x), audio.x) - margin;
}

/** "Video: see the folder   Audio: lapel microphone" is a line of text, not a table's head. */
function hasLabelledValues(cells: { pieces: Piece[] }[]): boolean {
  const texts = cells.map(({ pieces }) => join(pieces));
  return texts.some((text, at) => {
    const [, label = '', value = ''] = /^([^:]*):(.*)$/.exec(text) ?? [];
    if (!VIDEO.test(label) && !AUDIO.test(label)) return false;
    const next = texts[at + 1];
    return value !== '' || (next !== undefined && !next.endsWith(':') && !AUDIO.test(next));
  });
}

/** A row's pieces, with those put together that stand as close as words: some programs place each word by itself. */
function cellsOf({ pieces, size }: Row) {
  const cells: { pieces: Piece[]; x: number; end: number }[] = [];
  for (const piece of pieces) {
    const end = piece.x + piece.width;
    const last = cells.at(-1);
    if (last && piece.x - last.end <= 0.8 * size) {
      last.pieces.push(piece);
      last.end = end;
    } else cells.push({ pieces: [piece], x: piece.x, end });
  }
  return cells;
}

function join(pieces: Piece[]): string {
  const words = pieces.map((piece, at) => {
    const before = pieces[at - 1];
    const apart =
      before &&
      piece.x - before.x - before.width > 0.15 * piece.size &&
      !/\s$/.test(before.text) &&
      !/^\s/.test(piece.text);
    return apart ? ` ${piece.text}` : piece.text;
  });
  return words.join('').replace(/\s+/g, ' ').trim();
}

function paragraphs(rows: Row[]): Paragraph[] {
  const found: Paragraph[] = [];
  for (const { y, size, pieces } of rows) {
    const text = join(pieces);
    const x = pieces[0]?.x ?? 0;
    if (!text || FURNITURE.test(text)) continue;
    const current = found.at(-1);
    if (current && current.last - y <= 1.9 * size && Math.abs(x - current.x) <= 0.8 * size) {
      current.text += ` ${text}`;
      current.last = y;
    } else found.push({ text, x, y, last: y });
  }
  return found;
}
