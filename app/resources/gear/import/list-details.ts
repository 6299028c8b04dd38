/**
 * Finds the details that people write behind the names in a typed list, and gives them columns of their own. A detail
 * has a label ("bought May 2021", "kept in loft"), an arrow or "@" before a place, or stands at the end of most lines.
 */
import { groupBy } from '../../../core/base/text';
import { withoutTrailing } from '../../../formats/bullets';
import { removeDetails } from '../../../formats/line-parts';
import { readListLine } from '../../../formats/list-line';
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { headingKind, namesPurchase } from './headings';
import { isGroupWord } from './list-line-facts';
import { namesPlace } from './place-words';
import { namesProduct } from './product-words';
import { fromData, profile } from './profile';
import { parseDate } from './read-dates';
import { DATE_TARGETS } from './targets';

/** The headings of the columns that are added. */
const HEADS = {
  quantity: 'Quantity',
  value: 'Value',
  category: 'Category',
  serial: 'Serial number',
  location: 'Where',
  purchased: 'Purchased',
  warranty: 'Warranty until',
  lastService: 'Last service',
} as const;

type Detail = keyof typeof HEADS;
type Details = Partial<Record<Detail, string>> & { notes?: string[] };

export function withDetailColumns(rows: Row[]): Row[] {
  const [made, ...lines] = rows;
  if (!made?.made) return rows;
  const found = new Map<Row, Details>();
  const read = (given: Row[], readers: Reader[]): Row[] =>
    given.map(row => {
      if (!isItem(row)) return row;
      const details = found.get(row) ?? {};
      const name = readers.reduce((rest, reader) => reader(rest, details), row.cells[0] ?? '');
      const shorter = { ...row, cells: [name, ...row.cells.slice(1)] };
      found.set(shorter, details);
      return shorter;
    });
  const labelled = withoutDetailLines(read(lines, [labelledDetails, placeBehindArrow, datedEnd]), found);
  const items = labelled.filter(isItem);
  const readers = [labelledGroup(items), endingReader(items)];
  const named = read(labelled, readers).flatMap(row => {
    const details = found.get(row);
    if (!details) return row;
    // What follows a bar is a remark: "Mavic 3 | OP ID GBR-118K".
    const [name = '', ...others] = (row.cells[0] ?? '').split(/ ?\| ?/).filter(Boolean);
    const notes = [...others, ...(details.notes ?? [])].join(', ');
    const isShorter = !!notes || Object.keys(details).length > 0;
    const last = isShorter ? readRest(name, row, made) : { name };
    const finished = { ...row, cells: [last.name, ...row.cells.slice(1)] };
    found.set(finished, { ...last, ...details });
    return notes ? [finished, { n: row.n, cells: [notes], remark: true as const }] : finished;
  });
  return addColumns([made, ...named], [undefined, ...named.map(row => found.get(row))]);
}

/** Adds "Bought: June 2022" on a line of its own to the item above it. */
function withoutDetailLines(rows: Row[], found: Map<Row, Details>): Row[] {
  let details: Details | undefined;
  return rows.filter(row => {
    if (!row.remark) details = found.get(row);
    return !row.remark || !details || !readLabelled(row.cells[0] ?? '', details);
  });
}

/** "Cubo (6) @ office" and "Tripod £300 bought 2021" have their quantity or price at the end only now. */
function readRest(text: string, row: Row, made: Row): Details & { name: string } {
  const { name, quantity, serial, price } = readListLine(text);
  const details = { quantity, serial, value: price };
  const isKnown = (Object.keys(details) as (keyof typeof details)[]).some(
    kind => details[kind] && row.cells[made.cells.indexOf(HEADS[kind])],
  );
  return !name || isKnown ? { name: text } : { name, ...details };
}

/** Takes details out of a name and returns the rest of it. */
type Reader = (name: string, details: Details) => string;

/** Patterns with several wildcards would take too long on longer names. */
const LONGEST_NAME = 200;

const isItem = ({ heading, remark, cells: [name = ''] }: Row): boolean =>
  !heading && !remark && name.length <= LONGEST_NAME && !/\w@\w/.test(name);

