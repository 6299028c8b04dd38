import { enc, hasUnsupported } from './characters';
import { pdfFile } from './file';
import { textWidth, wrap } from './measure';
import { LEFT, Paper, TOP, type Type } from './paper';

type Text = string | undefined;
type Cell = string | number | null | undefined;

/** One element of a document. Sizes and heights are in points, and grays range from 0 (black) to 1 (white). */
export type PdfBlock =
  | { type: 'title' | 'subtitle' | 'heading'; text: Text }
  /** `links[i]` is the URL that line `i` of `text` opens, including any part of that line that wraps. */
  | { type: 'text'; text: Text; size?: number; bold?: boolean; gray?: number; links?: string[] }
  /**
   * A caption and its value, which can open the URL `link`. A `figure` is right-aligned under a table's last column, and a
   * total is bold.
   */
  | { type: 'kv'; k: Text; v: Text; figure?: 'plain' | 'total'; link?: string }
  /** A row of boxes, each with a caption and a large value. Items without a value are skipped. */
  | { type: 'times'; items: ([caption: Text, value: Text] | false | null | undefined)[] }
  /** `widths` are fractions of the text width, one for each column. `numeric` lists the right-aligned columns. */
  | { type: 'table'; head: Text[]; rows: Cell[][]; widths?: number[]; numeric?: number[] }
  | { type: 'space'; h?: number };

export interface PdfDocument {
  /** The title in the file's metadata, which viewers show as the document's name. It isn't printed. */
  title?: string;
  blocks?: PdfBlock[];
  /** Printed at the bottom of every page, beside the page number. */
  footer?: string;
  /** Sets a document smaller, or even without the spaces between its blocks, if that saves a page for a few lines. */
  fit?: boolean;
}

const CELL_PADDING = 4;

/** Lays out the blocks on A4 pages and returns the bytes of the PDF file. */
export function makePdf({ title = '', blocks = [], footer = '', fit }: PdfDocument): Uint8Array<ArrayBuffer> {
  const full = layOut(blocks, new Paper());
  const { length } = full.pages;
  const hasStub = length > 1 && TOP - full.y < STUB;
  const dense = blocks.filter(({ type }) => type !== 'space');
  const tight =
    fit && (length === 2 || hasStub)
      ? [
          ...SMALLER.map(scale => layOut(blocks, new Paper(scale))),
          layOut(dense, new Paper(SMALLER.at(-1))),
        ].find(({ pages }) => pages.length < length)
      : undefined;
  const paper = tight ?? (hasStub ? layOut(blocks, new Paper(1, { page: length - 1, free: STUB })) : full);
  return pdfFile(paper.finish(footer), title, paper.links);
}

/** The scales to try, largest first. The body text is 9.5 points, and should stay above 8. */
const SMALLER = [0.95, 0.9, 0.86];

/** A last page with less text than this height looks like a mistake. The page before it then ends earlier. */
const STUB = 100;

function layOut(blocks: PdfBlock[], paper: Paper): Paper {
  for (const [at, block] of blocks.entries()) {
    const before = blocks[at - 1];
    if (isLabel(block) && !isLabel(before)) keepWithNext(paper, blocks.slice(at));
    if (isFigure(block) && !isFigure(before)) keepTogether(paper, figuresFrom(blocks, at));
    if (block.type === 'table') table(paper, block, heightToKeep(paper, figuresFrom(blocks, at + 1)));
    else draw(paper, block);
  }
  return paper;
}

/** Whether `makePdf` has to write "?" for some characters, such as Greek or Japanese. Show `PDF_LACKS_CHARACTERS` if so. */
export const lacksCharacters = ({ blocks = [], footer = '' }: PdfDocument): boolean =>
  [footer, ...blocks.flatMap(block => Object.values(block).flat(2))].some(
    value => typeof value === 'string' && hasUnsupported(value),
  );

export const PDF_LACKS_CHARACTERS =
  'The PDF can’t show some characters of this document and writes “?” for them. Print can save a PDF with all of them.';

const isLabel = (block?: PdfBlock): boolean =>
  block?.type === 'heading' || (block?.type === 'text' && !!block.bold);

const isFigure = (block?: PdfBlock): boolean => block?.type === 'kv' && !!block.figure;

function figuresFrom(blocks: PdfBlock[], start: number): PdfBlock[] {
  const end = blocks.findIndex((block, at) => at >= start && !isFigure(block));
  return blocks.slice(start, end < 0 ? undefined : end);
}

