/**
 * Two copies become one, record by record and, inside a booking or a timecode log, part by part, by the times that each
 * thing carries. Every device that has seen both copies ends with the same content.
 *
 * `local` is this window's copy. What doesn't change keeps its identity, so that "nothing new" is cheap to see.
 */
import { canon, same } from './compare';
import {
  ALL_LISTS,
  RECORD_LISTS,
  type Booking,
  type CalendarLink,
  type Database,
  type LogNote,
  type MoneyDocument,
  type Stored,
  type TimecodeLog,
} from './model';
import { time } from './shape';

type Marks = Record<string, number>;
type Timed = { updatedAt?: number };

const ts = (record: Timed | null | undefined): number => time(record?.updatedAt);

/** When a note was last changed. */
function nts(note: LogNote): number {
  if (note.upd) return time(note.upd);
  const made = typeof note.at === 'number' ? note.at : Date.parse(note.at ?? '');
  return Number.isFinite(made) ? made : 0;
}

/** Whether `y` counts as later than `x`. Equal times are settled by the text of their content, alike everywhere. */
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

function mergeList<T extends Stored>(
  local: T[],
  remote: T[],
  marks: Marks,
  merge: (x: T, y: T) => T,
  at: (record: T) => number = ts,
): T[] {
  const merged = new Map(local.map(record => [record.id, record]));
  for (const record of remote) {
    const here = merged.get(record.id);
    merged.set(record.id, here ? merge(here, record) : record);
  }
  const survives = (record: T): boolean =>
    !Object.hasOwn(marks, record.id) || time(marks[record.id]) <= at(record);
  return [...merged.values()].filter(survives);
}

function joinMarks(...maps: (Marks | undefined)[]): Marks {
  const joined: Marks = {};
  for (const marks of maps)
    for (const [id, at] of Object.entries(marks ?? {}))
      if (!Object.hasOwn(joined, id) || time(at) > time(joined[id])) set(joined, id, at);
  return joined;
}

/** Ids come from outside: "__proto__" must become a key like any other. */
const set = <T>(map: Record<string, T>, key: string, value: T): void => {
  Object.defineProperty(map, key, { value, enumerable: true, configurable: true, writable: true });
};

// ---- Bookings ----

const DOCUMENTS = { quote: 'quoteGoneAt', invoice: 'invoiceGoneAt' } as const;

const docAt = (booking: Booking, key: 'quote' | 'invoice'): number =>
  booking[key] ? ts(booking[key]) : time(booking[DOCUMENTS[key]]);

export function mergeBooking(x: Booking, y: Booking): Booking {
  const base = newer(x, y);
  const other = base === x ? y : x;
  const changes: Partial<Booking> = {};
  if (ts(other.budget) > ts(base.budget)) changes.budget = other.budget;
  if (ts(other.board) > ts(base.board)) changes.board = other.board;

  const dropped = new Set<string>();
  for (const key of ['quote', 'invoice'] as const) {
    if (docAt(other, key) <= docAt(base, key)) continue;
    const gone = DOCUMENTS[key];
    dropped.add(key).add(gone);
    if (other[key]) changes[key] = other[key] as MoneyDocument;
    else changes[gone] = other[gone];
    // The result is newer than both versions it came from, so that every device takes it.
    changes.updatedAt = Math.max(ts(x), ts(y)) + 1;
  }

  const strips = joinStrips(base, other);
  if (strips) changes.shared = strips;
  if (!Object.keys(changes).length) return base;
  const kept = Object.fromEntries(Object.entries(base).filter(([key]) => !dropped.has(key)));
  return { ...kept, ...changes } as Booking;
}

/** Strips that a shared link made on either device are all the link's. */
function joinStrips(base: Booking, other: Booking): Booking['shared'] {
  const rows = base.shared?.rows;
  const theirs = other.shared?.rows?.strips;
  if (!rows || !Array.isArray(theirs)) return undefined;
  const ours = Array.isArray(rows.strips) ? rows.strips : [];
  const more = theirs.filter(id => !ours.includes(id));
  return more.length ? { ...base.shared, rows: { ...rows, strips: [...ours, ...more] } } : undefined;
}

// ---- Timecode logs ----

const mergeNote = (x: LogNote, y: LogNote): LogNote => (later(x, y, nts(x), nts(y)) ? y : x);

const ownFields = ({ notes, script, dead, ...rest }: TimecodeLog): unknown => rest;

/** @param marks the deletion marks of the whole database, which count for notes too */
export function mergeLog(a: TimecodeLog, b: TimecodeLog, marks: Marks): TimecodeLog {
  const base = later(a, b, ts(a), ts(b), ownFields) ? b : a;
  const other = base === a ? b : a;
  const all = joinMarks(marks, a.dead, b.dead);
  const notes = mergeList(base.notes ?? [], other.notes ?? [], all, mergeNote, nts);

  const [first, second] = time(b.scriptAt) > time(a.scriptAt) ? [b, a] : [a, b];
  const script = ('script' in first ? first.script : second.script) ?? null;
  const dead = Object.fromEntries(
    Object.entries(all).filter(([id]) => [a, b].some(log => log.dead && Object.hasOwn(log.dead, id))),
  );
  // Nothing new and nothing deleted: the log keeps its identity.
  if (notes.length === a.notes.length && same(a, b)) return a;
  return { ...base, notes, script, scriptAt: Math.max(time(a.scriptAt), time(b.scriptAt)), dead };
}

