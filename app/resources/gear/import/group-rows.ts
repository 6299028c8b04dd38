/** Finds the rows that head a group of items: "LIGHTING & GRIP" in a table, or "Sound" in a typed list. */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { filledCells, isNothing, oneLine, plainLetters, wordList } from './cell-text';
import type { Columns } from './columns';
import { listedHeading } from './headings';
import type { Layout } from './layout';
import { NAME_TARGETS } from './targets';

interface GroupRows {
  /** The text of a row that stands out because its other cells are empty, or ''. */
  onlyCell(row: Row): string;
  /** The text of a row that holds only a name, if that name could also head a group. Otherwise ''. */
  nameOf(row: Row): string;
  /** Whether such a row heads a group, judging by how the list is written. */
  heads(row: Row): boolean;
  /** Whether the first line of a typed list is its title. */
  isTitle(row: Row): boolean;
}

/** In a typed list these head the lines below them even without a colon. "Tripod" or "Monitor" would be an item. */
const GROUP_WORDS = new Set(
  wordList(
    `video, photo, foto, image, bild, beeld, imagen, camera, cameras, lenses, optics, light, lights, lighting, audio, sound, grip, support, power, media, monitoring, misc,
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

export function findGroupRows(layout: Layout, columns: Columns): GroupRows {
  return layout.list ? inTypedList(layout.body) : inTable(layout, columns);
}

function inTable({ head, body, width, above }: Layout, columns: Columns): GroupRows {
  // A row with a single cell stands out only in a table whose rows usually have more.
  const full = body.filter(row => filledCells(row.cells).length >= 2);
  const dense = width >= 3 && full.length >= 0.3 * body.length;
  const onlyCell = ({ cells }: Row): string =>
    dense && filledCells(cells).length === 1 ? oneLine(cells.find(Boolean)) : '';

  const nameColumns = NAME_TARGETS.flatMap(target => columns.of(target));
  const onlyName = (row: Row): string =>
    nameColumns.some(column => row.cells[column]) && !isNothing(onlyCell(row)) ? onlyCell(row) : '';
  const names = body.map(onlyName).filter(Boolean);
  const allCapitals = names.filter(isWrittenAsHeading).length > 1 && names.every(isUpperCase);
  const plainNames = opensWithGroup(body, full, onlyName);
  const namesInCapitals =
    full.slice(0, 100).filter(row => isUpperCase(columns.name(row))).length * 2 > full.length;

  const nameOf = (row: Row): string => {
    const name = onlyName(row);
    const isTitle =
      !namesInCapitals && isWrittenAsHeading(name) && (allCapitals || /\s/.test(name)) && !/\d/.test(name);
    return standardCategory(name) || plainNames || isTitle || isJointCategory(name) ? name : '';
  };
  // A list that opens with a plain "Cameras" writes its other group headings plainly too.
  const lastTitle = (dense && !head && above.at(-1)?.text) || '';
  const opener = (body[0] && nameOf(body[0])) || (standardCategory(lastTitle) && lastTitle);
  const plain = plainNames || allCapitals || (!!opener && !isWrittenAsHeading(opener));
  return {
    onlyCell,
    nameOf,
    heads: row => plain || isWrittenAsHeading(nameOf(row)) || isJointCategory(nameOf(row)),
    isTitle: () => false,
  };
}

/** A table whose first row and some others hold only a name, while all the rest are filled in, is written in groups. */
function opensWithGroup(body: Row[], full: Row[], onlyName: (row: Row) => string): boolean {
  const lone = body.flatMap((row, index) => (onlyName(row) ? index : []));
  const alwaysFilled = (full[0]?.cells ?? []).filter((_, column) => full.every(({ cells }) => cells[column]));
  return (
    lone[0] === 0 &&
    lone.length > 1 &&
    alwaysFilled.length >= 3 &&
    lone.every(index => filledCells(body[index + 1]?.cells ?? []).length > 1)
  );
}

function inTypedList(body: Row[]): GroupRows {
  const nameOnly = (row: Row | undefined): string =>
    row && !row.heading && filledCells(row.cells).length === 1 ? oneLine(row.cells[0]) : '';
  // A list that opens with "OFFICE" writes its other headings in capitals too.
  const capitals = body.filter(row => isWrittenAsHeading(nameOnly(row)) && !/\d/.test(nameOnly(row)));
  const inCapitals = capitals.length > 1 && capitals.length * 3 <= body.length && capitals[0] === body[0];
  // "Sound" heads the lines below it, unless they are as vague.
  const groups = new Set(
    body.filter((row, index) => {
      const name = nameOnly(row);
      const next = body[index + 1];
      if (inCapitals && capitals.includes(row)) return true;
      const isGroup =
        GROUP_WORDS.has(plainLetters(name)) || (isWrittenAsHeading(name) && standardCategory(name));
      return isGroup && next && !next.heading && !standardCategory(nameOnly(next));
    }),
  );
  return {
    onlyCell: () => '',
    nameOf: row => (groups.has(row) ? nameOnly(row) : ''),
    heads: row => groups.has(row),
    isTitle(row) {
      const title = nameOnly(row);
      const next = body[1];
      if (!title || row !== body[0]) return false;
      if (listedHeading(title)?.kind === 'name') return true;
      const beforeGroup = !!next && (!!next.heading || groups.has(next));
      const beforeGap = !!next && next.n > row.n + 1;
      return LIST_TITLE.test(title)
        ? beforeGroup || beforeGap
        : beforeGroup && beforeGap && !/\d/.test(title);
    },
  };
}

/** "Lighting & Grip" names two kinds of kit, so it isn't an item. */
function isJointCategory(text: string): boolean {
  const parts = text.split(/\s*[&+/,]\s*|\s+(?:and|und|et|y|e|en)\s+/i);
  return parts.length > 1 && parts.every(standardCategory);
}

const isUpperCase = (text: string): boolean => text === text.toUpperCase() && text !== text.toLowerCase();

const isWrittenAsHeading = (text: string): boolean =>
  /[:：]$/.test(text) || (isUpperCase(text) && !ACRONYMS.test(text));
