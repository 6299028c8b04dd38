/** Compares incoming items with the owned ones and proposes what to do with each. Nothing is stored here. */
import { groupBy } from '../../../core/base/text';
import { isObject } from '../../../core/base/value';
import { db } from '../../../core/store/database';
import type { GearItem, Kit } from '../../../core/store/model';
import { isNothing, oneLine } from './cell-text';
import { CAPS, serialKey, type GearFields, type IncomingItem } from './incoming';

export type Action = 'skip' | 'update' | 'add';

export interface PlanRow {
  item: IncomingItem;
  /** The owned item that this row duplicates. */
  match: GearItem | undefined;
  why: 'ref' | 'serial' | 'name' | '';
  /** The caller may change it before applying the plan. */
  action: Action;
}

export interface Plan {
  /** One row per incoming item that has a name, in the order given. */
  rows: PlanRow[];
}

interface PlanOptions {
  existing?: readonly GearItem[];
  onSerial?: Action;
  onName?: Action;
  /** Also match by name and category, where neither side has a serial number. */
  matchNames?: boolean;
}

/** The choices for a row that has a match. */
export const ACTIONS: [action: Action, label: string][] = [
  ['skip', 'Skip it: leave mine as it is'],
  ['update', 'Update mine with these details'],
  ['add', 'Add anyway, as another item'],
];

export function planGearImport(items: readonly IncomingItem[], options: PlanOptions = {}): Plan {
  const { existing = db.gear, onSerial = 'skip', onName = 'skip', matchNames = false } = options;
  const { byRef, bySerial } = indexOwned(existing);
  const taken = new Set<GearItem>();
  const freeNamesake = namesakeFinder(matchNames ? existing : [], taken);

  const planRow = (item: IncomingItem): PlanRow => {
    const same = item.ref && byRef.get(item.ref);
    // A list made from this very item can't be newer than the item. A copy taken from an earlier list is updated.
    if (same) return { item, match: same, why: 'ref', action: same.id === item.ref ? 'skip' : 'update' };
    const serial = serialKey(item.serial);
    const match = serial ? bySerial.get(serial) : freeNamesake(item);
    if (!match) return { item, match, why: '', action: 'add' };
    return serial
      ? { item, match, why: 'serial', action: onSerial }
      : { item, match, why: 'name', action: onName };
  };

  return {
    rows: items
      .filter(item => isObject(item) && item.name?.trim())
      .map(item => {
        const row = planRow(item);
        if (row.match) taken.add(row.match);
        return row;
      }),
  };
}

/** An update with nothing to update becomes an add. */
export const effectiveAction = (action: Action, matched: boolean): Action =>
  action === 'skip' || (action === 'update' && matched) ? action : 'add';

export function planCounts({ rows }: Plan): Record<Action, number> {
  const counts = { add: 0, update: 0, skip: 0 };
  for (const { action, match } of rows) counts[effectiveAction(action, !!match)]++;
  return counts;
}

/** Finds the kit that an incoming kit was made from, or the copy that an earlier list left here. */
export const kitOf = <K extends Pick<Kit, 'id' | 'shared'>>(
  kits: readonly K[],
  ref: string | undefined,
): K | undefined => (ref ? kits.find(kit => kit.id === ref || kit.shared?.ref === ref) : undefined);

function indexOwned(existing: readonly GearItem[]): Record<'byRef' | 'bySerial', Map<string, GearItem>> {
  const byRef = new Map<string, GearItem>();
  const bySerial = new Map<string, GearItem>();
  // Backwards, so that the first item with a key is the one that stays.
  for (const item of existing.toReversed()) {
    if (item.shared?.ref) byRef.set(item.shared.ref, item);
    if (!item.serial) continue;
    // Imported lists have long serials cut short, such as one that names ten batteries. They must still match.
    if (item.serial.length > CAPS.serial)
      bySerial.set(serialKey(oneLine(item.serial).slice(0, CAPS.serial)), item);
    bySerial.set(serialKey(item.serial), item);
  }
  for (const item of existing) byRef.set(item.id, item);
  return { byRef, bySerial };
}

/**
 * Pairs rows with owned items of the same name one to one, preferring the item in the row's place. The candidates
 * are stacks that drop taken items, so that a thousand identical batteries still cost one step a row.
 */
function namesakeFinder(existing: readonly GearItem[], taken: Set<GearItem>) {
  const candidates = existing.filter(item => !serialKey(item.serial)).reverse();
  const byName = groupBy(candidates, nameKey);
  /** Built on demand: most names have a single candidate. */
  const byPlace = new Map<GearItem[], Map<string, GearItem[]>>();
  const firstFree = (stack: GearItem[] = []): GearItem | undefined => {
    let top = stack.at(-1);
    for (; top && taken.has(top); top = stack.at(-1)) stack.pop();
    return top;
  };
  return (item: IncomingItem): GearItem | undefined => {
    const namesakes = byName.get(nameKey(item));
    if (!namesakes || namesakes.length < 2) return firstFree(namesakes);
    const places = byPlace.get(namesakes) ?? groupBy(namesakes, placeKey);
    byPlace.set(namesakes, places);
    return firstFree(places.get(placeKey(item))) ?? firstFree(namesakes);
  };
}

/** Owned text is normalised the way a list's reader does it, so that an exported item matches itself. */
const comparable = (text: string | undefined, cap: number): string =>
  oneLine(text).slice(0, cap).trim().toLowerCase();

const nameKey = ({ name, category }: GearFields): string =>
  `${comparable(name, CAPS.name)}\n${isNothing(category) ? '' : comparable(category, CAPS.category)}`;

const placeKey = ({ location }: GearFields): string => comparable(location, CAPS.location);
