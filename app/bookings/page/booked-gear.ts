/** The equipment of a booking: what, how many of each, and which other jobs want it on the same days. */
import { groupBy } from '../../core/base/text';
import { byId } from '../../core/store/database';
import type { Booking, GearItem } from '../../core/store/model';
import { gearClash, unitValue, usedQty } from '../../core/store/queries';

export interface BookedItem {
  item: GearItem;
  category: string;
  units: number;
  /** The other bookings that make it short. */
  clashes: Booking[];
}

/** Category by category, in the order that they first occur. Items deleted since are left out. */
export function bookedGear(booking: Booking): BookedItem[] {
  const items = (booking.gear ?? []).flatMap(id => {
    const item = byId('gear', id);
    return item
      ? [
          {
            item,
            category: item.category || 'Other',
            units: usedQty(booking, id),
            clashes: gearClash(booking, id),
          },
        ]
      : [];
  });
  return [...groupBy(items, ({ category }) => category).values()].flat();
}

export const unitsOf = (items: BookedItem[]): number => items.reduce((sum, { units }) => sum + units, 0);

export const valueOf = (items: BookedItem[]): number =>
  items.reduce((sum, { item, units }) => sum + unitValue(item) * units, 0);