/** A table of up to this many rows, or a text of up to this many lines, is not split from its label. */
const SHORT = { rows: 8, lines: 12 };

/** Starts a new page if the labels at the start of `blocks` would be left at the page's foot without their text. */
function keepWithNext(paper: Paper, blocks: PdfBlock[]): void {
  const at = blocks.findIndex(block => !isLabel(block));
  const next = blocks[at];
  if (next) keepTogether(paper, [...blocks.slice(0, at), beginningOf(next, paper.width)]);
}

/** Returns a short block whole, and the first two rows or lines of a long one. */
function beginningOf(block: PdfBlock, width: number): PdfBlock {
  if (block.type === 'table')
    return block.rows.length > SHORT.rows ? { ...block, rows: block.rows.slice(0, 2) } : block;
  if (block.type !== 'text') return block;
  const lines = wrap(block.text, block.size ?? 9.5, block.bold, width);
  return lines.length > SHORT.lines ? { ...block, text: lines.slice(0, 2).join('\n') } : block;
}

/** Starts a new page if the blocks wouldn't fit on this one. */
const keepTogether = (paper: Paper, blocks: PdfBlock[]): void => paper.room(heightToKeep(paper, blocks));

/** Returns the blocks' height, or 0 if they are so tall that moving them would leave too much of a page empty. */
function heightToKeep(paper: Paper, blocks: PdfBlock[]): number {
  const trial = new Paper(paper.scale);
  for (const block of blocks) draw(trial, block);
  const height = TOP - trial.y;
  return trial.pages.length === 1 && height < (TOP - paper.bottom) / 3 ? height : 0;
}

function draw(paper: Paper, block: PdfBlock): void {
  switch (block.type) {
    case 'title':
      paper.y -= 6;
      return paragraph(paper, block.text, 24, { size: 20, bold: true });
    case 'subtitle':
      paragraph(paper, block.text, 15, { size: 11, gray: 0.35 });
      paper.y -= 4;
      return;
    case 'heading':
      return heading(paper, block.text);
    case 'text': {
      const { text, size = 9.5, bold, gray, links } = block;
      paper.y -= 2;
      return paragraph(paper, text, 1.38 * size, { size, bold, gray }, links);
    }
    case 'kv':
      return block.figure ? figure(paper, block) : captioned(paper, block);
    case 'times':
      return boxes(paper, block.items);
    case 'table':
      return table(paper, block);
    case 'space':
      paper.y -= block.h ?? 8;
  }
}

function paragraph(paper: Paper, text: Text, lineHeight: number, type: Type, links: string[] = []): void {
  for (const [i, unwrapped] of (text ?? '').split(/\r?\n/).entries())
    for (const line of wrap(unwrapped, type.size, type.bold, paper.width)) {
      paper.room(lineHeight);
      paper.y -= lineHeight;
      paper.text(line, LEFT, paper.y, type);
      if (links[i]) paper.link(links[i], textWidth(line, type.size, type.bold), type.size);
    }
}

/** Draws a heading, on a new page if no line of text would fit below it. */
function heading(paper: Paper, text: Text): void {
  const type = { size: 8.5, bold: true, gray: 0.35 };
  const whole = enc(capitals(text));
  const fits = textWidth(whole, type.size, type.bold) <= paper.width;
  const lines = fits ? [whole] : wrap(whole, type.size, type.bold, paper.width);
  paper.room(34 + 11 * (lines.length - 1));
  paper.y -= 5;
  for (const line of lines) {
    paper.y -= 11;
    paper.text(line, LEFT, paper.y, type);
  }
  paper.y -= 5;
  paper.rule(0.75, 0.6);
  paper.y -= 2;
}

function captioned(paper: Paper, { k, v, link }: Extract<PdfBlock, { type: 'kv' }>): void {
  const indent = 125;
  const values = wrap(v, 9.5, false, paper.width - indent);
  const captions = wrap(k, 9, false, indent - 6);
  const count = Math.max(values.length, captions.length);
  paper.room(13 * count + 2);
  for (let i = 0; i < count; i++) {
    if (i) paper.room(13);
    paper.y -= 13;
    paper.text(captions[i] ?? '', LEFT, paper.y, { size: 9, gray: 0.4 });
    const value = values[i] ?? '';
    paper.text(value, LEFT + indent, paper.y, { size: 9.5 });
    if (link && value) paper.link(link, textWidth(value, 9.5), 9.5, LEFT + indent);
  }
  paper.y -= 1;
}

