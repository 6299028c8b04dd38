/**
 * Finds the headings in a typed list. Few people end them in a colon, and no list of words is complete. But a list is
 * written in one way throughout: its headings open their blocks, stand in capitals, or lack the bullets of the items.
 * So every such way of writing is tried on the whole list, and those are kept that make sense of it.
 */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { filledCells, oneLine, plainLetters, wordList } from './cell-text';
import { groupMeaning, NO_MEANING, type Meaning } from './group-meaning';
import { namesDay, namesProduct } from './product-words';

export interface ListGroup {
  text: string;
  /** What the heading says about the lines below it. Null for a line that is neither a heading nor an item. */
  meaning: Meaning | null;
}

interface Line {
  row: Row;
  /** Empty if the line has a quantity, a serial number or a price, which no heading has. */
  text: string;
  marked: boolean;
  heading: boolean;
  indent: number;
  mark: string;
  capitals: boolean;
  afterGap: boolean;
  beforeGap: boolean;
  /** The text names a product or holds a number that isn't a mere "2". */
  product: boolean;
  /** How much the wording alone speaks for a heading. */
  wording: number;
  meaning: Meaning;
}

/** One way of writing headings, with its weight as evidence. */
interface Style {
  weight: number;
  fits(line: Line, next: Line | undefined): boolean;
}

/** These are written in capitals anyway, so their capitals don't mark a heading. */
const ACRONYMS = /^(?:leds?|hmi|evf|uavs?|uas|ssds?|dslrs?)$/i;

/** "Kit for Wales", "Packliste": the title of a typed list. */
export const LIST_TITLE =
  /\b(?:shoot|packing|audit|inventory|inventar|inventur|inventario|inventaire|dreh|[a-zäöü]*(?:list|liste|lista|lijst)|(?:kit|gear|bag|equipment) for)\b/i;

/** These head the lines below them even where nothing else sets them apart. "Tripod" or "Monitor" would be an item. */
const GROUP_WORDS = new Set(
  wordList(
    `video, photo, foto, image, bild, beeld, imagen, immagine, camera, cameras, bodies, lenses, glass, optics, light,
      lights, lighting, audio, sound, grip, support, power, media, monitoring, misc, accessories, other, drones, kamera,
      kameras, optik, objektive, licht, beleuchtung, ton, strom, zubehor, sonstiges, optique, optiques, objectifs, lumiere,
      eclairage, son, machinerie, accessoires, divers, luci, luce, suono, accessori, obiettivi, ottiche, varie, luz,
      luces, camara, camaras, opticas, objetivos, lentes, iluminacion, sonido, accesorios, otros, som, iluminacao,
      acessorios, lenzen, geluid, verlichting, overig, ljud, ljus, lyd, lys, dzwiek, swiatlo, obiektywy`,
  ),
);
/** How many ways of writing headings one list can mix. */
const MOST_STYLES = 4;
const MOST_MARKS = 8;

const isGroupWord = (text: string): boolean => GROUP_WORDS.has(plainLetters(text));

/** @param quantityColumn The index of the lines' quantities, or -1. */
export function findListGroups(body: Row[], quantityColumn: number): Map<Row, ListGroup> {
  const all = body.map((row, index) => readLine(row, body[index - 1], body[index + 1]));
  const asides = findAsides(all, quantityColumn);
  const lines = all.filter(line => !asides.has(line));
  markHeadings(lines);
  const groups = resolve(lines);
  for (const { row, text } of asides) groups.set(row, { text, meaning: null });
  return groups;
}

/** Finds the sentences around a list, and the greeting and signature of a letter whose items all have quantities. */
function findAsides(lines: Line[], quantityColumn: number): Set<Line> {
  const isCounted = ({ row }: Line): boolean => !!row.cells[quantityColumn];
  const [first, last] = [lines.findIndex(isCounted), lines.findLastIndex(isCounted)];
  const list = lines.slice(first, last + 1).filter(({ marked }) => !marked);
  const inLetter = list.length > 3 && list.filter(isCounted).length >= 0.9 * list.length;
  const opening = inLetter ? lines.slice(0, first).findLastIndex(line => line.beforeGap || line.marked) : -1;
  const closing = inLetter ? lines.findIndex((line, index) => index > last && line.afterGap) : -1;
  return new Set(
    lines.filter((line, index) => {
      if (line.marked || !line.text) return false;
      const outside = index <= opening || (closing >= 0 && index >= closing);
      return line.product ? outside && line.text.split(' ').length > 5 : outside || isSentence(line.text);
    }),
  );
}

const isSentence = (text: string): boolean => /\p{L}{2}[.!?]$/u.test(text) && text.split(' ').length > 3;