// ---- The calendar link ----

function mergeCalendar(a: CalendarLink, b: CalendarLink): CalendarLink {
  const own = ({ events, ...rest }: CalendarLink): unknown => rest;
  const base = later(a, b, ts(a), ts(b), own) ? b : a;
  const events = { ...a.events };
  for (const [key, entry] of Object.entries(b.events)) {
    const here = Object.hasOwn(events, key) ? events[key] : undefined;
    const newerEntry =
      !here ||
      time(entry.at) > time(here.at) ||
      (time(entry.at) === time(here.at) && time(entry.seen) > time(here.seen));
    if (newerEntry) set(events, key, entry);
  }
  return { ...base, events };
}

// ---- References to what is gone ----

const without = (ids: string[] | undefined, gone: Set<string>): string[] | undefined =>
  Array.isArray(ids) && ids.some(id => gone.has(id)) ? ids.filter(id => !gone.has(id)) : ids;

function withoutKeys(
  map: Record<string, number> | undefined,
  gone: Set<string>,
): Record<string, number> | undefined {
  if (!map || !Object.keys(map).some(id => gone.has(id))) return map;
  return Object.fromEntries(Object.entries(map).filter(([id]) => !gone.has(id)));
}

/** The record with some fields replaced, or itself where none differs. A field that becomes undefined goes. */
function withFields<T extends object>(record: T, fields: Partial<T>): T {
  const changed = Object.entries(fields).filter(([key, value]) => record[key as keyof T] !== value);
  if (!changed.length) return record;
  const gone = changed.filter(([, value]) => value === undefined).map(([key]) => key);
  return Object.fromEntries(
    Object.entries({ ...record, ...fields }).filter(([key]) => !gone.includes(key)),
  ) as T;
}

/** Takes ids that were deleted, and are on no list any more, off the records that name them. No time changes. */
function dropReferences(merged: Database): void {
  const gone = (list: 'gear' | 'crew' | 'kits' | 'venues' | 'bookings'): Set<string> => {
    const there = new Set(merged[list].map(record => record.id));
    return new Set(Object.keys(merged.deleted).filter(id => !there.has(id)));
  };
  if (!Object.keys(merged.deleted).length) return;
  const [gear, crew, kits, venues, bookings] = [
    gone('gear'),
    gone('crew'),
    gone('kits'),
    gone('venues'),
    gone('bookings'),
  ];
  const unlessGone = (id: string | undefined, marks: Set<string>): string | undefined =>
    id !== undefined && marks.has(id) ? undefined : id;

  merged.bookings = merged.bookings.map(booking =>
    withFields(booking, {
      gear: without(booking.gear, gear),
      gearQty: withoutKeys(booking.gearQty, gear),
      crew: without(booking.crew, crew),
      kits: without(booking.kits, kits),
      venueId: unlessGone(booking.venueId, venues),
    }),
  );
  merged.kits = merged.kits.map(kit =>
    withFields(kit, { gear: without(kit.gear, gear), gearQty: withoutKeys(kit.gearQty, gear) }),
  );
  merged.logs = merged.logs.map(log => withFields(log, { bookingId: unlessGone(log.bookingId, bookings) }));
}

// ---- Whole copies ----

export function mergeDb(local: Database, remote: Database): Database {
  const deleted = joinMarks(local.deleted, remote.deleted);
  const merged: Database = { ...local, deleted };
  const lists = merged as unknown as Record<string, Stored[]>;
  for (const list of RECORD_LISTS) lists[list] = mergeList<Stored>(local[list], remote[list], deleted, newer);
  merged.bookings = mergeList(local.bookings, remote.bookings, deleted, mergeBooking);
  merged.logs = mergeList(local.logs, remote.logs, deleted, (a, b) => mergeLog(a, b, deleted));
  dropReferences(merged);
  merged.profile = newer(local.profile, remote.profile);
  merged.templates = newer(local.templates, remote.templates);
  merged.billing = newer(local.billing, remote.billing);
  merged.priceList = newer(local.priceList, remote.priceList);
  merged.calSync = mergeCalendar(local.calSync, remote.calSync);
  merged.updatedAt = Math.max(ts(local), ts(remote));
  return merged;
}

const byId = <T extends { id: string }>(list: T[] | undefined): T[] =>
  [...(list ?? [])].sort((a, b) => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0));

/** Whether two copies hold the same, whatever the order of their records and keys. */
export function sameCopy(a: Database, b: Database): boolean {
  const comparable = (copy: Database): unknown => ({
    ...copy,
    ...Object.fromEntries(ALL_LISTS.map(list => [list, byId<Stored>(copy[list])])),
    logs: byId(copy.logs).map(log => ({ ...log, notes: byId(log.notes) })),
  });
  return same(comparable(a), comparable(b));
}
