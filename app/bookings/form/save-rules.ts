/** The clean-up rules applied to a booking when its form is saved. */
import { addDays, ISO_DAY, daysBetween } from '../../core/base/dates';
import { by, groupBy } from '../../core/base/text';
import type { Booking, Draft, EditDay, Venue } from '../../core/store/model';

/**
 * Cleans up a booking in place, just before it is stored.
 * @param before the previously stored booking, or undefined for a new one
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

/** Returns the quantities of the items that are still selected. */
export const pickedQty = ({ gear = [], gearQty = {} }: Pick<Booking, 'gear' | 'gearQty'>): typeof gearQty =>
  Object.fromEntries(Object.entries(gearQty).filter(([id]) => gear.includes(id)));

/**
 * Shifts the call sheet's dated schedule lines along with the shoot. On a one-day shoot the dates are cleared, because
 * its call sheet has no date input with which to correct them.
 */
export function moveSchedule(
  booking: Draft<Pick<Booking, 'callSheet' | 'date' | 'endDate'>>,
  before: Booking,
): void {
  const { callSheet, date, endDate } = booking;
  const lines = callSheet?.schedule;
  if (!Array.isArray(lines) || !lines.some(line => line.date)) return;
  const moved = before.date ? daysBetween(before.date, date) : 0;
  if (endDate && !moved) return;
  const newDate = (old: string): string => (endDate && ISO_DAY.test(old) ? addDays(old, moved) : '');
  booking.callSheet = {
    ...callSheet,
    schedule: lines.map(line => (line.date ? { ...line, date: newDate(line.date) } : line)),
  };
}

/** Sorts edit days and keeps one per date, as the calendar identifies them by date. A row with times is preferred. */
function tidyEditDays(rows: readonly Partial<EditDay>[] = []): EditDay[] {
  const days = rows
    .filter((row): row is EditDay => ISO_DAY.test(row.date ?? ''))
    .map(({ id, date, start, end }) => ({
      ...(id && { id }),
      date,
      ...(start && { start }),
      ...(end && { end }),
    }));
  return [...groupBy(days, ({ date }) => date).values()]
    .flatMap(same => same.find(({ start }) => start) ?? same[0] ?? [])
    .sort(by(({ date }) => date));
}

/** Copies the venue's address into the booking, unless the user has typed a different one. */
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
