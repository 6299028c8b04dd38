/**
 * Finds the details that people write behind the names in a typed list, and gives them columns of their own. A detail
 * has a label ("bought May 2021", "kept in loft"), an arrow or "@" before a place, or stands at the end of most lines.
 */
import type { Row } from '../../../formats/table';
import { standardCategory } from './category-words';
import { headingKind, type HeadingKind } from './headings';
import { placeIn } from './place-words';
import { fromData, profile } from './profile';
import { parseDate } from './read-dates';

/** The headings of the columns that are added. */
const HEADS = {
  category: 'Category',
  serial: 'Serial number',
  location: 'Where',
  purchased: 'Purchased',
  warranty: 'Warranty until',
  lastService: 'Last service',
} as const;

type Detail = keyof typeof HEADS;
type Details = Partial<Record<Detail, string>>;

export function withDetailColumns(rows: Row[]): Row[] {
  const [made, ...lines] = rows;
  if (!made?.made) return rows;
  const items = lines.filter(isItem);
  const readers = [labelledCategory(items), endingReader(items), placeBehindArrow, labelledDetails];
  const found = new Map<Row, Details>();
  const named = lines.map(row => {
    if (!isItem(row)) return row;
    const details: Details = {};
    let [name = ''] = row.cells;
    for (const read of readers) name = read(name, details);
    found.set(row, details);
    return { ...row, cells: [name, ...row.cells.slice(1)] };
  });
  return addColumns(
    [made, ...named],
    [made, ...lines].map(row => found.get(row)),
  );
}

/** Takes details out of a name and returns the rest of it. */
type Reader = (name: string, details: Details) => string;

const isItem = ({ heading, remark }: Row): boolean => !heading && !remark;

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

/** "Camera: FX6", "Lens: 24-70", "Mic: NTG5". */
function labelledCategory(items: Row[]): Reader {
  const split = (name: string): string[] => /^([^:]{2,30}): (\S.*)$/.exec(name)?.slice(1) ?? [];
  const known = items.filter(({ cells }) => standardCategory(split(cells[0] ?? '')[0] ?? ''));
  if (known.length < 3 || known.length < 0.8 * items.length) return name => name;
  return (name, details) => {
    const [label = '', rest = name] = split(name);
    if (!standardCategory(label)) return name;
    details.category = label;
    return rest;
  };
}

/** "FX6 (van)", "FX6 - 4011223" and "FX6 in the van". */
const ENDINGS = [
  /^(.*\S) ?\(([^()]+)\)$/,
  /^(.*\S) [-–—] (\S.*)$/,
  /^(.*\S) (?:in|at|im|bei|dans|en|nel|nella|no|na) (?:the |my |der |den |de |la |le |el |het )?(\S.*)$/,
];

/** Reads the ends of the names as a column, if nearly all names have one and its cells are clearly of one kind. */
function endingReader(items: Row[]): Reader {
  for (const ending of ENDINGS) {
    const ends = items.flatMap(({ n, cells }): Row[] => {
      const [, , end] = ending.exec(cells[0] ?? '') ?? [];
      return end ? [{ n, cells: [end] }] : [];
    });
    const kind = fromData(profile(ends, 0));
    if (ends.length < 3 || ends.length < 0.8 * items.length) continue;
    if (kind === 'serial' || kind === 'location' || kind === 'category')
      return (name, details) => {
        const [, rest = name, end] = ending.exec(name) ?? [];
        if (end) details[kind] = end;
        return rest;
      };
  }
  return name => name;
}

/** "Tripod @ studio" and "Boom -> van", but not "Camera @ 50 fps". */
const placeBehindArrow: Reader = (name, details) => {
  const [, rest = name, place] = /^(.*\S) (?:@|[-=]>|→) ?([^\d£$€].*)$/.exec(name) ?? [];
  if (place) details.location = place;
  return rest;
};

const DATED: readonly HeadingKind[] = ['purchased', 'warranty', 'lastService'];
const LONGEST_LABEL = 3;

/** "Peli 1510, bought May 2021" and "Slider (kept in loft)" use the same labels as the headings of columns. */
const labelledDetails: Reader = (name, details) =>
  name.replace(
    /(?: ?[,;]| [-–—]) ([^,;()]+)(?=$|[,;(]| [-–—] )| ?\(([^()]+)\)/g,
    (whole, part?: string, inBrackets?: string) => {
      const words = (part ?? inBrackets ?? '').trim().split(' ');
      for (let length = Math.min(LONGEST_LABEL, words.length - 1); length > 0; length--) {
        const { kind, rank = 0 } = headingKind(words.slice(0, length).join(' ')) ?? {};
        const value = words.slice(length).join(' ');
        const fits =
          kind && DATED.includes(kind) ? !!parseDate(value) : kind === 'location' && !rank && placeIn(value);
        if (!fits || details[kind as Detail]) continue;
        details[kind as Detail] = value;
        return '';
      }
      return whole;
    },
  );
