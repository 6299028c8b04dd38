/** Adds, changes and removes the lines of a booking's lists. Every change applies to the currently stored booking. */
import { uid } from '../../core/base/text';
import { changeRecord } from '../../core/store/database';
import type { Booking, Draft, Hire, Rental } from '../../core/store/model';
import { migrateBooking, splitHires } from '../../core/store/shape';

export type LineList = 'hires' | 'rentals' | 'shots' | 'media' | 'deliverables' | 'licences';
export type LineOf<Name extends LineList> = NonNullable<Booking[Name]>[number];

/** Identifies a booking. A stale copy will do, because only the stored record is changed. */
export type BookingRef = Pick<Booking, 'id'>;

export const linesIn = <Name extends LineList>(booking: Draft<Booking>, list: Name): LineOf<Name>[] =>
  ((booking as Record<LineList, unknown[] | undefined>)[list] ??= []) as LineOf<Name>[];

// Older bookings hold rentals in `hires`, and so do those that were shared from them.
export const hiredPeople = (booking: Booking): readonly Hire[] => migrateBooking(booking).hires ?? [];
export const rentalsOf = (booking: Booking): readonly Rental[] => migrateBooking(booking).rentals ?? [];

/** Returns false if the booking was deleted. The store has then already reported that to the user. */
export const addLines = <Name extends LineList>(
  booking: BookingRef,
  list: Name,
  lines: Omit<LineOf<Name>, 'id'>[],
): boolean =>
  changeRecord('bookings', booking.id, stored => {
    linesIn(stored, list).push(...lines.map(line => ({ ...line, id: uid() }) as LineOf<Name>));
  });

export const changeLine = <Name extends LineList>(
  booking: BookingRef,
  list: Name,
  id: string,
  change: Partial<LineOf<Name>>,
): boolean =>
  changeRecord('bookings', booking.id, stored => {
    const line = linesIn(stored, list).find(its => its.id === id);
    return !!line && !!Object.assign(line, change);
  });

export const removeLine = (booking: BookingRef, list: LineList, id: string): boolean =>
  changeRecord('bookings', booking.id, stored => {
    splitHires(stored);
    const lines = linesIn(stored, list);
    const at = lines.findIndex(line => line.id === id);
    if (at < 0) return false;
    lines.splice(at, 1);
    // Removing a hired person also removes their confirmation state and call time.
    if (list === 'hires') for (const answers of [stored.crewStatus, stored.crewCall]) delete answers?.[id];
    return true;
  });
