/**
 * The one description of what the database holds. Shaping, merging, deleting, restoring and the timestamps all derive
 * from it, and the compiler reports a list, a setting or a part of a booking that is missing here.
 */
import { isObject } from '../base/value';
import * as fields from './fields';
import type { Booking, Database, ListName, PartName, RecordOf, SettingName, Stored } from './model';
import type { Reader } from './readers';

interface PartSchema<Name extends PartName> {
  /** The booking's field that keeps the time of a deletion. */
  goneAt?: keyof Booking & `${Name}GoneAt`;
  /**
   * What a restore stores if the backup lacks this part. The part has no deletion mark, so only a newer, empty one can
   * remove it from other devices.
   */
  empty?: Booking[Name];
}

/** The parts of a booking that merge by their own timestamp. */
export const PARTS: { readonly [Name in PartName]: PartSchema<Name> } = {
  budget: { empty: { lines: [] } },
  board: { empty: { editedAt: 1 } },
  quote: { goneAt: 'quoteGoneAt' },
  invoice: { goneAt: 'invoiceGoneAt' },
};
export const PART_NAMES = Object.keys(PARTS) as PartName[];

interface Schema<T> {
  /** Checks and repairs a value that is read from outside. Returns undefined if it is unusable. */
  read: Reader;
  /** Fields that only make sense together. A merge takes them from the same device. */
  together?: readonly (readonly (keyof T & string)[])[];
  /**
   * Objects, and lists of lines with an id, whose entries merge one by one, like fields: a tick made here must not undo a
   * tick made there. "callSheet/schedule" is such a list inside such an object.
   */
  maps?: readonly ((keyof T & string) | `${keyof T & string}/${string}`)[];
  /** Fields that merge by timestamps of their own. */
  apart?: readonly (keyof T & string)[];
}

interface ListSchema<Item> extends Schema<Item> {
  /**
   * The fields that refer to records of another list: an id, a list of ids, or a map with ids as keys. A deleted record
   * disappears from them.
   */
  references?: { readonly [Field in keyof Item]?: ListName };
  /**
   * References that are cleared only on the device that deletes the record. What another device adds offline keeps its
   * id, and is listed as belonging to something deleted.
   */
  looseReferences?: { readonly [Field in keyof Item]?: ListName };
}

export const LISTS: { readonly [Name in ListName]: ListSchema<RecordOf<Name>> } = {
  bookings: {
    read: fields.booking,
    references: { gear: 'gear', gearQty: 'gear', crew: 'crew', kits: 'kits', venueId: 'venues' },
    together: [
      ['date', 'endDate', 'start', 'end'],
      ['venueId', 'address'],
      ['gear', 'gearQty'],
    ],
    maps: [
      ...(['checks', 'crewStatus', 'crewCall', 'callSheet', 'callSheet/schedule'] as const),
      ...(['extraChecks', 'hires', 'rentals', 'shots', 'media', 'deliverables', 'licences'] as const),
    ],
    apart: PART_NAMES.flatMap(name => [name, PARTS[name].goneAt ?? []].flat()),
  },
  crew: { read: fields.crewPerson, together: [['rate', 'rateUnit']] },
  gear: { read: fields.gearItem },
  insurance: { read: fields.policy },
  kits: {
    read: fields.kit,
    references: { gear: 'gear', gearQty: 'gear' },
    together: [['gear', 'gearQty']],
  },
  venues: { read: fields.venue, together: [['address', 'geo', 'mapLink']], maps: ['perms'] },
  shifts: {
    read: fields.shift,
    looseReferences: { bookingId: 'bookings' },
    together: [['date', 'start', 'end', 'breaks']],
  },
  projectTemplates: { read: fields.projectTemplate, together: [['gear', 'gearQty']] },
  myRoles: { read: fields.myRole },
  logs: {
    read: fields.timecodeLog,
    references: { bookingId: 'bookings' },
    together: [
      ['rate', 'sync'],
      ['open', 'openAt', 'openDev'],
    ],
    apart: ['notes', 'script', 'scriptAt', 'dead'],
  },
};
export const ALL_LISTS = Object.keys(LISTS) as ListName[];

/** The settings that are synced with the data. */
export const SETTINGS: { readonly [Name in SettingName]: Schema<Database[Name]> } = {
  profile: { read: fields.profile },
  billing: {
    read: fields.billing,
    together: [
      ['taxLabel', 'taxRate'],
      ['accountName', 'iban', 'bic'],
    ],
  },
  // The region decides the currency of the prices.
  priceList: { read: fields.priceList, together: [['region', 'list']] },
  templates: { read: fields.templates },
  calSync: { read: fields.calendarLink },
};
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];

/** The name of a list, for its records, or of a setting. */
export type Described = ListName | SettingName;

/** What merges need to know about the fields. */
interface Grouping {
  together?: readonly (readonly string[])[];
  maps?: readonly string[];
  apart?: readonly string[];
}
const GROUPINGS: { readonly [Name in Described]: Grouping } = { ...LISTS, ...SETTINGS };

/** A field of a record, or an entry of one of its maps or lists. */
export type FieldPath = readonly [field: string, entry?: string];

/** The entry of a list that stands for the order of its lines. */
export const ORDER = '';

const entriesOf = (value: unknown): string[] =>
  Array.isArray(value)
    ? [...(value as Stored[]).map(line => line.id), ORDER]
    : Object.keys(isObject(value) ? value : {});

/**
 * Groups the fields of some versions of a record or setting: those that belong together, and each other one by itself. A
 * group is named after its first field, or "checks/scout" after the entry of a map. Fields that merge by their own
 * timestamps are left out.
 */
export function groupFields(of: Described, ...versions: object[]): Map<string, readonly FieldPath[]> {
  const { together = [], maps = [], apart = [] } = GROUPINGS[of];
  const groups = new Map<string, readonly FieldPath[]>();
  const addEntry = (map: string, entry: string, value: unknown): void => {
    const path = `${map}/${entry}`;
    if (!maps.includes(path)) groups.set(path, [[map, entry]]);
    else for (const inner of entriesOf(value)) groups.set(`${path}/${inner}`, [[path, inner]]);
  };
  for (const [name, value] of versions.flatMap(version => Object.entries(version) as [string, unknown][])) {
    // In `fieldTimes`, an entry of a map is named by its path.
    const map = maps.findLast(map => name === map || name.startsWith(`${map}/`));
    if (map) {
      if (name !== map) addEntry(map, name.slice(map.length + 1), value);
      else
        for (const entry of entriesOf(value)) addEntry(map, entry, (value as Record<string, unknown>)[entry]);
    } else if (!['id', 'updatedAt', 'fieldTimes', ...apart].includes(name)) {
      const group = together.find(names => names.includes(name)) ?? [name];
      groups.set(
        group[0] ?? name,
        group.map(each => [each]),
      );
    }
  }
  // Put each list's order last: a merge can only apply it once all lines are there.
  for (const field of maps) {
    const order = groups.get(`${field}/${ORDER}`);
    if (groups.delete(`${field}/${ORDER}`) && order) groups.set(`${field}/${ORDER}`, order);
  }
  return groups;
}
