/** Writes the equipment list document. Service logs, and the bookings that use an item, are never included. */
import { db } from '../../core/store/database';
import type { GearItem, Kit } from '../../core/store/model';
import { currency, qtyOf, usedQty } from '../../core/store/queries';
import { GEAR_FIELDS } from '../../resources/gear/import/incoming';
import { sortedByCategory } from '../../resources/gear/inventory';
import type { SentGear } from '../documents/gear';
import { VERSION } from '../documents/rules';
import { linkTo, withoutEmpty } from './link';

/**
 * The order of `items` matters, because the written kits refer to items by their position in it.
 */
export interface GearChoice {
  items: readonly GearItem[];
  kits: readonly Kit[];
  /** The kit's name if a single kit is shared. */
  title: string;
}

export const SHARE_IN_PARTS = 'Share it in parts: one kit at a time, or pick items.';

export const gearLink = async (choice: Partial<GearChoice>): Promise<string> =>
  linkTo(gearSnapshot(choice), SHARE_IN_PARTS);

/**
 * Called without a choice, it writes the whole list and no kits.
 */
export function gearSnapshot({
  items = sortedByCategory(db.gear),
  kits = [],
  title = '',
}: Partial<GearChoice> = {}): SentGear {
  const { name, business } = db.profile;
  // Maps each id to its position in the list. The `items` written below must keep this order and
  // length, or the kits would point at the wrong entries.
  const indexById = new Map(items.map(({ id }, index) => [id, index]));
  return {
    v: VERSION,
    kind: 'gear',
    made: Date.now(),
    title,
    currency: currency(),
    by: withoutEmpty({ name: name.trim(), business: business.trim() }),
    items: items.map(itemEntry),
    kits: kits.map(kit => kitEntry(kit, indexById)).filter(kit => kit.items.length),
  };
}

/**
 * A quantity of 1 is written as '' and then dropped, so an entry without `qty` stands for a single
 * item.
 */
const itemEntry = (item: GearItem): SentGear['items'][number] =>
  withoutEmpty({
    ref: item.id,
    ...Object.fromEntries(GEAR_FIELDS.map(field => [field, item[field]])),
    qty: qtyOf(item) > 1 ? qtyOf(item) : '',
  });

/**
 * Each item becomes a pair of position and quantity: two of the item at position 4 are `[4, 2]`.
 * Items outside the shared list are skipped, and `gearSnapshot` drops a kit left with none.
 */
const kitEntry = (kit: Kit, indexById: Map<string, number>): SentGear['kits'][number] => ({
  ...withoutEmpty({ ref: kit.id, name: kit.name, description: kit.description, notes: kit.notes }),
  items: (kit.gear ?? []).flatMap(id => {
    const index = indexById.get(id);
    return index === undefined ? [] : [[index, usedQty(kit, id)]];
  }),
});
