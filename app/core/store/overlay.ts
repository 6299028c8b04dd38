/**
 * What a person changed, laid over a record as it is stored now. A form opened a minute ago is stale: another window,
 * another device or a sync may have changed the record since, and that work must stay.
 */
import { same } from './compare';
import { isObject } from './shape';

const isIdList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(entry => typeof entry === 'string');

/** Ids that were added come in, ids that were taken off go, and what others added meanwhile stays. */
function layIds(stored: unknown, before: string[], after: string[]): string[] {
  if (!isIdList(stored)) return after;
  const off = new Set(before.filter(id => !after.includes(id)));
  const added = after.filter(id => !before.includes(id) && !stored.includes(id));
  return [...stored.filter(id => !off.has(id)), ...added];
}

function layKeys(stored: unknown, before: Record<string, unknown>, after: Record<string, unknown>): unknown {
  const changed = [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    key => !same(before[key], after[key]),
  );
  const kept = Object.entries(isObject(stored) ? stored : {}).filter(([key]) => !changed.includes(key));
  return Object.fromEntries([
    ...kept,
    ...changed.filter(key => Object.hasOwn(after, key)).map(key => [key, after[key]]),
  ]);
}

/**
 * Changes the record in place.
 * @param before the values as they were shown
 * @param after the values as the person left them
 */
export function layOver<T extends object>(record: T, before: Partial<T>, after: Partial<T>): T {
  for (const key of Object.keys(after) as (keyof T)[]) {
    const [was, is] = [before[key], after[key]];
    if (same(was, is)) continue;
    if (isIdList(is) && (was === undefined || isIdList(was)))
      record[key] = layIds(record[key], (was ?? []) as string[], is) as T[keyof T];
    else if (isObject(is) && (was === undefined || isObject(was)))
      record[key] = layKeys(record[key], (was ?? {}) as Record<string, unknown>, is) as T[keyof T];
    else record[key] = is as T[keyof T];
  }
  return record;
}