function figure(paper: Paper, { k, v = '', figure }: Extract<PdfBlock, { type: 'kv' }>): void {
  const bold = figure === 'total';
  const size = bold ? 11 : 9.5;
  const right = LEFT + paper.width - CELL_PADDING;
  const value = enc(v);
  // Helvetica's digits are equally wide in bold, so the allowance for bold text would misalign a total.
  const width = textWidth(value, size);
  const captionRight = right - Math.max(width + 12, 84);
  for (const [i, line] of wrap(k, 9, bold, Math.max(captionRight - LEFT, 60)).entries()) {
    paper.room(size + 5);
    paper.y -= size + 5;
    paper.text(line, captionRight - textWidth(line, 9, bold), paper.y, {
      size: 9,
      bold,
      gray: bold ? 0 : 0.4,
    });
    if (!i) paper.text(value, right - width, paper.y, { size, bold });
  }
}

function boxes(paper: Paper, items: Extract<PdfBlock, { type: 'times' }>['items']): void {
  const shown = items.filter(item => !!item && !!item[1]) as [Text, string][];
  const columns = Math.min(5, shown.length);
  const width = paper.width / columns;
  for (const [i, [caption, value]] of shown.entries()) {
    const column = i % columns;
    if (!column) {
      paper.room(44);
      paper.y -= 44;
    }
    const x = LEFT + column * width;
    paper.box(x + 1, paper.y + 4, width - 4, 36, 0.86, 0.6);
    paper.fitted(capitals(caption), x + 8, paper.y + 27, width - 16, { size: 6.5, gray: 0.45 });
    paper.fitted(value, x + 8, paper.y + 11, width - 16, { size: 14, bold: true });
  }
}

/** @param totals the height of the totals below the table, which take its last row along to the next page */
function table(
  paper: Paper,
  { head, rows, widths, numeric = [] }: Extract<PdfBlock, { type: 'table' }>,
  totals = 0,
): void {
  const lineHeight = 12;
  const spaceBelow = 6;
  let x = LEFT;
  const columns = head.map((title, i) => {
    const width = paper.width * (widths ? (widths[i] ?? 0) : 1 / head.length);
    const column = { title: capitals(title), x: x + CELL_PADDING, width: width - 2 * CELL_PADDING };
    x += width;
    return column;
  });
  /** Returns the x position of a cell's text. Numeric columns are right-aligned. */
  const startOf = (column: number, text: string, size: number, bold = false): number => {
    const { x = LEFT, width = 0 } = columns[column] ?? {};
    return numeric.includes(column) ? x + Math.max(0, width - textWidth(text, size, bold)) : x;
  };

  const drawHead = () => {
    paper.room(18);
    paper.y -= 12;
    for (const [i, { title, width }] of columns.entries())
      paper.fitted(title, startOf(i, enc(title), 7, true), paper.y, width + CELL_PADDING, {
        size: 7,
        bold: true,
        gray: 0.4,
      });
    paper.y -= 4;
    paper.rule(0.55, 0.8);
    paper.y -= 2;
  };
  const linesLeft = (below = 0) => Math.floor((paper.y - spaceBelow - below - paper.bottom) / lineHeight);
  const onePage = Math.floor((TOP - 18 - spaceBelow - paper.bottom) / lineHeight);

  drawHead();
  for (const [at, row] of rows.entries()) {
    const cells = columns.map(({ width }, i) => wrap(String(row[i] ?? ''), 9, false, width));
    const count = Math.max(1, ...cells.map(lines => lines.length));
    let drawn = 0;
    while (drawn < count) {
      const rest = count - drawn;
      const needed = rest > onePage ? 1 : rest; // Split a row only if it is taller than a page.
      // The first row stays below the head that is already drawn.
      const isLast = at > 0 && at === rows.length - 1 && rest + totals / lineHeight < onePage;
      if (linesLeft(isLast ? totals : 0) < needed) {
        paper.newPage();
        drawHead();
      }
      const now = Math.min(rest, linesLeft());
      for (const [i, lines] of cells.entries())
        for (const [k, line] of lines.slice(drawn, drawn + now).entries())
          paper.text(line, startOf(i, line, 9), paper.y - lineHeight * (k + 1) + 3, { size: 9 });
      drawn += now;
      paper.y -= lineHeight * now + spaceBelow;
      if (drawn === count) paper.rule(0.85, 0.6, paper.y + 2);
    }
  }
  paper.y -= 2;
}

const capitals = (text: Text) => (text ?? '').toUpperCase();
