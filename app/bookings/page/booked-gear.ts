/** Lists a booking's equipment with its quantities and its clashes with other bookings. */
import { groupBy } from '../../core/base/text';
import { byId } from '../../core/store/database';
import type { Booking, GearItem } from '../../core/store/model';
import { gearClash, unitValue, usedQty } from '../../core/store/queries';

export interface BookedItem {
  item: GearItem;
  category: string;
  units: number;
  /** The overlapping bookings that leave too few units of this item. */
  clashes: Booking[];
}

/** Returns the items grouped by category, in order of first occurrence. Deleted items are skipped. */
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

export const countUnits = (items: BookedItem[]): number => items.reduce((sum, { units }) => sum + units, 0);

export const gearValue = (items: BookedItem[]): number =>
  items.reduce((sum, { item, units }) => sum + unitValue(item) * units, 0);
