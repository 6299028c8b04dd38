/**
 * What a record's fields have to be for a page to draw them. A copy can come from another program, or be altered by
 * hand: an address that is `null`, or a phone number that is a number, must not keep a whole section from opening.
 *
 * What is left out here is gone at the next save. So a field never changes its kind from one version of the app to the next:
 * devices that are behind would take it away. What needs another kind gets another name.
 */
import { shortHash } from '../base/text';
import { isObject } from '../base/value';
import { canon } from './compare';
import type { ListName, RecordOf } from './model';

type Loose = Record<string, unknown>;

/** A list with only the entries that pass, or itself where all do. */
const only = (value: unknown, passes: (entry: unknown) => boolean): unknown => {
  if (!Array.isArray(value)) return undefined;
  return value.every(passes) ? value : value.filter(passes);
};

const text = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : undefined;

/** What pages take for texts in any line, whatever list it stands in. */
const TEXTS = new Set([
  'name',
  'role',
  'phone',
  'email',
  'text',
  'scene',
  'item',
  'label',
  'stage',
  'date',
  'due',
]);

const inLine = (key: string, value: unknown): unknown =>
  value === null ? undefined : TEXTS.has(key) ? text(value) : value;

/** A line with its texts as texts and without the fields that hold nothing, or itself where all is right. */
function readLine(line: Loose): Loose {
  const fields = Object.entries(line);
  if (fields.every(([key, value]) => inLine(key, value) === value)) return line;
  const read = fields.map(([key, value]) => [key, inLine(key, value)] as const);
  return Object.fromEntries(read.filter(([, value]) => value !== undefined));
}

const linesOf = (value: unknown): Loose[] | undefined => {
  const lines = only(value, isObject) as Loose[] | undefined;
  const read = lines?.map(readLine);
  return read?.every((line, at) => line === lines?.[at]) ? lines : read;
};

/** Each gives the value as it is where it is right, a value that can stand for it, or nothing. */
const KINDS = {
  text,
  amount: (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? value : undefined),
  ids: (value: unknown) => only(value, entry => typeof entry === 'string'),
  /** Where nothing says something: a break without an end is on. */
  spans: (value: unknown) => only(value, isObject),
  lines: linesOf,
  /**
   * Lines that are found again by their id. Without one, a new line would take the place of the first such line. Every
   * device has to give the same.
   */
  named: (value: unknown) => {
    const lines = linesOf(value);
    return lines?.every(({ id }) => id)
      ? lines
      : lines?.map((line, at) => (line.id ? line : { ...line, id: `line-${at}-${shortHash(canon(line))}` }));
  },
  object: (value: unknown) => (isObject(value) ? value : undefined),
};
type Kind = keyof typeof KINDS;

const FIELDS: { [Name in ListName]?: { [Of in Kind]?: (keyof RecordOf<Name>)[] } } = {
  bookings: {
    text: [
      'title',
      'client',
      'type',
      'endDate',
      'status',
      'start',
      'end',
      'venueId',
      'address',
      'breakNote',
      'notes',
    ],
    amount: ['breakMinutes'],
    ids: ['crew', 'kits', 'gear'],
    lines: ['editDays', 'stakeholders'],
    named: ['extraChecks', 'hires', 'rentals', 'shots', 'media', 'deliverables', 'licences'],
    object: ['gearQty', 'checks', 'crewStatus', 'crewCall', 'shotImportReview', 'callSheet', 'shared'],
  },
  crew: {
    text: ['name', 'role', 'phone', 'email', 'rateUnit', 'link', 'notes'],
    amount: ['rate'],
  },
  gear: {
    text: ['name', 'category', 'serial', 'location', 'purchased', 'warranty', 'firmware', 'notes'],
    amount: ['qty', 'value', 'serviceEvery'],
    named: ['log'],
  },
  insurance: {
    text: ['type', 'provider', 'policy', 'renewal', 'phone', 'claims', 'link', 'notes'],
    amount: ['cover', 'premium'],
  },
  kits: {
    text: ['name', 'description', 'notes'],
    ids: ['gear'],
    object: ['gearQty'],
  },
  venues: {
    text: [
      'name',
      'type',
      'address',
      'mapLink',
      'contact',
      'phone',
      'email',
      'rules',
      'permit',
      'permitNotes',
      'access',
      'parking',
      'hospital',
      'power',
      'checked',
      'notes',
    ],
    object: ['perms'],
  },
  shifts: {
    text: ['date', 'kind', 'note'],
    spans: ['breaks'],
  },
  projectTemplates: {
    text: [
      'name',
      'icon',
      'base',
      'start',
      'end',
      'breakNote',
      'notes',
      'shots',
      'cs_generalCall',
      'cs_lunch',
      'cs_wrap',
      'cs_dress',
      'cs_emergency',
      'instructions',
    ],
    amount: ['breakMinutes'],
    ids: ['kits', 'gear', 'crew'],
    lines: ['deliverables', 'schedule'],
    object: ['gearQty'],
  },
};

/** The record as it is, or a copy without what no page could draw. */
export function readable<Name extends ListName>(list: Name, record: RecordOf<Name>): RecordOf<Name> {
  const wrong: Loose = {};
  for (const [kind, keys] of Object.entries(FIELDS[list] ?? {}) as [Kind, (keyof RecordOf<Name>)[]][])
    for (const key of keys) {
      const value = record[key];
      const read = value === undefined ? value : KINDS[kind](value);
      if (read !== value) wrong[key as string] = read;
    }
  if (!Object.keys(wrong).length) return record;
  const fields = Object.entries({ ...record, ...wrong }).filter(([, value]) => value !== undefined);
  return Object.fromEntries(fields) as unknown as RecordOf<Name>;
}
