/** Tells the rows that describe items from the headings, group lines and totals between them. */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { filledCells, isNothing, oneLine, plainLetters, wordList } from './cell-text';
import type { Columns } from './columns';
import { headKey, listedHeading } from './headings';
import type { Layout } from './layout';
import { NAME_TARGETS, TARGETS } from './targets';
import { isTotalLine } from './total-lines';

/** What to make of a row that holds only a word for a kind of kit: "Monitor" may be an item or head a group. */
export type LoneChoice = 'auto' | 'headings' | 'items';

export type LeftOut = 'blank' | 'totals' | 'headings' | 'sections' | 'unnamed';

export interface RowKind {
  kind: LeftOut | 'item';
  /** An item's name, or the text under which a skipped heading is reported. */
  text?: string;
  /** Set on a group heading: the category of the items below it, or '' when it names none. */
  group?: string;
  /** Set when the row is one that the `LoneChoice` applies to. */
  loneWord?: string;
}

/** In a typed list these head the lines below them even without a colon. "Tripod" or "Monitor" would be an item. */
const GROUP_WORDS = new Set(
  wordList(
    `camera, cameras, lenses, optics, light, lights, lighting, audio, sound, grip, support, power, media, monitoring, misc,
    accessories, other, kamera, kameras, optik, objektive, licht, beleuchtung, ton, strom, zubehor, sonstiges, optique,
    lumiere, eclairage, son, accessoires, divers, luci, luce, suono, accessori, varie, luz, luces, camara, camaras, iluminacion, sonido,
    accesorios, otros, geluid, verlichting, overig`,
  ),
);

/** "Kit for Wales", "Packliste": the title of a typed list. */
const LIST_TITLE =
  /\b(?:shoot|packing|inventory|inventar|inventario|inventaire|dreh|[a-zäöü]*(?:list|liste|lista|lijst)|(?:kit|gear|bag|equipment) for)\b/i;

/** These are written in capitals anyway, so their capitals don't mark a heading. */
const ACRONYMS = /^(?:leds?|hmi|evf|uavs?|uas|ssds?|dslrs?)$/i;

export function rowClassifier(layout: Layout, columns: Columns, lone: LoneChoice): (row: Row) => RowKind {
  const { head, body, width, list } = layout;
  const isRepeatedHead = repeatedHeadTest(layout);
  const entryType = head?.findIndex(heading => headKey(heading) === 'entry type') ?? -1;
  const nameColumns = NAME_TARGETS.flatMap(target => columns.of(target));

  // A row with a single cell stands out only in a table whose rows usually have more.
  const full = body.filter(row => filledCells(row.cells).length >= 2);
  const dense = width >= 3 && full.length >= 0.3 * body.length;
  const onlyCell = ({ cells }: Row): string =>
    dense && filledCells(cells).length === 1 ? oneLine(cells.find(Boolean)) : '';
  const loneName = (row: Row): string =>
    nameColumns.some(column => row.cells[column]) && !isNothing(onlyCell(row)) ? onlyCell(row) : '';
  const plainGroups = headPlainGroups(body, full, loneName);
  const capitals = areMostlyCapitals(full.slice(0, 100).map(columns.name));
  const typedGroups = list ? findTypedGroups(body) : new Set<Row>();
  const loneWordOf = (row: Row): string => {
    if (typedGroups.has(row)) return oneLine(row.cells[0]);
    const text = loneName(row);
    const isGroup = standardCategory(text) || plainGroups || (!capitals && isWrittenAsHeading(text));
    return isGroup || isJointCategory(text) ? text : '';
  };

  // A list that opens with a plain "Cameras" writes its other group headings plainly too.
  const lastTitle = (dense && !head && layout.above.at(-1)?.text) || '';
  const opener = (body[0] && loneWordOf(body[0])) || (standardCategory(lastTitle) && lastTitle);
  const plainOpener = list || plainGroups || (!!opener && !isWrittenAsHeading(opener));
  const headsGroup = (word: string): boolean =>
    lone === 'auto'
      ? !columns.of('category').length && (plainOpener || isWrittenAsHeading(word) || isJointCategory(word))
      : lone === 'headings';

  return row => {
    const [first, second] = filledCells(row.cells);
    if (!first) return { kind: 'blank' };
    if (isRepeatedHead(row)) return { kind: 'headings' };
    if (row.heading) return groupHeading(oneLine(first));
    if (list && row === body[0] && !second && isListTitle(oneLine(first), row, body[1], typedGroups))
      return { kind: 'headings', text: oneLine(first) };

    const name = columns.name(row);
    if (row.cells[entryType]?.trim().toLowerCase() === 'folder')
      return { kind: 'sections', text: name || oneLine(first) };
    if (isTotalLine(row, name, columns)) return { kind: 'totals' };

    const loneWord = loneWordOf(row);
    if (loneWord)
      return headsGroup(loneWord)
        ? { ...groupHeading(loneWord), loneWord }
        : { kind: 'item', text: name, loneWord };
    if (name) return { kind: 'item', text: name };
    if (onlyCell(row)) return groupHeading(onlyCell(row));
    const hasDetails = TARGETS.some(
      ([target]) => target && columns.of(target).some(column => !isNothing(row.cells[column])),
    );
    return { kind: hasDetails ? 'unnamed' : 'blank' };
  };
}

