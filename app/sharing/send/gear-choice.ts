/** What the user has chosen in the "Share equipment" sheet, and how the sheet sums it up. */
import { money } from '../../core/base/rates';
import { count } from '../../core/base/text';
import { byId, db } from '../../core/store/database';
import type { GearItem } from '../../core/store/model';
import { currency, qtyOf, totalValue } from '../../core/store/queries';
import { sortedByCategory } from '../../resources/gear/inventory';
import type { GearChoice } from './gear-snapshot';

export type GearScope = 'all' | 'kit' | 'pick';

/**
 * The sheet changes this object in place. `kitId` and `picked` outlast a change of scope, so going
 * back to "A kit" or "Pick items" finds the earlier choice.
 */
export interface GearSelection {
  scope: GearScope;
  /**
   * Undefined when there was no kit to preselect.
   */
  kitId: string | undefined;
  /** The ids of the ticked items. */
  picked: Set<string>;
}

/** Looks the selection up in the data as it is now. */
export function selectedGear({ scope, kitId, picked }: GearSelection): GearChoice {
  if (scope === 'all') return { items: sortedByCategory(db.gear), kits: db.kits, title: '' };
  // If the lookup finds no kit, the set of ids below is empty, and the choice comes out with no
  // items, no kits and no title.
  const kit = scope === 'kit' ? byId('kits', kitId) : undefined;
  const ids = scope === 'kit' ? new Set(kit?.gear) : picked;
  // Filters the current gear by id, so ids of deleted items drop out by themselves.
  return {
    items: sortedByCategory(db.gear.filter(({ id }) => ids.has(id))),
    kits: kit ? [kit] : [],
    title: kit?.name ?? '',
  };
}

/**
 * Three panels at 100 each and one bag without a value, with one kit, give "4 items, worth $300,
 * and your 1 kit." A total value of zero leaves out the "worth" part.
 */
export function summaryOf(scope: GearScope, { items, kits }: GearChoice): string {
  if (!items.length) return scope === 'pick' ? 'Tick the items to share.' : 'Nothing to share yet.';
  const value = items.reduce((sum, item) => sum + totalValue(item), 0);
  const worth = value ? `, worth ${money(value, currency())}` : '';
  const withKits = scope === 'all' && kits.length ? `, and your ${count(kits.length, 'kit')}` : '';
  return `${unitsOf(items)}${worth}${withKits}.`;
}

/**
 * Falls back to the prompt of `summaryOf` once the last tick is removed.
 */
export const tickedSummary = (choice: GearChoice): string =>
  choice.items.length ? `${unitsOf(choice.items)} ticked.` : summaryOf('pick', choice);

/**
 * Adds up quantities, so one entry with a quantity of 3 counts as 3 items.
 */
const unitsOf = (items: readonly GearItem[]): string =>
  count(
    items.reduce((sum, item) => sum + qtyOf(item), 0),
    'item',
  );
