/** Normalises every copy that enters the store, so that a damaged entry can't break a page or a merge. */
import { isObject } from '../base/value';
import { readable, readableBilling, readablePriceList, readableProfile } from './fields';
import {
  blank,
  type Booking,
  type Database,
  type Draft,
  type Hire,
  type ListName,
  type LogNote,
  type RecordOf,
  type Rental,
  type Stored,
  type TimecodeLog,
} from './model';

/** How long deletion marks are kept. A device that was off for most of a year must not bring deleted records back. */
export const MARKS_KEPT = 3 * 365 * 86_400_000;

type Loose = Record<string, unknown>;

export const isRecord = (value: unknown): value is Stored =>
  isObject(value) && typeof value.id === 'string' && value.id !== '';

export const records = <T extends Stored>(value: unknown): T[] =>
  Array.isArray(value) ? (value.filter(isRecord) as T[]) : [];

/** Reads a stored timestamp. Returns 0 if it is missing or not a number. */
export const time = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};

/** Returns when a note was last edited or, if it never was, when it was created. */
export function noteTime(note: LogNote): number {
  const made = note.upd ? 0 : new Date(note.at ?? 0).getTime();
  return time(note.upd) || time(made);
}

const isOldRental = (hire: unknown): hire is Rental =>
  isObject(hire) && !hire.name && ['item', 'from', 'cost'].some(key => hire[key] != null);

/**
 * Moves rented equipment from `hires`, where older versions kept it, to `rentals`. Returns the same object if
 * there is none.
 */
export function migrateBooking(booking: Booking): Booking {
  if (!isObject(booking) || !Array.isArray(booking.hires)) return booking;
  const moved = (booking.hires as (Hire | Rental)[]).filter(isOldRental);
  if (!moved.length) return booking;
  const rentals = Array.isArray(booking.rentals) ? booking.rentals : [];
  const there = new Set(rentals.filter(isObject).map(rental => rental.id));
  return {
    ...booking,
    hires: booking.hires.filter(hire => !isOldRental(hire)),
    rentals: [...rentals, ...moved.filter(rental => !rental.id || !there.has(rental.id))],
  };
}

/** Applies `migrateBooking` in place. */
export function splitHires(booking: Draft<Booking>): Booking {
  const moved = migrateBooking(booking);
  if (moved !== booking) Object.assign(booking, { hires: moved.hires, rentals: moved.rentals });
  return booking;
}

function shapeLog(log: TimecodeLog): TimecodeLog {
  const imported = log.script ? Date.parse(String(log.script.imported)) || 1 : 0;
  const script = log.script && { ...log.script, paras: log.script.paras ?? [] };
  return {
    ...log,
    notes: records(log.notes),
    scriptAt: time(log.scriptAt) || imported,
    ...(script && { script }),
  };
}

/** Returns the valid deletion marks that are younger than `MARKS_KEPT`. */
export const unexpiredMarks = (marks: unknown): Record<string, number> => {
  if (!isObject(marks)) return {};
  const oldest = Date.now() - MARKS_KEPT;
  return Object.fromEntries(
    Object.entries(marks).filter(
      (mark): mark is [string, number] => typeof mark[1] === 'number' && mark[1] > oldest,
    ),
  );
};

const isZone = (value: unknown): value is Database['calSync']['zone'] =>
  isObject(value) && typeof value.name === 'string';

const readableRecords = <Name extends ListName>(list: Name, value: unknown): RecordOf<Name>[] =>
  records<RecordOf<Name>>(value).map(record => readable(list, record));

/** Fills in missing keys and repairs invalid values. Unknown keys and all timestamps are left as they are. */
export function normalise(copy: object): Database {
  const base = blank();
  const from = copy as Loose;
  const orBlank = <T>(value: unknown, otherwise: T): T => (isObject(value) ? (value as T) : otherwise);
  const { zone, ...calendar } = orBlank<Loose>(from.calSync, {});
  const events = Object.entries(orBlank<Database['calSync']['events']>(calendar.events, {}));
  return {
    ...base,
    ...from,
    version: (from.version as number | undefined) ?? base.version,
    updatedAt: (from.updatedAt as number | undefined) ?? base.updatedAt,
    profile: { ...base.profile, ...readableProfile(from.profile) },
    bookings: records<Booking>(from.bookings)
      .filter(booking => typeof booking.date === 'string')
      .map(booking => migrateBooking(readable('bookings', booking))),
    crew: readableRecords('crew', from.crew),
    gear: readableRecords('gear', from.gear),
    insurance: readableRecords('insurance', from.insurance),
    kits: readableRecords('kits', from.kits),
    venues: readableRecords('venues', from.venues),
    logs: readableRecords('logs', from.logs).map(shapeLog),
    shifts: readableRecords('shifts', from.shifts),
    deleted: unexpiredMarks(from.deleted),
    calSync: {
      ...base.calSync,
      ...calendar,
      ...(isZone(zone) && { zone }),
      events: Object.fromEntries(events.filter(([, entry]) => isObject(entry))),
    },
    templates: orBlank(from.templates, base.templates),
    projectTemplates: readableRecords('projectTemplates', from.projectTemplates),
    billing: readableBilling(from.billing) ?? base.billing,
    priceList: readablePriceList(from.priceList) ?? base.priceList,
    myRoles: (Array.isArray(from.myRoles) ? from.myRoles : []).filter(
      (role): role is Database['myRoles'][number] =>
        isObject(role) && typeof role.id === 'string' && typeof role.name === 'string' && !!role.name.trim(),
    ),
  };
}
