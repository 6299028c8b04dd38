/**
 * The one description of what the database holds. Shaping, merging, deleting, restoring and the timestamps all derive
 * from it, and the compiler reports a list, setting or part of a booking that is missing here.
 */
import * as fields from './fields';
import type { Booking, ListName, PartName, RecordOf, SettingName } from './model';
import type { Reader } from './readers';

interface ListSchema<Item> {
  /** Checks and repairs the fields of a record that is read from outside. */
  read: Reader;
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
  },
  crew: { read: fields.crewPerson },
  gear: { read: fields.gearItem },
  insurance: { read: fields.policy },
  kits: { read: fields.kit, references: { gear: 'gear', gearQty: 'gear' } },
  venues: { read: fields.venue },
  shifts: { read: fields.shift, looseReferences: { bookingId: 'bookings' } },
  projectTemplates: { read: fields.projectTemplate },
  myRoles: { read: fields.myRole },
  logs: { read: fields.timecodeLog, references: { bookingId: 'bookings' } },
};
export const ALL_LISTS = Object.keys(LISTS) as ListName[];

interface PartSchema<Name extends PartName> {
  /** The booking's field that keeps the time of a deletion. */
  goneAt?: keyof Booking & `${Name}GoneAt`;
  /** Without a deletion mark, only a newer, empty part can remove the old one from other devices. */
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

/** The settings that are synced with the data, each with a reader that returns undefined for an unusable value. */
export const SETTINGS: { readonly [Name in SettingName]: { read: Reader } } = {
  profile: { read: fields.profile },
  billing: { read: fields.billing },
  priceList: { read: fields.priceList },
  templates: { read: fields.templates },
  calSync: { read: fields.calendarLink },
};
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];
