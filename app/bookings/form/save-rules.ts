/** What saving the booking form makes of a booking, beyond what was typed. */
import { addDays, DAY_FORM, daysBetween } from '../../core/base/dates';
import { by, groupBy } from '../../core/base/text';
import type { Booking, Draft, EditDay, Venue } from '../../core/store/model';

/**
 * Tidies a booking about to be stored, in place.
 * @param before the booking as it was stored until now, when it was
 */
export function tidyBooking(
  booking: Draft<Booking>,
  before: Booking | undefined,
  venues: readonly Venue[],
): void {
  if (booking.breakMinutes === '' || booking.breakMinutes == null) delete booking.breakMinutes;
  if (!booking.endDate || booking.endDate <= booking.date) delete booking.endDate;
  if (before) moveSchedule(booking, before);
  const editDays = tidyEditDays(booking.editDays);
  if (editDays.length) booking.editDays = editDays;
  else delete booking.editDays;
  followVenue(booking, before, venues);
  booking.gearQty = pickedQty(booking);
}

/** The quantities of what is still ticked. */
export const pickedQty = ({ gear = [], gearQty = {} }: Pick<Booking, 'gear' | 'gearQty'>): typeof gearQty =>
  Object.fromEntries(Object.entries(gearQty).filter(([id]) => gear.includes(id)));

/**
 * The dated lines of the call sheet go with the shoot. On a shoot of one day they lose their dates: its call sheet shows
 * no box to put one right.
 */
function moveSchedule(booking: Draft<Booking>, before: Booking): void {
  const { callSheet, date, endDate } = booking;
  const lines = callSheet?.schedule;
  if (!Array.isArray(lines) || !lines.some(line => line.date)) return;
  const moved = before.date ? daysBetween(before.date, date) : 0;
  if (endDate && !moved) return;
  const newDate = (old: string): string => (endDate && DAY_FORM.test(old) ? addDays(old, moved) : '');
  booking.callSheet = {
    ...callSheet,
    schedule: lines.map(line => (line.date ? { ...line, date: newDate(line.date) } : line)),
  };
}

/** One for each date, in order: the calendar knows an edit day by its date. One with times says more than one without. */
function tidyEditDays(rows: readonly Partial<EditDay>[] = []): EditDay[] {
  const days = rows
    .filter((row): row is EditDay => DAY_FORM.test(row.date ?? ''))
    .map(({ date, start, end }) => ({ date, ...(start && { start }), ...(end && { end }) }));
  return [...groupBy(days, ({ date }) => date).values()]
    .flatMap(same => same.find(({ start }) => start) ?? same[0] ?? [])
    .sort(by(({ date }) => date));
}

/** The venue fills in the address, until the person typed one of their own. */
function followVenue(booking: Draft<Booking>, before: Booking | undefined, venues: readonly Venue[]): void {
  const { venueId, address } = booking;
  if (!venueId) {
    delete booking.venueId;
    return;
  }
  const addressOf = (id?: string): string => venues.find(venue => venue.id === id)?.address ?? '';
  const typed = address?.trim();
  const left = before?.venueId;
  if (!typed || (left && left !== venueId && typed === addressOf(left).trim()))
    booking.address = addressOf(venueId);
}
