/** The form in which equipment arrives from outside, whether from a spreadsheet or a shared link. */
import type { GearItem } from '../../../core/store/model';
import { isNothing } from './cell-text';

/**
 * The fields that describe an item. They can be imported, and are sent with shared equipment lists, so add nothing private.
 * An item's service log and its `shared` mark are never imported.
 */
export const GEAR_FIELDS = [
  'name',
  'category',
  'serial',
  'location',
  'qty',
  'value',
  'purchased',
  'warranty',
  'serviceEvery',
  'firmware',
  'notes',
] as const;

export type GearFields = Pick<GearItem, (typeof GEAR_FIELDS)[number]>;

/** A missing field means that the source says nothing about it, so an update keeps the owned value. */
export interface IncomingItem extends GearFields {
  name: string;
  /** Becomes an entry in the service log. Only lists have it. */
  lastService?: string;
  /** The item's id on the sender's device. Only links have it. */
  ref?: string;
}

export interface IncomingKit {
  /** The kit's id on the sender's device. */
  ref?: string;
  name: string;
  description?: string;
  notes?: string;
  /** Each item is named by its index in the plan's `rows`. */
  items: [row: number, qty: number][];
}

/** Maximum lengths of the text that is taken from a list. */
export const CAPS = { name: 200, category: 60, serial: 80, location: 120, firmware: 60, notes: 2000 };

/** Placeholders typed instead of a serial number, such as "various". Items that share one are not duplicates. */
const NO_SERIAL =
  /^(?:s\/n|n\/d|k\.? ?a\.?|n\.?v\.?t\.?|n\.?[cd]\.?|various|multiple|div(?:ers|erse|\.)?|vari[oa]s|keine|ohne|aucun|sans|n[ée]ant|geen|nessuno|ninguno)$/i;

const LABEL = 's\\/?n|serial(?: (?:no|number))?|serien-?(?:nr|nummer)';
const SERIAL_LABEL = new RegExp(`^(?:${LABEL})[.:# ]+(?=\\S*\\d)`, 'i');
const LABEL_IN_KEY = new RegExp(`^\\s*(?:${LABEL})(?:[.:#\\s-]+(?=\\S*\\d)|(?=\\d))`, 'i');

/** Reads "S/N: 4012211" in a cell as "4012211". */
export const withoutSerialLabel = (text: string): string => text.replace(SERIAL_LABEL, '');

export const isNoSerial = (text: string): boolean => NO_SERIAL.test(text.trim());

/**
 * Two serial numbers are equal when their keys are: "SN 10-01" and "1001" are. An empty key, also that of "N/A", matches
 * nothing.
 */
export const serialKey = (serial: string | null | undefined): string =>
  !serial || isNothing(serial) || isNoSerial(serial)
    ? ''
    : serial.replace(LABEL_IN_KEY, '').toUpperCase().replace(/[\s-]/g, '');
