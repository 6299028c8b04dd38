/**
 * Merges two copies of the database by timestamp: record by record and, inside bookings and timecode logs, part by
 * part. The result has the same content on every device.
 *
 * `local` is this window's copy. Unchanged records keep their identity, which makes "nothing changed" cheap to
 * detect.
 */
import { by } from '../base/text';
import { canon, same } from './compare';
import { withMissedPayments } from './merge-payments';
import {
  ALL_LISTS,
  blank,
  RECORD_LISTS,
  type Booking,
  type CalendarEntry,
  type CalendarLink,
  type Database,
  type ListName,
  type LogNote,
  type Stored,
  type TimecodeLog,
} from './model';
import { noteTime, time } from './shape';

type Marks = Record<string, number>;
/** A merged copy while it is being assembled. Its records are shared with the inputs, so they stay read-only. */
type Merged = { -readonly [Key in keyof Database]: Database[Key] };
type Timed = { updatedAt?: number };

const ts = (record: Timed | null | undefined): number => time(record?.updatedAt);

/** Returns whether `y` wins over `x`. Equal timestamps are decided by canonical JSON, so that all devices agree. */
function later<T>(
  x: T,
  y: T,
  atX: number,
  atY: number,
  view: (version: T) => unknown = version => version,
): boolean {
  if (atX !== atY) return atY > atX;
  const [seenX, seenY] = [view(x), view(y)];
  return !same(seenX, seenY) && canon(seenY) > canon(seenX);
}

const newer = <T extends Timed>(x: T, y: T): T => (later(x, y, ts(x), ts(y)) ? y : x);

/** Returns the timestamp of an id's deletion mark, or 0 if there is none. */
const markOf = (marks: Marks | undefined, id: string): number =>
  marks && Object.hasOwn(marks, id) ? time(marks[id]) : 0;

function mergeList<T extends Stored>(
  local: readonly T[],
  remote: readonly T[],
  markedAt: (id: string) => number,
  merge: (x: T, y: T) => T,
  at: (record: T) => number = ts,
): T[] {
  const merged = new Map(local.map(record => [record.id, record]));
  for (const record of remote) {
    const here = merged.get(record.id);
    merged.set(record.id, here ? merge(here, record) : record);
  }
  return [...merged.values()].filter(record => markedAt(record.id) <= at(record));
}

/** Returns the union of two maps, calling `merge` for keys that are in both. */
function joinMaps<T>(
  a: Record<string, T>,
  b: Record<string, T>,
  merge: (x: T, y: T) => T,
): Record<string, T> {
  const joined = new Map(Object.entries(a));
  for (const [key, entry] of Object.entries(b)) {
    const here = joined.get(key);
    joined.set(key, here === undefined ? entry : merge(here, entry));
  }
  return Object.fromEntries(joined);
}

const laterMark = (x: number, y: number): number => (time(y) > time(x) ? y : x);

// ---- Bookings ----

const DOCUMENTS = [
  ['quote', 'quoteGoneAt'],
  ['invoice', 'invoiceGoneAt'],
] as const;

export function mergeBooking(x: Booking, y: Booking): Booking {
  // Two devices that each apply a calendar edit to the same version of a booking produce the same `updatedAt`. In that
  // case the later calendar edit (`pulledAt`) wins.
  const field = ts(x) === ts(y) ? 'pulledAt' : 'updatedAt';
  const base = later(x, y, time(x[field]), time(y[field])) ? y : x;
  const other = base === x ? y : x;
  const merged = { ...base };
  if (ts(other.budget) > ts(base.budget)) merged.budget = other.budget;
  if (ts(other.board) > ts(base.board)) merged.board = other.board;

  for (const [document, gone] of DOCUMENTS) {
    const docAt = (booking: Booking): number =>
      booking[document] ? ts(booking[document]) : time(booking[gone]);
    if (docAt(other) <= docAt(base)) continue;
    delete merged[document];
    delete merged[gone];
    if (other[document]) merged[document] = other[document];
    else merged[gone] = other[gone];
    // Make the result newer than both inputs, so that every device adopts it.
    merged.updatedAt = Math.max(ts(x), ts(y)) + 1;
  }

  const loser = merged.invoice === base.invoice ? other.invoice : base.invoice;
  const invoice = merged.invoice && loser ? withMissedPayments(merged.invoice, loser) : merged.invoice;
  if (invoice !== merged.invoice) Object.assign(merged, { invoice, updatedAt: Math.max(ts(x), ts(y)) + 1 });

  // Keep track of the strips that a shared link created on either device.
  const rows = base.shared?.rows;
  const strips = listOf(rows?.strips);
  const more = listOf(other.shared?.rows?.strips).filter(id => !strips.includes(id));
  if (rows && more.length)
    merged.shared = { ...base.shared, rows: { ...rows, strips: [...strips, ...more] } };
  return same(merged, base) ? base : merged;
}

