/** Deletes a record and all references to it, and leaves a deletion mark so that no merge brings it back. */
import { update } from './database';
import type { Database, Draft, ListName, Stored } from './model';
import { time } from './shape';

type Referrer = Draft<Stored> & {
  gear?: string[];
  gearQty?: Record<string, number>;
  kits?: string[];
  crew?: string[];
};

/**
 * Adds 1 to the timestamp. The record then beats other unchanged copy on other devices, but loses to any real edit
 * made there meanwhile.
 */
const bumpTimestamp = (record: Draft<Stored>): void => void (record.updatedAt = time(record.updatedAt) + 1);

function removeId(records: Referrer[], key: 'gear' | 'kits' | 'crew', id: string): void {
  for (const record of records) {
    const listed = Array.isArray(record[key]) && record[key].includes(id);
    const counted = key === 'gear' && !!record.gearQty && Object.hasOwn(record.gearQty, id);
    if (listed) record[key] = record[key]?.filter(other => other !== id);
    if (counted) delete record.gearQty?.[id];
    if (listed || counted) bumpTimestamp(record);
  }
}

function removeReferences(db: Draft<Database>, list: ListName, id: string): void {
  if (list === 'gear') {
    removeId(db.bookings, 'gear', id);
    removeId(db.kits, 'gear', id);
  } else if (list === 'kits' || list === 'crew') removeId(db.bookings, list, id);
  else if (list === 'venues') {
    for (const booking of db.bookings)
      if (booking.venueId === id) {
        delete booking.venueId;
        bumpTimestamp(booking);
      }
  } else if (list === 'bookings') {
    for (const log of db.logs)
      if (log.bookingId === id) {
        delete log.bookingId;
        bumpTimestamp(log);
      }
    // The booking's shifts are kept, without a project.
    for (const shift of db.shifts)
      if (shift.bookingId === id) Object.assign(shift, { bookingId: null, updatedAt: Date.now() });
  }
}

export const remove = (list: ListName, id: string): true =>
  update(db => {
    Object.assign(db, { [list]: (db[list] as Stored[]).filter(record => record.id !== id) });
    db.deleted[id] = Date.now();
    removeReferences(db, list, id);
  });
