/** Resolves a kit's contents against the current equipment list. */
import type { GearItem, Kit } from '../../core/store/model';
import { qtyOf, unitValue, usedQty } from '../../core/store/queries';

/** Returns the quantity of an item in a kit, capped at the quantity owned. */
export const kitQty = (kit: Kit, item: GearItem): number => Math.min(usedQty(kit, item.id), qtyOf(item));

interface KitContents {
  items: GearItem[];
  units: number;
  value: number;
}

/** Returns a kit's items and totals, skipping items that have been deleted. */
export function kitContents(kit: Kit, gear: Map<string, GearItem>): KitContents {
  const items = (Array.isArray(kit.gear) ? kit.gear : []).flatMap(id => gear.get(id) ?? []);
  return {
    items,
    units: items.reduce((sum, item) => sum + kitQty(kit, item), 0),
    value: items.reduce((sum, item) => sum + unitValue(item) * kitQty(kit, item), 0),
  };
}
