/**
 * Restoring a backup: everything in it counts as changed now, and what this device held and the backup lacks is marked
 * deleted, so that after the next syncs every device ends with what the backup holds.
 */
import { db, replaceIfItFits } from './database';
import {
  ALL_LISTS,
  draftOf,
  RECORD_LISTS,
  type Booking,
  type Database,
  type Draft,
  type Stored,
  type TimecodeLog,
} from './model';
import { isObject } from '../base/value';
import { isRecord, normalise, time } from './shape';
import { newestIn, newestOf, outrank } from './stamps';

const SETTINGS = ['profile', 'billing', 'priceList', 'templates'] as const;
const OBJECTS: string[] = [...SETTINGS, 'calSync', 'deleted'];

/** Whether a backup holds a key as a part to restore. What it doesn't hold is left as it is on this device. */
export function carries(copy: unknown, key: string): boolean {
  if (!isObject(copy)) return false;
  const value = Object.hasOwn(copy, key) ? copy[key] : undefined;
  if ((ALL_LISTS as readonly string[]).includes(key)) return Array.isArray(value);
  return OBJECTS.includes(key) ? isObject(value) : value != null;
}

/** Marks in the copy after what the copy before held and it lacks. */
export function markGone(before: Database, after: Draft<Database>, at: number): void {
  for (const list of ALL_LISTS) {
    const there = new Set(after[list].map(record => record.id));
    for (const record of before[list])
      if (isRecord(record) && !there.has(record.id)) after.deleted[record.id] = at;
  }
  const logs = new Map(before.logs.map(log => [log.id, log]));
  for (const log of after.logs) {
    const there = new Set(log.notes.map(note => note.id));
    const gone = (logs.get(log.id)?.notes ?? []).filter(note => note.id && !there.has(note.id));
    if (gone.length) log.dead = { ...log.dead, ...Object.fromEntries(gone.map(note => [note.id, at])) };
  }
}

/**
 * Puts a copy made here in the place of this one, on every device: what it lacks is marked deleted, and all that is stamped
 * with its time counts as later than what was held.
 * @param held the newest time held so far for each thing
 * @param at when the copy was made, which is what its new parts are stamped with
 * @returns false if it doesn't fit: nothing was changed, and the user has been told
 */
export function putInPlace(copy: Draft<Database>, held: Map<string, number>, at: number): boolean {
  markGone(db, copy, at);
  outrank(copy, held, (_, value) => value === at, at);
  copy.updatedAt = Math.max(at, time(db.updatedAt), newestIn(copy));
  return replaceIfItFits(copy);
}

/** @param before the booking as this device held it */
function stampBooking(booking: Draft<Booking>, before: Booking | undefined, at: number): void {
  // A budget or a board that goes leaves no mark. Only a newer, empty one takes it off the other devices.
  if (before?.budget) booking.budget ??= { lines: [] };
  if (before?.board) booking.board ??= { editedAt: 1 };
  // A sent call sheet is measured against the time the scenes last changed, which a restore doesn't move.
  if (isObject(booking.board))
    booking.board.editedAt = time(booking.board.editedAt) || time(booking.board.updatedAt);
  for (const part of [booking.budget, booking.board, booking.quote, booking.invoice])
    if (isObject(part)) part.updatedAt = at;
  for (const [document, gone] of [
    ['quote', 'quoteGoneAt'],
    ['invoice', 'invoiceGoneAt'],
  ] as const)
    if (isObject(booking[document])) delete booking[gone];
    else booking[gone] = at;
}

function stampLog(log: Draft<TimecodeLog>, at: number): void {
  Object.assign(log, { updatedAt: at, script: log.script ?? null, scriptAt: at });
  for (const note of log.notes) note.upd = at;
}

/**
 * Deletion marks don't say which list they belong to. A backup that lacks a list must neither delete that list's records
 * with its own marks, nor bring deleted ones back by dropping this device's marks.
 */
function marksAfter(
  before: Database,
  backup: object,
  marks: Database['deleted'],
): Draft<Database>['deleted'] {
  const untouched = ALL_LISTS.filter(list => !carries(backup, list));
  if (!untouched.length) return marks;
  const notes = untouched.includes('logs') ? before.logs.flatMap(log => log.notes) : [];
  const staying = new Set([...untouched.flatMap<Stored>(list => before[list]), ...notes].map(({ id }) => id));
  const joined = new Map(Object.entries(before.deleted));
  for (const [id, at] of Object.entries(marks))
    if (!staying.has(id)) joined.set(id, Math.max(at, joined.get(id) ?? 0));
  return Object.fromEntries(joined);
}

/**
 * @param backup a parsed backup that holds a list of bookings or of equipment
 * @returns false if it doesn't fit: nothing was changed, and the user has been told
 */
export function replaceAll(backup: object): boolean {
  const before = db;
  const at = Date.now();
  const held = newestOf(before);
  const after = draftOf(normalise(backup));
  after.deleted = marksAfter(before, backup, after.deleted);
  // The backup's own times and deletion marks can lie ahead of this clock: what comes back must outrank them too.
  for (const [thing, newest] of newestOf(after)) held.set(thing, Math.max(newest, held.get(thing) ?? 0));

  for (const key of Object.keys(before))
    if (key !== 'version' && key !== 'updatedAt' && !carries(backup, key))
      Object.assign(after, { [key]: structuredClone(before[key as keyof Database]) });
  for (const list of RECORD_LISTS)
    if (carries(backup, list)) for (const record of after[list]) record.updatedAt = at;
  const bookings = new Map(before.bookings.map(booking => [booking.id, booking]));
  if (carries(backup, 'bookings'))
    for (const booking of after.bookings) stampBooking(booking, bookings.get(booking.id), at);
  if (carries(backup, 'logs')) for (const log of after.logs) stampLog(log, at);
  for (const key of SETTINGS) if (carries(backup, key)) after[key].updatedAt = at;
  return putInPlace(after, held, at);
}
