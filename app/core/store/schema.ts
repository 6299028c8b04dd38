/**
 * The one description of what the database holds. Shaping, merging, deleting, restoring and the timestamps all derive
 * from it, and the compiler reports a list, a setting or a part of a booking that is missing here.
 */
import * as fields from './fields';
import type { Booking, Database, ListName, MoneyDocument, PartName, RecordOf, SettingName } from './model';
import type { Reader } from './readers';

/** How two versions of something merge. */
interface Merging<T> {
  /** Fields that only make sense together. A merge takes them from the same device. */
  together?: readonly (readonly (keyof T & string)[])[];
  /**
   * Objects and lists whose entries merge one by one, like fields: a tick made here must not undo a tick made there. The
   * entries of a list are told apart by their `id`, and texts by themselves. "callSheet/schedule" is such a list inside
   * such an object.
   */
  maps?: readonly PathIn<T>[];
  /** More such lists, whose entries are told apart by other fields: the first of these that is filled in. */
  keys?: { readonly [Path in PathIn<T>]?: readonly string[] };
  /** Fields that merge by timestamps of their own, or not at all. */
  apart?: readonly (keyof T & string)[];
  /**
   * The groups that the previous version of the app merges as one. The first field or entry of each names the group.
   * Devices that still run that version need a joint time for it.
   */
  joint?: readonly (readonly PathIn<T>[])[];
}
type PathIn<T> = (keyof T & string) | `${keyof T & string}/${string}`;

interface PartSchema<Name extends PartName> extends Merging<NonNullable<Booking[Name]>> {
  /** The booking's field that keeps the time of a deletion. */
  goneAt?: keyof Booking & `${Name}GoneAt`;
  /** The booking's field that says which document was deleted then. */
  gone?: keyof Booking & `${Name}Gone`;
  /**
   * What a restore stores if the backup lacks this part. The part has no deletion mark, so only a newer, empty one can
   * remove it from other devices.
   */
  empty?: Booking[Name];
}

const DOCUMENT: Merging<MoneyDocument> = {
  together: [
    ['number', 'firstNumber'],
    ['status', 'sentAt', 'acceptedAt', 'paidAt'],
    ['taxRate', 'taxLabel'],
  ],
  maps: ['payments', 'paymentIds'],
  // The same suggestion added on two devices is one line.
  keys: { lines: ['src', 'id'] },
  apart: ['origin'],
};

/** The parts of a booking that merge by their own timestamp. */
export const PARTS: { readonly [Name in PartName]: PartSchema<Name> } = {
  budget: { empty: { lines: [] }, maps: ['skip'], keys: { lines: ['src', 'id'] } },
  board: { empty: { editedAt: 1 }, maps: ['list', 'cast'] },
  quote: { goneAt: 'quoteGoneAt', gone: 'quoteGone', ...DOCUMENT },
  invoice: { goneAt: 'invoiceGoneAt', gone: 'invoiceGone', ...DOCUMENT },
};
export const PART_NAMES = Object.keys(PARTS) as PartName[];

interface Schema<T> extends Merging<T> {
  /** Checks and repairs a value that is read from outside. Returns undefined if it is unusable. */
  read: Reader;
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

/** Returns groups for `joint` that hold one field each: the previous version of the app merges these lists whole. */
const ALONE = <Path extends string>(...paths: Path[]): [Path][] => paths.map(path => [path]);

/** How equipment merges: `gear` holds the ids of the items, and `gearQty` how many of each. */
const ITEMS = {
  together: [['gear', 'gearQty']],
  maps: ['gear', 'gearQty'],
  joint: [['gear', 'gearQty']],
} as const;

export const LISTS: { readonly [Name in ListName]: ListSchema<RecordOf<Name>> } = {
  bookings: {
    read: fields.booking,
    references: { gear: 'gear', gearQty: 'gear', crew: 'crew', kits: 'kits', venueId: 'venues' },
    together: [
      ['date', 'endDate'],
      ['start', 'end'],
      ['venueId', 'address'],
      ['gear', 'gearQty'],
    ],
    maps: [
      ...(['crew', 'kits', 'gear', 'gearQty', 'checks', 'crewStatus', 'crewCall'] as const),
      ...(['callSheet', 'callSheet/schedule', 'callSheet/include'] as const),
      ...(['extraChecks', 'hires', 'rentals', 'shots', 'media', 'deliverables', 'licences'] as const),
    ],
    keys: { stakeholders: ['name'], editDays: ['date'] },
    joint: [
      ['date', 'endDate', 'start', 'end'],
      ['gear', 'gearQty'],
      ...ALONE('crew', 'kits', 'stakeholders', 'editDays', 'callSheet/include'),
    ],
    apart: PART_NAMES.flatMap(name => [name, PARTS[name].goneAt ?? [], PARTS[name].gone ?? []].flat()),
  },
  crew: { read: fields.crewPerson, together: [['rate', 'rateUnit']] },
  gear: { read: fields.gearItem, maps: ['log'], joint: ALONE('log') },
  insurance: { read: fields.policy },
  kits: {
    read: fields.kit,
    references: { gear: 'gear', gearQty: 'gear' },
    ...ITEMS,
  },
  venues: { read: fields.venue, together: [['address', 'geo', 'mapLink']], maps: ['perms'] },
  shifts: {
    read: fields.shift,
    looseReferences: { bookingId: 'bookings' },
    keys: { breaks: ['start'] },
    joint: [['date', 'start', 'end', 'breaks']],
  },
  projectTemplates: {
    read: fields.projectTemplate,
    together: ITEMS.together,
    maps: [...ITEMS.maps, 'kits', 'crew'],
    keys: { deliverables: ['name'], schedule: ['item'] },
    joint: [...ITEMS.joint, ...ALONE('kits', 'crew', 'deliverables', 'schedule')],
  },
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
    keys: { payMethods: ['type'] },
    joint: ALONE('payMethods'),
  },
  // Two devices that each start the list from the typical rates get the same lines.
  priceList: { read: fields.priceList, keys: { list: ['seed', 'id'] }, joint: [['region', 'list']] },
  templates: { read: fields.templates },
  calSync: { read: fields.calendarLink },
};
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];

/** Names what merges by units: the records of a list, a setting, or a part of a booking. */
export type Described = ListName | SettingName | PartName;

/** What merges need to know, without the types of the fields. */
export interface Grouping {
  together?: readonly (readonly string[])[];
  maps?: readonly string[];
  keys?: { readonly [path: string]: readonly string[] | undefined };
  apart?: readonly string[];
  joint?: readonly (readonly string[])[];
}
export const GROUPINGS: { readonly [Name in Described]: Grouping } = { ...LISTS, ...SETTINGS, ...PARTS };