function addColumns(rows: Row[], found: (Details | undefined)[]): Row[] {
  const kinds = (Object.keys(HEADS) as Detail[]).filter(kind => found.some(details => details?.[kind]));
  if (!kinds.length) return rows;
  const [head = []] = rows.map(({ cells }) => cells);
  const added = kinds.filter(kind => !head.includes(HEADS[kind]));
  return rows.map((row, index) => {
    const details = index ? found[index] : HEADS;
    const cells = row.cells.map((cell, column) => {
      const kind = kinds.find(known => HEADS[known] === head[column]);
      return cell || (kind && details?.[kind]) || '';
    });
    return { ...row, cells: [...cells, ...added.map(kind => details?.[kind] ?? '')] };
  });
}

/** Makes "Camera 2" the same label as "Camera". */
const withoutNumber = (label: string): string => label.replace(/ \d{1,2}$/, '');

/** Reads the label before each name as its kind or place: "Camera: FX6" and "Van - C-stands". */
function labelledGroup(items: Row[]): Reader {
  const split = (name = ''): string[] => /^([^:]{2,30}?)(?:: | [-–—] )(\S.*)$/.exec(name)?.slice(1) ?? [];
  const labels = items.flatMap(({ cells }) => split(cells[0])[0] ?? []);
  // "Camera - scratched" and "Lens - fine" have no names behind their labels.
  const areNamed =
    items.filter(({ cells }) => namesProduct(split(cells[0])[1] ?? '')).length * 2 > items.length;
  const alike = groupBy(labels, label => label);
  const shared = labels.filter(label => Number(alike.get(label)?.length) > 1).length;
  const kinds = (['category', 'location'] as const).filter(kind => {
    const known = labels.filter(label =>
      kind === 'category' ? standardCategory(withoutNumber(label)) : namesPlace(label),
    );
    return known.length >= 0.8 * items.length;
  });
  const [kind] = kinds;
  return (name, details) => {
    const [label = '', rest = name] = split(name);
    const isKnown = kind === 'category' ? standardCategory(withoutNumber(label)) : namesPlace(label);
    // "Camera bag - black" above "Tripod bag - grey" are bags.
    const isShared = kind === 'location' ? shared * 2 > labels.length : areNamed;
    const isJoined = name.startsWith(`${label}: `) || isShared;
    if (!kind || !isKnown || !isJoined) return name;
    details[kind] = kind === 'category' ? withoutNumber(label) : label;
    return rest;
  };
}

/** What stands before a place: "in the". */
const IN = /(?:in|at|im|bei|dans|en|nel|nella|no|na|op) (?:(?:the|my|der|den|de|la|le|el|het) )?/.source;

/** The ways of putting a detail behind a name: "FX6 (van)", "FX6 - 4011223" and "FX6 in the van". */
const ENDINGS = [
  /^(.*\S) ?\(([^()]+)\)$/,
  /^(.*\S) ?\[([^[\]]+)\]$/,
  /^(.*\S)(?: [-–—·/|] |[,;] )(\S.*)$/,
  new RegExp(`^(.*\\S) ${IN}(\\S.*)$`),
];

/** Reads the ends of the names as a column, if nearly all names have one and its cells are clearly of one kind. */
function endingReader(items: Row[]): Reader {
  for (const ending of ENDINGS) {
    const ends = items.flatMap(({ n, cells }): Row[] => {
      const [, , end] = ending.exec(cells[0] ?? '') ?? [];
      return end ? [{ n, cells: [end] }] : [];
    });
    const kind = fromData(profile(ends, 0));
    // Headings have no such end.
    if (ends.length < 3 || ends.length < 0.5 * items.length) continue;
    if (kind !== 'serial' && kind !== 'location' && kind !== 'category') continue;
    const alike = groupBy(ends, ({ cells: [end = ''] }) => end);
    // "Tripod / fluid head" and "Camera / cage" name parts, and no kinds of kit.
    const areGroups = ends.filter(({ cells: [end = ''] }) => isGroupWord(end)).length * 2 >= ends.length;
    if (kind === 'category' && !areGroups) continue;
    const fits = (end: string): boolean =>
      kind === 'serial' || namesPlace(end) || Number(alike.get(end)?.length) > 1 || !!standardCategory(end);
    return (name, details) => {
      const [, rest = name, end = ''] = ending.exec(name) ?? [];
      if (!end || !fits(end)) return name;
      details[kind] = end;
      return rest;
    };
  }
  return name => name;
}