/** "Lighting & Grip" names two kinds of kit, so it isn't an item. */
function isJointCategory(text: string): boolean {
  const parts = text.split(/\s*[&+/,]\s*|\s+(?:and|und|et|y|e|en)\s+/i);
  return parts.length > 1 && parts.every(standardCategory);
}

const areMostlyCapitals = (names: string[]): boolean =>
  names.filter(name => name === name.toUpperCase()).length * 2 > names.length;

/** A table whose first row and some others hold only a name, while all the rest are filled in, is written in groups. */
function headPlainGroups(body: Row[], full: Row[], loneName: (row: Row) => string): boolean {
  const lone = body.flatMap((row, index) => (loneName(row) ? index : []));
  const alwaysFilled = (full[0]?.cells ?? []).filter((_, column) => full.every(({ cells }) => cells[column]));
  return (
    lone[0] === 0 &&
    lone.length > 1 &&
    alwaysFilled.length >= 3 &&
    lone.every(index => filledCells(body[index + 1]?.cells ?? []).length > 1)
  );
}

/** In a typed list, "Sound" heads the lines below it unless they are as vague. */
function findTypedGroups(body: Row[]): Set<Row> {
  const text = (row: Row | undefined): string =>
    row && !row.heading && filledCells(row.cells).length === 1 ? oneLine(row.cells[0]) : '';
  return new Set(
    body.filter((row, index) => {
      const next = body[index + 1];
      return (
        GROUP_WORDS.has(plainLetters(text(row))) && next && !next.heading && !standardCategory(text(next))
      );
    }),
  );
}

function isListTitle(text: string, row: Row, next: Row | undefined, groups: Set<Row>): boolean {
  if (listedHeading(text)?.kind === 'name') return true;
  const beforeGroup = !!next && (!!next.heading || groups.has(next));
  const beforeGap = !!next && next.n > row.n + 1;
  return LIST_TITLE.test(text) ? beforeGroup || beforeGap : beforeGroup && beforeGap && !/\d/.test(text);
}

const groupHeading = (text: string): RowKind => ({ kind: 'sections', text, group: standardCategory(text) });

const isWrittenAsHeading = (text: string): boolean =>
  /[:：]$/.test(text) || (text === text.toUpperCase() && text !== text.toLowerCase() && !ACRONYMS.test(text));

/** Lists that were made for printing repeat their heading row on every page. */
function repeatedHeadTest({ head, width }: Layout): (row: Row) => boolean {
  if (!head) return () => false;
  // Text without Latin letters has an empty key. Comparing those would drop every row of a Japanese list.
  const keyOf = (cell: string): string => headKey(cell) || oneLine(cell);
  const keys = head.map(keyOf);
  return ({ cells }) =>
    cells.every((cell, column) => !cell || keyOf(cell) === keys[column]) &&
    filledCells(cells).length >= Math.min(width, 2);
}
