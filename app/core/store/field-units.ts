/**
 * Takes records apart into units, which merge one by one: a field, fields that belong together, or an entry of a list
 * or object. `schema.ts` says which are which. A unit is named after its first field, as in "notes" or "shots/a1".
 */
import { isObject } from '../base/value';
import { GROUPINGS, type SchemaName } from './schema';

export interface Units {
  /** The values of each unit, one for each of its fields. */
  values: Map<string, unknown[]>;
  /** The keys of each list, in their order. The order merges as a unit of its own, named by `orderOf`. */
  orders: Map<string, string[]>;
}

export const orderOf = (list: string): string => `${list}/`;

const RECORD_FIELDS = ['id', 'updatedAt', 'fieldTimes'];

/** Returns the fields that tell a list's entries apart (none for an object), or undefined if the value merges as a whole. */
function keysOf(of: SchemaName, path: string): readonly string[] | undefined {
  const { lists, maps } = GROUPINGS[of];
  return Object.hasOwn(lists, path) ? lists[path] : maps?.includes(path) ? [] : undefined;
}

/** Returns the entries of a list by the first of these fields that is filled in, or those of an object by its keys. */
export function entriesOf(holder: unknown, keys: readonly string[]): Map<string, unknown> {
  if (!Array.isArray(holder)) return new Map(Object.entries(isObject(holder) ? holder : {}));
  const entries = new Map<string, unknown>();
  for (const entry of holder as unknown[]) {
    const own = String((isObject(entry) ? keys.map(key => entry[key]).find(Boolean) : entry) ?? '');
    let key = own;
    // Number the entries whose key is missing or was used before.
    for (let copy = 2; !key || entries.has(key); copy++) key = `${own}#${copy}`;
    entries.set(key, entry);
  }
  return entries;
}

/** Returns the name of the unit to which a value belongs, its place there, and the number of values in the unit. */
function placeOf(of: SchemaName, path: string): [unit: string, place: number, size: number] {
  const { together } = GROUPINGS[of];
  const [field = ''] = path.split('/', 1);
  const group = together?.find(fields => fields.includes(field)) ?? [field];
  const unit = group[0] + path.slice(field.length);
  // The previous version of the app takes the plain name for the time of a whole group (see `FieldTimes`).
  const isPlain = !unit.includes('/') && !!jointOf(of, unit);
  return [isPlain ? `${unit}/` : unit, group.indexOf(field), group.length];
}

/** Returns the group that the previous version of the app merges as one, if the unit is in one. */
export const jointOf = (of: SchemaName, unit: string): readonly string[] | undefined =>
  GROUPINGS[of].joint?.find(paths => paths.some(path => unit === path || unit.startsWith(`${path}/`)));

/** Whether a field is no part of any unit. */
const isLeft = (of: SchemaName, field: string): boolean =>
  RECORD_FIELDS.includes(field) || !!GROUPINGS[of].apart?.includes(field);

const fieldsOf = (of: SchemaName, ...versions: object[]): string[] =>
  [...new Set(versions.flatMap(version => Object.keys(version)))].filter(field => !isLeft(of, field));

const own = (holder: unknown, key: string): unknown =>
  isObject(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined;

/** Returns the value of a field such as "crew", or of an entry in one, such as "callSheet/include". */
export const valueAt = (record: object, path: string): unknown =>
  path.split('/').reduce<unknown>(own, record);

/**
 * Returns a shift with its times counted from the start of its date, or back. Moving the shift to another day then
 * changes nothing but the date.
 */
function fromMidnight<T extends object>(of: SchemaName, record: T, isBack = false): T {
  const midnight = of === 'shifts' ? Date.parse(String(own(record, 'date'))) || 0 : 0;
  if (!midnight) return record;
  const moved = <Span extends object>(span: Span): Span => ({
    ...span,
    ...Object.fromEntries(
      Object.entries(span).flatMap(([key, value]) =>
        ['start', 'end'].includes(key) && typeof value === 'number'
          ? [[key, isBack ? value + midnight : value - midnight]]
          : [],
      ),
    ),
  });
  const breaks = own(record, 'breaks');
  return { ...moved(record), ...(Array.isArray(breaks) && { breaks: breaks.map(moved<object>) }) };
}

export function takeApart(of: SchemaName, whole: object): Units {
  const record = fromMidnight(of, whole);
  const units: Units = { values: new Map(), orders: new Map() };
  const visit = (path: string, value: unknown): void => {
    const keys = keysOf(of, path);
    if (keys) {
      const entries = entriesOf(value, keys);
      if (Array.isArray(value)) units.orders.set(path, [...entries.keys()]);
      for (const [key, entry] of entries) visit(`${path}/${key}`, entry);
    } else {
      const [unit, place, size] = placeOf(of, path);
      const values = units.values.get(unit) ?? Array<unknown>(size).fill(undefined);
      values[place] = value;
      units.values.set(unit, values);
    }
  };
  for (const field of fieldsOf(of, record)) visit(field, own(record, field));
  return units;
}

/** Returns `record` with the units of `other` that `isTaken` names. */
export function withUnits<T extends object>(
  of: SchemaName,
  record: T,
  other: T,
  isTaken: (unit: string) => boolean,
): T {
  const visit = (path: string, here: unknown, there: unknown): unknown => {
    const keys = keysOf(of, path);
    if (!keys) return isTaken(placeOf(of, path)[0]) ? there : here;
    const [ours, theirs] = [entriesOf(here, keys), entriesOf(there, keys)];
    const [first, second] = isTaken(orderOf(path)) ? [theirs, ours] : [ours, theirs];
    const entries = mergeOrders([...first.keys()], [...second.keys()])
      .map((key): [string, unknown] => [key, visit(`${path}/${key}`, ours.get(key), theirs.get(key))])
      .filter(([, entry]) => entry !== undefined);
    if (!entries.length && !ours.size) return here;
    return Array.isArray(here ?? there) ? entries.map(([, entry]) => entry) : Object.fromEntries(entries);
  };
  const [ours, theirs] = [fromMidnight(of, record), fromMidnight(of, other)];
  const merged = fieldsOf(of, ours, theirs)
    .map((field): [string, unknown] => [field, visit(field, own(ours, field), own(theirs, field))])
    .filter(([, value]) => value !== undefined);
  const left = Object.entries(record).filter(([field]) => isLeft(of, field));
  return fromMidnight(of, Object.fromEntries([...left, ...merged]) as T, true);
}

/**
 * Returns `keys` with those that only `others` has. They come after the one that they follow there, and after what was
 * added here in the same place.
 */
function mergeOrders(keys: readonly string[], others: readonly string[]): string[] {
  const here = new Set(keys);
  const followers = new Map<string | undefined, string[]>([[undefined, []]]);
  let last: string | undefined;
  for (const key of others)
    if (here.has(key)) followers.set((last = key), []);
    else followers.get(last)?.push(key);

  const merged: string[] = [];
  let waiting = followers.get(undefined) ?? [];
  for (const key of keys) {
    const next = followers.get(key);
    if (next) {
      merged.push(...waiting);
      waiting = next;
    }
    merged.push(key);
  }
  return [...merged, ...waiting];
}