const listOf = (value: readonly string[] | undefined): readonly string[] =>
  Array.isArray(value) ? value : [];

// ---- Timecode logs ----

const mergeNote = (x: LogNote, y: LogNote): LogNote => (later(x, y, noteTime(x), noteTime(y)) ? y : x);

const byId = <T extends { id: string }>(list: readonly T[] | undefined): T[] =>
  [...(list ?? [])].sort(by(record => record.id));

/** Sorts the notes for comparison, because their order has no meaning. */
const ordered = (log: TimecodeLog): TimecodeLog => ({ ...log, notes: byId(log.notes) });

const ownFields = ({ notes, script, dead, ...rest }: TimecodeLog): unknown => rest;

/** @param marks the database's deletion marks, which apply to notes too */
export function mergeLog(a: TimecodeLog, b: TimecodeLog, marks: Marks): TimecodeLog {
  const markedAt = (id: string): number =>
    Math.max(markOf(marks, id), markOf(a.dead, id), markOf(b.dead, id));
  const notes = mergeList(a.notes, b.notes, markedAt, mergeNote, noteTime);
  if (notes.length === a.notes.length && same(ordered(a), ordered(b))) return a;

  const dead = Object.keys({ ...a.dead, ...b.dead }).map(id => [id, markedAt(id)]);
  const newScript = later(a, b, time(a.scriptAt), time(b.scriptAt), log => log.script ?? null);
  const [first, second] = newScript ? [b, a] : [a, b];
  return {
    ...(later(a, b, ts(a), ts(b), ownFields) ? b : a),
    notes,
    // The device link sends logs without a `script` key. That must not delete the script.
    script: ('script' in first ? first.script : second.script) ?? null,
    scriptAt: Math.max(time(a.scriptAt), time(b.scriptAt)),
    dead: Object.fromEntries(dead),
  };
}

// ---- The calendar link ----

function mergeEvent(x: CalendarEntry, y: CalendarEntry): CalendarEntry {
  const field = time(x.at) === time(y.at) ? 'seen' : 'at';
  return later(x, y, time(x[field]), time(y[field])) ? y : x;
}

function mergeCalendar(a: CalendarLink, b: CalendarLink): CalendarLink {
  const own = ({ events, zone, ...rest }: CalendarLink): unknown => rest;
  const base = later(a, b, ts(a), ts(b), own) ? b : a;
  const zone = a.zone && b.zone ? newer(a.zone, b.zone) : a.zone || b.zone;
  return { ...base, ...(zone && { zone }), events: joinMaps(a.events, b.events, mergeEvent) };
}

// ---- References to deleted records ----

type IsGone = (id: string) => boolean;

const without = (ids: readonly string[] | undefined, gone: IsGone): typeof ids =>
  Array.isArray(ids) && ids.some(gone) ? ids.filter(id => !gone(id)) : ids;

const withoutKeys = (map: Record<string, number> | undefined, gone: IsGone): typeof map =>
  map && Object.keys(map).some(gone)
    ? Object.fromEntries(Object.entries(map).filter(([id]) => !gone(id)))
    : map;

