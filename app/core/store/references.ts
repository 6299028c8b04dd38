/** Removes the ids of deleted records from the records that refer to them. `schema.ts` says which fields do. */
import { isObject } from '../base/value';
import type { ListName, Stored } from './model';

/** Returns whether a record of a list was deleted. */
export type IsGone = (list: ListName, id: string) => boolean;

/** Returns the same record if it has no such reference. */
export function withoutReferences<T extends Stored>(
  record: T,
  references: Partial<Record<string, ListName>>,
  isGone: IsGone,
): T {
  let copy = record;
  for (const [field, list] of Object.entries(references) as [keyof T, ListName][]) {
    const left = withoutIds(record[field], id => isGone(list, id)) as T[keyof T] | undefined;
    if (left === record[field]) continue;
    if (copy === record) copy = { ...record };
    if (left === undefined) delete copy[field];
    else copy[field] = left;
  }
  return copy;
}

/** Reads an id, a list of ids or a map with ids as keys. Returns the same value if nothing was removed. */
function withoutIds(value: unknown, gone: (id: string) => boolean): unknown {
  if (typeof value === 'string') return gone(value) ? undefined : value;
  if (Array.isArray(value)) return value.some(gone) ? value.filter(id => !gone(id as string)) : value;
  if (!isObject(value) || !Object.keys(value).some(gone)) return value;
  return Object.fromEntries(Object.entries(value).filter(([id]) => !gone(id)));
}
