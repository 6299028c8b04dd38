/**
 * A three-way merge of a form's edits into the stored record. Another window or device may have changed the record
 * since the form opened, and those changes must be kept.
 */
import { same } from './compare';
import { isObject } from '../base/value';

const has = (list: unknown[], entry: unknown): boolean => list.some(other => same(other, entry));
const idOf = (entry: unknown): unknown => (isObject(entry) ? entry.id : undefined);

/**
 * Returns the user's list, plus entries that others added and minus entries that others removed. If both edited a
 * line, the user's version wins; if the line has no id to match by, both versions are kept.
 */
function mergeList(stored: unknown[], before: unknown[], after: unknown[]): unknown[] {
  const kept = after.filter(entry => !has(before, entry) || has(stored, entry));
  const ids = new Set(kept.map(idOf).filter(Boolean));
  return [
    ...kept,
    ...stored.filter(entry => !has(before, entry) && !has(kept, entry) && !ids.has(idOf(entry))),
  ];
}

type Keyed = Record<string, unknown>;

/** Merges a map, such as quantities by item, key by key. */
function mergeKeys(stored: Keyed, before: Keyed, after: Keyed): Keyed {
  const changed = new Set(Object.keys({ ...before, ...after }).filter(key => !same(before[key], after[key])));
  return Object.fromEntries([
    ...Object.entries(stored).filter(([key]) => !changed.has(key)),
    ...Object.entries(after).filter(([key]) => changed.has(key)),
  ]);
}

function mergeValue(stored: unknown, before: unknown, after: unknown): unknown {
  if (Array.isArray(before) && Array.isArray(after))
    return mergeList(Array.isArray(stored) ? stored : [], before, after);
  // Coordinates are one value: never combine the latitude of one place with the longitude of another.
  if (isObject(before) && isObject(after) && !('lat' in after))
    return mergeKeys(isObject(stored) ? stored : {}, before, after);
  return after;
}

/**
 * Applies the user's edits to the record in place.
 * @param before the values that the form opened with
 * @param after the values that the user saved
 */
export function applyEdits<T extends object>(record: T, before: Partial<T>, after: Partial<T>): T {
  for (const key of Object.keys(after) as (keyof T)[])
    if (!same(before[key], after[key]))
      record[key] = mergeValue(record[key], before[key], after[key]) as T[keyof T];
  return record;
}