const unless = (gone: IsGone, id: string | undefined): string | undefined =>
  id !== undefined && gone(id) ? undefined : id;

/** Returns a copy with the given fields replaced (removed if undefined), or the same record if none differs. */
function withFields<T extends object>(record: T, fields: Partial<T>): T {
  const changed = (Object.keys(fields) as (keyof T)[]).filter(key => record[key] !== fields[key]);
  if (!changed.length) return record;
  const copy = { ...record };
  for (const key of changed)
    if (fields[key] === undefined) delete copy[key];
    else copy[key] = fields[key];
  return copy;
}

/** Removes references to deleted records, without changing any timestamp. */
function dropReferences(merged: Merged): void {
  const goneFrom = (list: ListName): IsGone => {
    const there = new Set(merged[list].map(record => record.id));
    return id => Object.hasOwn(merged.deleted, id) && !there.has(id);
  };
  const [gear, crew, kits] = [goneFrom('gear'), goneFrom('crew'), goneFrom('kits')];
  const [venues, bookings] = [goneFrom('venues'), goneFrom('bookings')];

  merged.bookings = merged.bookings.map(booking =>
    withFields(booking, {
      gear: without(booking.gear, gear),
      gearQty: withoutKeys(booking.gearQty, gear),
      crew: without(booking.crew, crew),
      kits: without(booking.kits, kits),
      venueId: unless(venues, booking.venueId),
    }),
  );
  merged.kits = merged.kits.map(kit =>
    withFields(kit, { gear: without(kit.gear, gear), gearQty: withoutKeys(kit.gearQty, gear) }),
  );
  merged.logs = merged.logs.map(log => withFields(log, { bookingId: unless(bookings, log.bookingId) }));
}

// ---- Whole copies ----

export function mergeDb(local: Database, remote: Database): Database {
  const deleted = joinMaps(local.deleted, remote.deleted, laterMark);
  const markedAt = (id: string): number => markOf(deleted, id);
  const merged: Merged = { ...local, deleted };
  const lists = merged as unknown as Record<string, Stored[]>;
  for (const list of RECORD_LISTS)
    lists[list] = mergeList<Stored>(local[list], remote[list], markedAt, newer);
  merged.bookings = mergeList(local.bookings, remote.bookings, markedAt, mergeBooking);
  merged.logs = mergeList(local.logs, remote.logs, markedAt, (a, b) => mergeLog(a, b, deleted));
  dropReferences(merged);
  merged.profile = newer(local.profile, remote.profile);
  merged.templates = newer(local.templates, remote.templates);
  merged.billing = newer(local.billing, remote.billing);
  merged.priceList = newer(local.priceList, remote.priceList);
  merged.calSync = mergeCalendar(local.calSync, remote.calSync);
  merged.updatedAt = Math.max(ts(local), ts(remote));
  return merged;
}

/** Compares two copies, ignoring the order of records, notes and keys. */
export function sameCopy(a: Database, b: Database): boolean {
  const comparable = (copy: Database): unknown => ({
    ...copy,
    ...Object.fromEntries(ALL_LISTS.map(list => [list, byId<Stored>(copy[list])])),
    logs: byId(copy.logs).map(ordered),
  });
  return same(comparable(a), comparable(b));
}

/**
 * Returns whether `merged` holds something that `copy`, one of its inputs, lacks. `version` and unknown keys are
 * ignored: a merge doesn't reconcile them, so two devices would otherwise take turns writing for ever.
 */
export function holdsMore(merged: Database, copy: Database): boolean {
  const settled = blank() as object;
  const own = Object.entries(merged).filter(
    ([key]) => Object.hasOwn(copy, key) && (key === 'version' || !Object.hasOwn(settled, key)),
  );
  const theirs = Object.entries(copy).filter(([key]) => Object.hasOwn(merged, key));
  return !sameCopy(merged, {
    ...Object.fromEntries(theirs),
    ...Object.fromEntries(own),
  } as unknown as Database);
}
