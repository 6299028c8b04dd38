/** Shared queries over bookings and equipment. They read the current database and cache nothing. */
import { ISO_DAY, daysBetween } from '../base/dates';
import { amountOf } from '../base/amount';
import { money } from '../base/rates';
import { by } from '../base/text';
import { byId, db } from './database';
import type { Booking, EditDay, GearItem, Kit, TypedNumber } from './model';

/** Returns the booking as it is stored now, or the given copy if it was deleted. */
export const current = (booking: Booking): Booking => byId('bookings', booking.id) ?? booking;

/** Returns the last shoot day. */
export const endOf = (booking: Booking): string =>
  booking.endDate && booking.endDate > booking.date ? booking.endDate : booking.date;

/** Counts the shoot days, including the first and the last. */
export const shootDaysOf = (booking: Booking): number => daysBetween(booking.date, endOf(booking)) + 1 || 1;

export const covers = (booking: Booking, day: string): boolean =>
  booking.date <= day && day <= endOf(booking);

export const overlaps = (a: Booking, b: Booking): boolean => a.date <= endOf(b) && b.date <= endOf(a);

/** Returns the post-production days. They don't count as shoot days, so they cause no clashes. */
export const editDaysOf = (booking: Booking | null | undefined): EditDay[] =>
  Array.isArray(booking?.editDays) ? booking.editDays.filter(day => ISO_DAY.test(day?.date ?? '')) : [];

export const isEditDay = (booking: Booking, day: string): boolean =>
  editDaysOf(booking).some(({ date }) => date === day);

export const onDay = (booking: Booking, day: string): boolean =>
  covers(booking, day) || isEditDay(booking, day);

export const byStart = by<Booking>(booking => booking.start ?? '');
export const byDate = by<Booking>(booking => booking.date);

/** Returns a day's bookings, including cancelled ones, sorted by start time. */
export const bookingsOn = (day: string): Booking[] =>
  db.bookings.filter(booking => onDay(booking, day)).sort(byStart);

export const activeBookings = (): Booking[] => db.bookings.filter(booking => booking.status !== 'Cancelled');

/** Maps each item or person to their active bookings, in one pass. Ids without bookings are absent. */
function useOf(list: 'gear' | 'crew'): Map<string, Booking[]> {
  const use = new Map<string, Booking[]>();
  for (const booking of activeBookings().sort(byDate)) {
    const ids = booking[list];
    for (const id of new Set(Array.isArray(ids) ? ids : [])) {
      const its = use.get(id);
      if (its) its.push(booking);
      else use.set(id, [booking]);
    }
  }
  return use;
}
export const gearUse = (): Map<string, Booking[]> => useOf('gear');
export const crewUse = (): Map<string, Booking[]> => useOf('crew');

/** A quantity as a whole number of at least 1. */
export const units = (value: TypedNumber | undefined): number => {
  const whole = Math.floor(Number(value));
  return whole >= 1 && Number.isFinite(whole) ? whole : 1;
};

/** Returns how many units of an item the user owns. */
export const qtyOf = (item: GearItem | null | undefined): number => units(item?.qty);

/** Returns how many units of an item a booking or kit uses. */
export const usedQty = (user: Booking | Kit, id: string): number =>
  units(user.gearQty && Object.hasOwn(user.gearQty, id) ? user.gearQty[id] : 1);

export const unitValue = (item: GearItem): number => amountOf(item.value);

export const totalValue = (item: GearItem): number => unitValue(item) * qtyOf(item);

/**
 * Returns the overlapping bookings if, together with this one, they need more units of the item than the user
 * owns.
 */
export function gearClash(booking: Booking, id: string): Booking[] {
  const others = activeBookings().filter(
    other =>
      other.id !== booking.id &&
      overlaps(booking, other) &&
      Array.isArray(other.gear) &&
      other.gear.includes(id),
  );
  const need = [booking, ...others].reduce((sum, user) => sum + usedQty(user, id), 0);
  return need > qtyOf(byId('gear', id)) ? others : [];
}

/** Returns the user's currency symbol. */
export const currency = (): string => db.profile.currency || '$';

/** Formats an amount in the user's currency. An empty amount gives "", but 0 is formatted. */
export const inMoney = (amount: TypedNumber | undefined): string =>
  amount == null || amount === '' ? '' : money(amount, currency());
