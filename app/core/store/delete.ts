/** Deleting a record: a mark stays, so that no other copy brings it back, and whoever names it lets go of it. */
import { update } from './database';
import type { Database, Draft, ListName, Stored } from './model';
import { time } from './shape';

type Naming = Draft<Stored> & {
  gear?: string[];
  gearQty?: Record<string, number>;
  kits?: string[];
  crew?: string[];
};

/**
 * One past its own time: later than the copy another device still holds, so that the device takes it, and earlier than
 * any real change made to it there meanwhile, which wins.
 */
const stampPast = (record: Draft<Stored>): void => void (record.updatedAt = time(record.updatedAt) + 1);

function takeOff(records: Naming[], key: 'gear' | 'kits' | 'crew', id: string): void {
  for (const record of records) {
    const listed = Array.isArray(record[key]) && record[key].includes(id);
    const counted = key === 'gear' && !!record.gearQty && Object.hasOwn(record.gearQty, id);
    if (listed) record[key] = record[key]?.filter(its => its !== id);
    if (counted) delete record.gearQty?.[id];
    if (listed || counted) stampPast(record);
  }
}

function letGoOf(db: Draft<Database>, list: ListName, id: string): void {
  if (list === 'gear') {
    takeOff(db.bookings, 'gear', id);
    takeOff(db.kits, 'gear', id);
  } else if (list === 'kits' || list === 'crew') takeOff(db.bookings, list, id);
  else if (list === 'venues') {
    for (const booking of db.bookings)
      if (booking.venueId === id) {
        delete booking.venueId;
        stampPast(booking);
      }
  } else if (list === 'bookings') {
    for (const log of db.logs)
      if (log.bookingId === id) {
        delete log.bookingId;
        stampPast(log);
      }
    // Hours worked are kept, with no project.
    for (const shift of db.shifts)
      if (shift.bookingId === id) Object.assign(shift, { bookingId: null, updatedAt: Date.now() });
  }
}

export const remove = (list: ListName, id: string): true =>
  update(db => {
    Object.assign(db, { [list]: (db[list] as Stored[]).filter(record => record.id !== id) });
    db.deleted[id] = Date.now();
    letGoOf(db, list, id);
  });
