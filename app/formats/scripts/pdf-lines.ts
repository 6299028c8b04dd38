/**
 * A PDF has no paragraphs, only positioned pieces of text. This module groups the pieces into rows and paragraphs,
 * drops page numbers and continuation markers, and separates the columns of a video/audio script.
 */
import { BEGINS_LINE, beginsScene, type ScriptLine } from './script';

/** A run of text on a page. Coordinates are in page units, and y increases upward. */
export interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  /** The font size. */
  size: number;
}

interface Row {
  y: number;
  size: number;
  /** Sorted from left to right. */
  pieces: Piece[];
}

interface Paragraph {
  text: string;
  x: number;
  y: number;
  /** The y position of the paragraph's last row. */
  last: number;
}

/** Matches rows that are not script text: page numbers, and "more" or "continued" markers at page breaks. */
const FURNITURE = new RegExp(
  `^(?:${[
    '\\d{1,3}\\.?',
    'page \\d+(?: of \\d+)?',
    '\\(?more\\)?',
    '\\(?continued\\)?:?',
    // "CONTINUED" can have the scene number on either side.
    '(?:\\d+[a-z]{0,2})? ?continued:?(?: ?\\(\\d+\\))?(?: \\d+[a-z]{0,2})?',
    "cont['’]?d",
  ].join('|')})$`,
  'i',
);

const VIDEO = /^(?:video|visuals?|vision|pictures?|images?|shots?|on ?screen)(?![a-z\d_])/i;
const AUDIO = /^(?:audio|sound|v\.? ?o|voice ?-?over|narration|dialogue|script|words)(?![a-z\d_])/i;

/** Matches the end of a sentence. A paragraph that ends in any other way may continue on the next page. */
const FINISHED = /[.!?:"”')\]]$/;

export class PageLines {
  readonly lines: ScriptLine[] = [];
  /** The x position between the video and audio columns. It carries over to pages without column headings. */
  private split?: number;
  /** The x position of the last paragraph that was added. */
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
      before &&
      Math.abs(this.x - first.x) < 2 &&
      !FINISHED.test(before.text) &&
      !beginsScene(before.text) &&
      !beginsParagraph(first.text, before.text);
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
    // The sort is stable, so a video paragraph stays before the audio paragraph at the same height.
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

/** Returns the x position where the audio column starts, or undefined if `row` is not a row of column headings. */
function splitOf(row: Row, below: Row[] = []): number | undefined {
  const cells = cellsOf(row);
  if (cells.length > 6) return undefined;
  const video = cells.find(({ pieces }) => VIDEO.test(join(pieces)));
  const audio = cells.find(({ pieces }) => AUDIO.test(join(pieces)));
  if (!video || !audio || video.x >= audio.x || hasLabelledValues(cells)) return undefined;

  // If more of the text below crosses the heading's left edge than starts at it, the heading is centred, and the column
  // starts further left.
  const text = below.flatMap(({ pieces }) => pieces);
  const margin = 0.5 * row.size;
  const beginning = text.filter(({ x }) => Math.abs(x - audio.x) <= margin);
  const crossing = text.filter(
    ({ x, width }) => x > video.end && x < audio.x - margin && x + width > audio.x,
  );
  if (crossing.length <= beginning.length) return audio.x - margin;
  return crossing.reduce((least, { x }) => Math.min(least, x), audio.x) - margin;
}

/** Detects rows such as "Video: see the folder   Audio: lapel microphone", which are prose and not a table header. */
function hasLabelledValues(cells: { pieces: Piece[] }[]): boolean {
  const texts = cells.map(({ pieces }) => join(pieces));
  return texts.some((text, at) => {
    const [, label = '', value = ''] = /^([^:]*):(.*)$/.exec(text) ?? [];
    if (!VIDEO.test(label) && !AUDIO.test(label)) return false;
    const next = texts[at + 1];
    return value !== '' || (next !== undefined && !next.endsWith(':') && !AUDIO.test(next));
  });
}

/** Groups a row's pieces into cells by the gaps between them, because some programs position each word separately. */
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

/** Whether a row starts a paragraph, although no space sets it apart. "12. September" can also continue a sentence. */
const beginsParagraph = (row: string, above: string): boolean =>
  BEGINS_LINE.test(row) && (!/^\d/.test(row) || /^\d/.test(above) || FINISHED.test(above));

function paragraphs(rows: Row[]): Paragraph[] {
  const found: Paragraph[] = [];
  for (const { y, size, pieces } of rows) {
    const text = join(pieces);
    const x = pieces[0]?.x ?? 0;
    if (!text || FURNITURE.test(text)) continue;
    const current = found.at(-1);
    const isNear = current && current.last - y <= 1.9 * size && Math.abs(x - current.x) <= 0.8 * size;
    if (isNear && !beginsParagraph(text, current.text)) {
      current.text += ` ${text}`;
      current.last = y;
    } else found.push({ text, x, y, last: y });
  }
  return found;
}
