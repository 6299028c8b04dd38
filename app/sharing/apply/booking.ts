/** Plans and stores what a crew link adds. The rules are in `build.ts`. */
import { boardOf } from '../../bookings/board';
import { byId, db, update } from '../../core/store/database';
import type { Booking, Database, Draft, Stored, Venue } from '../../core/store/model';
import { roomFor } from '../../resources/gear/import/room';
import type { CrewDocument } from '../documents/crew';
import { build, type BookingResult } from './build';

export interface BookingPlan extends BookingResult {
  /** The user's own booking that the link was made from. If set, there is nothing to add. */
  own: Booking | undefined;
}

/** A received booking gets a new id, so a `ref` that is one of our ids was made from that very booking. */
const ownBooking = ({ ref }: CrewDocument): Booking | undefined => (ref ? byId('bookings', ref) : undefined);

export const planBooking = (snap: CrewDocument): BookingPlan => ({
  own: ownBooking(snap),
  ...build(snap, db),
});

export const roomForBooking = (snap: CrewDocument): boolean => roomFor(copy => put(copy, snap));

/** Stores the booking and its venue in one change. Returns false if the link was made from the user's own booking. */
export function applyBooking(snap: CrewDocument): BookingResult | false {
  if (ownBooking(snap)) return false;
  let result!: BookingResult;
  update((draft, track) => {
    result = put(draft, snap);
    const { existing, booking, venue } = result;
    const stored = draft.bookings.find(({ id }) => id === booking.id);
    // The user may have taken this link on another device before. What they entered in its new lines there must stay.
    const held = existing && lineIds(existing);
    if (held && stored) track<Booking>('bookings', stored, existing, unit => isNewLine(unit, held, booking));
    // What they entered there in the link's new venue stays too, unless that venue was deleted since.
    const made = venue && !venue.before && draft.venues.find(({ id }) => id === venue.record.id);
    if (made) track<Venue>('venues', made, { id: made.id, updatedAt: draft.deleted[made.id] }, () => true);
  });
  return result;
}

/** Whether a changed unit is a line that the link adds. Its path ends in the line's id. */
function isNewLine(unit: string, held: ReadonlySet<string>, { shared }: Booking): boolean {
  const id = unit.slice(unit.lastIndexOf('/') + 1);
  return !held.has(id) && Object.hasOwn(shared?.sentLines ?? {}, id);
}

function lineIds(booking: Booking): ReadonlySet<string> {
  const { hires, shots, deliverables, callSheet } = booking;
  const lists = [hires, shots, deliverables, callSheet?.schedule, boardOf(booking).list];
  return new Set(lists.flatMap(lines => lines?.map(({ id }) => id) ?? []));
}

function put(data: Draft<Database>, snap: CrewDocument): BookingResult {
  const result = build(snap, data);
  if (result.venue?.changed) putRecord(data.venues, result.venue.record);
  putRecord(data.bookings, result.booking);
  return result;
}

function putRecord<T extends Stored>(list: T[], record: T): void {
  const index = list.findIndex(({ id }) => id === record.id);
  list[index < 0 ? list.length : index] = { ...record, updatedAt: Date.now() };
}
