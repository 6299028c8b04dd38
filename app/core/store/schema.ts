/**
 * The one description of what the database holds. Shaping, merging, deleting, restoring and the timestamps all derive
 * from it, and the compiler reports a list, a setting or a part of a booking that is missing here.
 */
import * as fields from './fields';
import type { Booking, Database, ListName, MoneyDocument, PartName, RecordOf, SettingName } from './model';
import type { Reader } from './readers';

type PathIn<T> = (keyof T & string) | `${keyof T & string}/${string}`;
type ListField<T> = {
  [Field in keyof T]-?: NonNullable<T[Field]> extends readonly unknown[] ? Field & string : never;
}[keyof T];

/** How two versions of something merge. */
interface Merging<T> {
  /** Fields that only make sense together. A merge takes them from the same device. */
  together?: readonly (readonly (keyof T & string)[])[];
  /**
   * Every list, with the field that tells its entries apart: the first of these that is filled in. Texts stand for
   * themselves. The entries merge one by one, like fields: what is added here must not remove what is added there.
   */
  lists: { readonly [Field in Exclude<ListField<T>, 'unreadable'>]: readonly string[] } & {
    readonly [Path in PathIn<T>]?: readonly string[];
  };
  /**
   * Objects whose entries merge one by one too. "callSheet/include" is such an object inside another. All other objects
   * merge as a whole.
   */
  maps?: readonly PathIn<T>[];
  /** Fields that merge by timestamps of their own, or not at all. */
  apart?: readonly (keyof T & string)[];
  /**
   * The groups that the previous version of the app merges as one. The first field or entry of each names the group.
   * Devices that still run that version need a joint time for it.
   */
  joint?: readonly (readonly PathIn<T>[])[];
}

const ID = ['id'];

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
  // The same suggestion added on two devices is one line.
  lists: { lines: ['src', 'id'], payments: ID, paymentIds: ID },
  apart: ['origin'],
};

/** The parts of a booking that merge by their own timestamp. */
export const PARTS: { readonly [Name in PartName]: PartSchema<Name> } = {
  budget: { empty: { lines: [] }, lists: { lines: ['src', 'id'], skip: ID } },
  board: { empty: { editedAt: 1 }, lists: { list: ID, cast: ID } },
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
  maps: ['gearQty'],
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
    lists: {
      crew: ID,
      kits: ID,
      gear: ID,
      stakeholders: ['name'],
      editDays: ['date'],
      extraChecks: ID,
      hires: ID,
      rentals: ID,
      shots: ID,
      media: ID,
      deliverables: ID,
      licences: ID,
      'callSheet/schedule': ID,
    },
    maps: ['gearQty', 'checks', 'crewStatus', 'crewCall', 'callSheet', 'callSheet/include'],
    joint: [
      ['date', 'endDate', 'start', 'end'],
      ['gear', 'gearQty'],
      ...ALONE('crew', 'kits', 'stakeholders', 'editDays', 'callSheet/include'),
    ],
    apart: PART_NAMES.flatMap(name => [name, PARTS[name].goneAt ?? [], PARTS[name].gone ?? []].flat()),
  },
  crew: { read: fields.crewPerson, together: [['rate', 'rateUnit']], lists: {} },
  gear: { read: fields.gearItem, lists: { log: ID }, joint: ALONE('log') },
  insurance: { read: fields.policy, lists: {} },
  kits: {
    read: fields.kit,
    references: { gear: 'gear', gearQty: 'gear' },
    lists: { gear: ID },
    ...ITEMS,
  },
  venues: { read: fields.venue, together: [['address', 'geo', 'mapLink']], lists: {}, maps: ['perms'] },
  shifts: {
    read: fields.shift,
    looseReferences: { bookingId: 'bookings' },
    lists: { breaks: ['start'] },
    joint: [['date', 'start', 'end', 'breaks']],
  },
  projectTemplates: {
    read: fields.projectTemplate,
    ...ITEMS,
    lists: { gear: ID, kits: ID, crew: ID, deliverables: ['name'], schedule: ['item'] },
    joint: [...ITEMS.joint, ...ALONE('kits', 'crew', 'deliverables', 'schedule')],
  },
  myRoles: { read: fields.myRole, lists: {} },
  logs: {
    read: fields.timecodeLog,
    references: { bookingId: 'bookings' },
    together: [
      ['rate', 'sync'],
      ['open', 'openAt', 'openDev'],
    ],
    lists: { notes: ID },
    apart: ['notes', 'script', 'scriptAt', 'dead'],
  },
};
export const ALL_LISTS = Object.keys(LISTS) as ListName[];

/** The settings that are synced with the data. */
export const SETTINGS: { readonly [Name in SettingName]: Schema<Database[Name]> } = {
  profile: { read: fields.profile, lists: {} },
  billing: {
    read: fields.billing,
    together: [
      ['taxLabel', 'taxRate'],
      ['accountName', 'iban', 'bic'],
    ],
    lists: { payMethods: ['type'] },
    joint: ALONE('payMethods'),
  },
  // Two devices that each start the list from the typical rates get the same lines. Prices are plain numbers: neither another
  // region nor another currency sign converts those that the user has set. So they needn't merge together.
  priceList: { read: fields.priceList, lists: { list: ['seed', 'id'] }, joint: [['region', 'list']] },
  templates: { read: fields.templates, lists: {} },
  calSync: { read: fields.calendarLink, lists: {} },
};
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];

/** Names what merges by units: the records of a list, a setting, or a part of a booking. */
export type SchemaName = ListName | SettingName | PartName;

/** What merges need to know, without the types of the fields. */
export interface Grouping {
  together?: readonly (readonly string[])[];
  lists: { readonly [path: string]: readonly string[] | undefined };
  maps?: readonly string[];
  apart?: readonly string[];
  joint?: readonly (readonly string[])[];
}
export const GROUPINGS: { readonly [Name in SchemaName]: Grouping } = { ...LISTS, ...SETTINGS, ...PARTS };