/** A place behind a sign: "@ studio" and "-> van", but not "@ 50 fps". */
const PLACED = /^(?:@|[-=]>|→) ?(?=[^\s\d£$€])(.*)$/;

/** A place behind a preposition: "in the van". */
const PREPOSED = new RegExp(`^${IN}(\\S.*)$`, 'i');

/** Reads a place that follows a name without a comma: "Tripod @ studio" and "Boom -> van". */
const placeBehindArrow: Reader = (name, details) => {
  const [, rest = name, place] = /^(.*\S) ((?:@|[-=]>|→) ?[^\s\d£$€].*)$/.exec(name) ?? [];
  return place && readLabelled(place, details) ? withoutTrailing(rest, ' ,;|·/–—-') : name;
};

const LONGEST_LABEL = 3;

/** Reads a part of a line that says itself what it is. */
const readLabelled = (part: string, details: Details): boolean =>
  readPlace(part, details) ||
  readPayment(part, details) ||
  readHeaded(part, details) ||
  readYear(part, details);

/** Reads a part that names a place: "@ studio" and "in the van". */
function readPlace(part: string, details: Details): boolean {
  const place = PLACED.exec(part)?.[1] ?? (namesPlace(part) ? PREPOSED.exec(part)?.[1] : undefined);
  if (!place || details.location) return false;
  details.location = place;
  return true;
}

/** Reads a price with its date: "paid £3,200 Jan 2022". */
function readPayment(part: string, details: Details): boolean {
  const [, price, date = ''] = /^(?:\p{L}+ )?([£$€] ?\d[\d.,]*) (?:in |on )?(\S.*)$/u.exec(part) ?? [];
  if (!price || !parseDate(date) || details.value) return false;
  details.value = price;
  details.purchased = date;
  return true;
}

/** "bought May 2021" and "kept in loft" use the same labels as the headings of columns. */
function readHeaded(part: string, details: Details): boolean {
  const words = part.split(/:? /);
  for (let length = Math.min(LONGEST_LABEL, words.length - 1); length > 0; length--) {
    const { kind } = headingKind(words.slice(0, length).join(' ')) ?? {};
    const whole = words.slice(length).join(' ');
    const isDated = DATE_TARGETS.some(target => target === kind);
    // A shop can follow the date: "bought 12.05.2021 at Foto Koch".
    const [value = '', shop] = isDated ? whole.split(/ (?:at|from|bei|von|chez|en|da|bij) /) : [whole];
    const fits = isDated ? !!parseDate(value) : kind === 'location' && namesPlace(value);
    if (!fits || details[kind as Detail]) continue;
    details[kind as Detail] = value;
    if (shop) details.notes = [...(details.notes ?? []), part];
    return true;
  }
  return false;
}

/** "bought 2021" is no date, and goes to the notes. */
function readYear(part: string, details: Details): boolean {
  const isYear = /^\D* \d{4}$/.test(part) && namesPurchase(part);
  if (isYear) details.notes = [...(details.notes ?? []), part];
  return isYear;
}

/** Reads details with a label of their own: "Peli 1510, bought May 2021 (kept in loft)". */
const labelledDetails: Reader = (name, details) => removeDetails(name, part => readLabelled(part, details));

/** Reads a date of purchase that no sign sets apart from the name: "Peli 1510 bought May 2021". */
const datedEnd: Reader = (name, details) => {
  const words = name.split(' ');
  for (let length = 2; length <= 4 && length < words.length; length++) {
    const end = words.slice(-length).join(' ');
    if (headingKind(words.at(-length))?.kind === 'purchased' && readLabelled(end, details))
      return words.slice(0, -length).join(' ');
  }
  return name;
};
