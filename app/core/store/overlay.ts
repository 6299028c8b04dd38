/**
 * What a person changed, laid over a record as it is stored now. A form opened a minute ago is stale: another window,
 * another device or a sync may have changed the record since, and that work must stay.
 */
import { same } from './compare';
import { isObject } from '../base/value';

const has = (list: unknown[], entry: unknown): boolean => list.some(its => same(its, entry));
const idOf = (entry: unknown): unknown => (isObject(entry) ? entry.id : undefined);

/**
 * The list as the person left it, with what others added meanwhile and without what they took off. Of a line that both
 * changed, the person's stays; without an id to tell that they are one, both do.
 */
function layList(stored: unknown[], before: unknown[], after: unknown[]): unknown[] {
  const kept = after.filter(entry => !has(before, entry) || has(stored, entry));
  const ids = new Set(kept.map(idOf).filter(Boolean));
  return [
    ...kept,
    ...stored.filter(entry => !has(before, entry) && !has(kept, entry) && !ids.has(idOf(entry))),
  ];
}

type Keyed = Record<string, unknown>;

/** The same for quantities and answers, key by key. */
function layKeys(stored: Keyed, before: Keyed, after: Keyed): Keyed {
  const changed = new Set(Object.keys({ ...before, ...after }).filter(key => !same(before[key], after[key])));
  return Object.fromEntries([
    ...Object.entries(stored).filter(([key]) => !changed.has(key)),
    ...Object.entries(after).filter(([key]) => changed.has(key)),
  ]);
}

function lay(stored: unknown, before: unknown, after: unknown): unknown {
  if (Array.isArray(before) && Array.isArray(after))
    return layList(Array.isArray(stored) ? stored : [], before, after);
  // A position is one value: the latitude of one place with the longitude of another is nowhere.
  if (isObject(before) && isObject(after) && !('lat' in after))
    return layKeys(isObject(stored) ? stored : {}, before, after);
  return after;
}

/**
 * Changes the record in place.
 * @param before the values as they were shown
 * @param after the values as the person left them
 */
export function layOver<T extends object>(record: T, before: Partial<T>, after: Partial<T>): T {
  for (const key of Object.keys(after) as (keyof T)[])
    if (!same(before[key], after[key])) record[key] = lay(record[key], before[key], after[key]) as T[keyof T];
  return record;
}