function readLine(row: Row, before: Row | undefined, after: Row | undefined): Line {
  const text = filledCells(row.cells).length === 1 ? oneLine(row.cells[0]) : '';
  const meaning = text ? groupMeaning(text) : NO_MEANING;
  const product = !text || (namesProduct(text) && !meaning.place);
  return {
    row,
    text,
    marked: !!row.heading,
    heading: !!row.heading,
    indent: row.indent ?? 0,
    mark: row.mark ?? '',
    capitals: isUpperCase(text) && !/\d\d/.test(text) && !ACRONYMS.test(text),
    afterGap: !before || row.n > before.n + 1,
    beforeGap: !!after && after.n > row.n + 1,
    product,
    wording: product ? -3 : wordingScore(text, meaning),
    meaning,
  };
}

function wordingScore(text: string, { category, place }: Meaning): number {
  const words = text.split(' ').length;
  const known = isGroupWord(text)
    ? 3
    : LIST_TITLE.test(text)
      ? 2.5
      : place || namesDay(text)
        ? 2
        : category
          ? 1
          : 0;
  return known - Math.max(0, words - 4) / 2 - (/[,;]/.test(text) ? 1 : 0) - (/[()]/.test(text) ? 0.5 : 0);
}

/** Marks the headings, one way of writing after the other, as long as one improves the reading of the whole list. */
function markHeadings(lines: Line[]): void {
  const styles = stylesIn(lines);
  for (let round = 0; round < MOST_STYLES; round++) {
    const readings = styles.map(style => tryStyle(lines, style)).sort((a, b) => b.score - a.score);
    const [best] = readings;
    if (!best || best.score <= 0) return;
    for (const line of best.headings) line.heading = true;
  }
}

function stylesIn(lines: Line[]): Style[] {
  const marks = [...new Set(lines.map(({ mark }) => mark))].slice(0, MOST_MARKS);
  return [
    { weight: 4, fits: (line, next) => !!next && next.indent > line.indent },
    ...marks.map((mark): Style => ({
      weight: /^[#=*_~–—-]{2}|^[#[>]/.test(mark) ? 4 : 2,
      fits: (line, next) => line.mark === mark && !!next && next.mark !== mark,
    })),
    { weight: 2, fits: line => line.capitals },
    { weight: 1, fits: line => line.afterGap },
    { weight: 0, fits: (line, next) => isGroupWord(line.text) && !!next && !standardCategory(next.text) },
  ];
}

/** Scores what the list would look like if all lines of this style were headings. */
function tryStyle(lines: Line[], style: Style): { headings: Line[]; score: number } {
  const fitting = lines.filter((line, index) => !line.heading && style.fits(line, lines[index + 1]));
  const headings = fitting.filter(({ text }) => text);
  const taken = new Set(headings);
  const items = lines.filter(line => !line.heading && !taken.has(line));
  if (!headings.length || headings.length > items.length) return { headings, score: 0 };
  const contrast = share(items, ({ product }) => product) - share(headings, ({ product }) => product);
  // Every heading needs items below it. Only a title or the heading of several groups has none.
  const empty = lines.filter((line, index) => {
    const next = lines[index + 1];
    return index > 0 && taken.has(line) && (!next || next.heading || taken.has(next));
  }).length;
  const each = headings.map(({ wording }) => wording + style.weight + 1.5 * contrast - 2);
  const score = each.reduce((sum, one) => sum + one, 0) - 2 * (fitting.length - headings.length) - 2 * empty;
  return { headings, score };
}

/** Works out the category and the place that each heading gives to the lines below it. */
function resolve(lines: Line[]): Map<Row, ListGroup> {
  const headings = lines.flatMap((line, index) => (line.heading ? { line, next: lines[index + 1] } : []));
  const known = (kind: keyof Meaning): number => headings.filter(({ line }) => line.meaning[kind]).length;
  // In a list by places, "Dad's" is one too.
  const byPlace = known('place') > known('category');
  const groups = new Map<Row, ListGroup>();
  let open: { line: Line; outer: boolean; meaning: Meaning }[] = [];
  for (const { line, next } of headings) {
    const outer = !!next?.heading;
    const isTitle = line === lines[0] && outer;
    const { category, place } = line.meaning;
    const own = { category, place: place || (byPlace && !category && !isTitle ? line.text : '') };
    open = open.filter(above => encloses(above, line, outer));
    const meaning = {
      category: own.category || (open.findLast(above => above.meaning.category)?.meaning.category ?? ''),
      place: own.place || (open.findLast(above => above.meaning.place)?.meaning.place ?? ''),
    };
    open.push({ line, outer, meaning });
    groups.set(line.row, { text: line.text, meaning });
  }
  return groups;
}

/** "STUDIO" holds the groups "Lighting" and "Audio" below it, until a heading like itself follows. */
function encloses(above: { line: Line; outer: boolean }, line: Line, outer: boolean): boolean {
  if (line.indent !== above.line.indent) return line.indent > above.line.indent;
  return above.outer && !outer && styleOf(above.line) !== styleOf(line);
}

const styleOf = ({ mark, capitals, marked }: Line): string => `${mark}|${capitals}|${marked}`;

const share = (lines: Line[], test: (line: Line) => boolean): number =>
  lines.length && lines.filter(test).length / lines.length;

const isUpperCase = (text: string): boolean => text === text.toUpperCase() && text !== text.toLowerCase();
