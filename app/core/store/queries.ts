/** What every page asks of bookings and equipment. Plain reads of the current database; no answer is kept. */
import { DAY_FORM, daysBetween } from '../base/dates';
import { amountOf, money } from '../base/rates';
import { by } from '../base/text';
import { byId, db } from './database';
import type { Booking, EditDay, GearItem, Kit, Typed } from './model';

/** The last shoot day. */
export const endOf = (booking: Booking): string =>
  booking.endDate && booking.endDate > booking.date ? booking.endDate : booking.date;

/** How many days the shoot lasts, the first and the last included. */
export const shootDaysOf = (booking: Booking): number => daysBetween(booking.date, endOf(booking)) + 1 || 1;

export const covers = (booking: Booking, day: string): boolean =>
  booking.date <= day && day <= endOf(booking);

export const overlaps = (a: Booking, b: Booking): boolean => a.date <= endOf(b) && b.date <= endOf(a);

/** Days of post-production. They are no shoot days: clashes and the shoot's span leave them alone. */
export const editDaysOf = (booking: Booking | null | undefined): EditDay[] =>
  Array.isArray(booking?.editDays) ? booking.editDays.filter(day => DAY_FORM.test(day?.date ?? '')) : [];

export const isEditDay = (booking: Booking, day: string): boolean =>
  editDaysOf(booking).some(({ date }) => date === day);

export const onDay = (booking: Booking, day: string): boolean =>
  covers(booking, day) || isEditDay(booking, day);

export const byStart = by<Booking>(booking => booking.start ?? '');
export const byDate = by<Booking>(booking => booking.date);

/** Every booking of a day, cancelled ones too, by starting time. */
export const bookingsOn = (day: string): Booking[] =>
  db.bookings.filter(booking => onDay(booking, day)).sort(byStart);

export const activeBookings = (): Booking[] => db.bookings.filter(booking => booking.status !== 'Cancelled');

const names = (ids: readonly string[] | undefined, id: string): boolean =>
  Array.isArray(ids) && ids.includes(id);

export const gearBookings = (id: string): Booking[] =>
  activeBookings()
    .filter(booking => names(booking.gear, id))
    .sort(byDate);

/** The same for everyone or everything at once. What has no bookings is not in it. */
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

export const crewBookings = (id: string): Booking[] =>
  activeBookings()
    .filter(booking => names(booking.crew, id))
    .sort(byDate);

/** A quantity as a whole number of at least 1. */
export const units = (value: Typed | undefined): number => {
  const whole = Math.floor(Number(value));
  return whole >= 1 && Number.isFinite(whole) ? whole : 1;
};

/** Units owned. */
export const qtyOf = (item: GearItem | null | undefined): number => units(item?.qty);

/** Units that a booking or a kit uses of an item. */
export const usedQty = (user: Booking | Kit, id: string): number =>
  units(user.gearQty && Object.hasOwn(user.gearQty, id) ? user.gearQty[id] : 1);

export const unitValue = (item: GearItem): number => amountOf(item.value);

export const totalValue = (item: GearItem): number => unitValue(item) * qtyOf(item);

/** The other bookings that make an item short on this booking's shoot days, or none. */
export function gearClash(booking: Booking, id: string): Booking[] {
  const others = activeBookings().filter(
    other => other.id !== booking.id && overlaps(booking, other) && names(other.gear, id),
  );
  const need = [booking, ...others].reduce((sum, user) => sum + usedQty(user, id), 0);
  return need > qtyOf(byId('gear', id)) ? others : [];
}

/** The sign before every amount. */
export const currency = (): string => db.profile.currency || '$';

/** An amount with that sign. Nothing for one that was left empty: 0 is an amount. */
export const inMoney = (amount: Typed | undefined): string =>
  amount == null || amount === '' ? '' : money(amount, currency());
