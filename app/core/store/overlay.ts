/**
 * A three-way merge of a form's edits into the stored record. Another window or device may have changed the record
 * since the form opened, and those changes must be kept.
 */
import { same } from './compare';
import { isObject } from '../base/value';
import { entriesOf } from './field-units';

/** The fields that tell lines apart. Most contacts and edit days, and a template's lines, have no id. */
const KEYS = ['id', 'name', 'date', 'item'];

/**
 * Returns the user's list, plus entries that others added or changed, and minus entries that others removed. If both edited
 * a line, the result has the changes of both.
 */
function mergeList(stored: unknown[], before: unknown[], after: unknown[]): unknown[] {
  const held = entriesOf(stored, KEYS);
  const old = entriesOf(before, KEYS);
  const own = entriesOf(after, KEYS);
  // `openBookingForm` gives ids to lines that are stored without one. Add them here too, or each would seem changed by others.
  const withId = (key: string): unknown => {
    const [entry, shown] = [held.get(key), old.get(key)];
    return isObject(entry) && isObject(shown) ? { ...entry, id: entry.id ?? shown.id } : entry;
  };
  const kept = [...own].flatMap(([key, entry]) => {
    if (same(entry, old.get(key))) return held.has(key) ? [held.get(key)] : [];
    if (!held.has(key) || !old.has(key)) return [entry];
    return [mergeValue(withId(key), old.get(key), entry)];
  });
  const theirs = [...held].filter(([key, entry]) => {
    // Two new lines can have the same name.
    const isMissing = old.has(key) ? !own.has(key) : !same(entry, own.get(key));
    return isMissing && !same(withId(key), old.get(key));
  });
  return [...kept, ...theirs.map(([, entry]) => entry)];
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
