/** What a kit holds of the equipment owned now. */
import type { GearItem, Kit } from '../../core/store/model';
import { qtyOf, unitValue, usedQty } from '../../core/store/queries';

/** Units of an item in a kit: no more than are owned. */
export const kitQty = (kit: Kit, item: GearItem): number => Math.min(usedQty(kit, item.id), qtyOf(item));

interface KitContents {
  items: GearItem[];
  units: number;
  value: number;
}

/** Items deleted since are left out. */
export function kitContents(kit: Kit, gear: Map<string, GearItem>): KitContents {
  const items = (Array.isArray(kit.gear) ? kit.gear : []).flatMap(id => gear.get(id) ?? []);
  return {
    items,
    units: items.reduce((sum, item) => sum + kitQty(kit, item), 0),
    value: items.reduce((sum, item) => sum + unitValue(item) * kitQty(kit, item), 0),
  };
}
