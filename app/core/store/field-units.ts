/**
 * Compares and merges two versions of a record unit by unit. `schema.ts` says how: most fields are one unit, but lists
 * and some objects merge by their entries, and each field of a list's entry is a unit of its own.
 *
 * The name of a unit is its path: "notes", or "shots/a1/done". The path of a list's entry, "shots/a1", stands for adding and
 * removing it, and "shots/a1/" for its place in the list.
 */
import { isObject } from '../base/value';
import { same } from './compare';
import { mergeOrders, movedKeys, type Order } from './list-order';
import type { FieldTimes } from './model';
import { GROUPINGS, type SchemaName } from './schema';
import { time } from './shape';

/** When the units of a record last changed. */
export type Changes = Omit<FieldTimes, 'at'>;

/** Returns the entries of a list by the first of these fields that is filled in, or those of an object by its keys. */
export function entriesOf(holder: unknown, keys: readonly string[]): Map<string, unknown> {
  if (!Array.isArray(holder)) return new Map(Object.entries(isObject(holder) ? holder : {}));
  const entries = new Map<string, unknown>();
  const used = new Map<string, number>();
  for (const entry of holder as unknown[]) {
    const own = String((isObject(entry) ? keys.map(key => entry[key]).find(Boolean) : entry) ?? '');
    let key = own;
    let copy = used.get(own) ?? 1;
    // Number the entries whose key is missing or was used before.
    while (!key || entries.has(key)) key = `${own}#${++copy}`;
    used.set(own, copy);
    entries.set(key, entry);
  }
  return entries;
}

/** Where a value is in a record. */
interface Spot {
  path: string;
  /** The path without the keys of entries, as the schema has it: "shots/" for every shot, and "shots/done" for its field. */
  kind: string;
}
const WHOLE: Spot = { path: '', kind: '' };

/** Returns the fields that tell a list's entries apart, or undefined if this is no list that merges by its entries. */
const keysOf = (of: SchemaName, { kind }: Spot): readonly string[] | undefined => {
  const { lists } = GROUPINGS[of];
  return Object.hasOwn(lists, kind) ? lists[kind] : undefined;
};

function inside(of: SchemaName, spot: Spot, key: string): Spot {
  const { path, kind } = spot;
  // A slash in a key would look like a level of its own.
  const name = key.replaceAll('/', '|');
  const isField = !kind || kind.endsWith('/');
  return {
    path: path ? `${path}/${name}` : name,
    kind: keysOf(of, spot) ? `${kind}/` : isField ? kind + key : `${kind}/${key}`,
  };
}

/** Whether a field of a record doesn't merge with the others. */
const isApart = (of: SchemaName, field: string): boolean =>
  ['id', 'updatedAt', 'fieldTimes'].includes(field) || !!GROUPINGS[of].apart?.includes(field);

/** Returns the values inside a value that merge one by one, or null if it merges as a whole. */
function partsOf(of: SchemaName, spot: Spot, value: unknown): Map<string, unknown> | null {
  const keys = keysOf(of, spot);
  if (keys) return entriesOf(value, keys);
  const isEntry = spot.kind.endsWith('/') && isObject(value);
  const { maps, defaults } = GROUPINGS[of];
  const isMap = defaults ? isObject(value ?? {}) && !spot.kind.includes('/') : maps?.includes(spot.kind);
  if (spot !== WHOLE && !isEntry && !isMap) return null;
  const parts = Object.entries(isObject(value) ? value : {});
  return new Map(spot === WHOLE ? parts.filter(([field]) => !isApart(of, field)) : parts);
}

/** Fields that only make sense together count as one unit, which is named after the first. */
function unitAt(of: SchemaName, { path, kind }: Spot): string {
  const [first = kind] = GROUPINGS[of].together?.find(fields => fields.includes(kind)) ?? [];
  return first === kind
    ? path
    : path.slice(0, path.lastIndexOf('/') + 1) + first.slice(first.lastIndexOf('/') + 1);
}

const isEmpty = (value: unknown): boolean =>
  value == null || value === '' || (typeof value === 'object' && !Object.keys(value).length);

/**
 * Names the units that differ. Forms also store what was left empty. That is no change, and must not replace what was
 * typed on another device.
 */
export function changedUnits(of: SchemaName, before: object, after: object): string[] {
  const changed = new Set<string>();
  const compare = (spot: Spot, old: unknown, now: unknown): void => {
    if (same(old, now) || (isEmpty(old) && isEmpty(now) && !GROUPINGS[of].defaults)) return;
    const [first, second] = [partsOf(of, spot, old), partsOf(of, spot, now)];
    if (!first || !second) return void changed.add(unitAt(of, spot));
    const isList = !!keysOf(of, spot);
    for (const key of new Set([...first.keys(), ...second.keys()])) {
      const part = inside(of, spot, key);
      if (isList && first.has(key) !== second.has(key)) changed.add(part.path);
      else compare(part, first.get(key), second.get(key));
    }
    if (isList)
      for (const key of movedKeys([...first.keys()], [...second.keys()]))
        changed.add(`${inside(of, spot, key).path}/`);
  };
  compare(WHOLE, before, after);
  return [...changed];
}

// ---- Times ----

/** Returns a unit and everything that it is part of: "shots/a1/done", "shots/a1" and "shots". */
function pathsTo(unit: string): string[] {
  const ends = [...unit.matchAll(/\//g)].map(({ index }) => index);
  return [unit, ...ends.reverse().map(end => unit.slice(0, end))];
}

const noted = ({ fields }: Changes, unit: string): number =>
  (Object.hasOwn(fields, unit) && fields[unit]) || 0;

/** Returns when a unit last changed, alone or with what it is part of. */
export const lastChange = (changes: Changes, unit: string): number =>
  Math.max(changes.since, ...pathsTo(unit).map(path => noted(changes, path)));

/** Returns the later time of each unit. Leaves out those that are part of something that changed as late or later. */
export function joinChanges(...versions: Changes[]): Changes {
  const since = Math.max(...versions.map(version => version.since));
  const fields = new Map<string, number>();
  for (const version of versions)
    for (const [unit, at] of Object.entries(version.fields))
      fields.set(unit, Math.max(at, fields.get(unit) ?? 0));
  const isCovered = ([unit, at]: [string, number]): boolean =>
    at <= since || pathsTo(unit).some(path => path !== unit && (fields.get(path) ?? 0) >= at);
  return { since, fields: Object.fromEntries([...fields].filter(entry => !isCovered(entry))) };
}

// ---- Merging ----

/** A value in one of two versions of a record. */
interface Side {
  value: unknown;
  /** When it last changed, or something around it did as a whole. */
  changed: number;
  changes: Changes;
  /** When each unit last changed, including whatever is in it. */
  last: ReadonlyMap<string, number>;
  pulledAt: number;
}

function sideOf(record: object, changes: Changes): Side {
  const last = new Map<string, number>();
  for (const [unit, at] of Object.entries(changes.fields))
    // A new place in the list is no change of the entry.
    if (!unit.endsWith('/'))
      for (const path of pathsTo(unit)) last.set(path, Math.max(at, last.get(path) ?? 0));
  const { pulledAt } = record as { pulledAt?: unknown };
  return { value: record, changed: changes.since, changes, last, pulledAt: time(pulledAt) };
}

/**
 * Two devices that each apply a calendar edit to one version of a booking stamp it with the same time. In that case, the
 * later calendar edit wins. All other ties go to `here`.
 */
const isLater = (there: Side, here: Side): boolean =>
  there.changed > here.changed || (there.changed === here.changed && there.pulledAt > here.pulledAt);

/** Returns `here`, with each unit that was changed later in `there`. */
export function mergeUnits(
  of: SchemaName,
  here: object,
  there: object,
  changesHere: Changes,
  changesThere: Changes,
): object {
  const merged = mergeValues(of, WHOLE, sideOf(here, changesHere), sideOf(there, changesThere));
  const apart = Object.entries(here).filter(([field]) => isApart(of, field));
  return { ...Object.fromEntries(apart), ...(merged as object) };
}

function mergeValues(of: SchemaName, spot: Spot, here: Side, there: Side): unknown {
  const [ours, theirs] = [partsOf(of, spot, here.value), partsOf(of, spot, there.value)];
  if (!ours || !theirs) return isLater(there, here) ? there.value : here.value;

  const isList = !!keysOf(of, spot);
  const orderIn = ({ changes }: Side, parts: ReadonlyMap<string, unknown>): Order => ({
    keys: [...parts.keys()],
    movedAt: key => lastChange(changes, `${inside(of, spot, key).path}/`),
  });
  const keys = isList
    ? mergeOrders(orderIn(here, ours), orderIn(there, theirs))
    : new Set([...ours.keys(), ...theirs.keys()]);

  const merged = [...keys].flatMap((key): [string, unknown][] => {
    const part = inside(of, spot, key);
    // An entry that one version lacks stays if it was added, or changed after it had been removed there.
    const isWhole = isList && ours.has(key) !== theirs.has(key);
    const sideIn = (side: Side, parts: ReadonlyMap<string, unknown>): Side => {
      const changed = isWhole ? side.last.get(part.path) : noted(side.changes, unitAt(of, part));
      return { ...side, value: parts.get(key), changed: Math.max(side.changed, changed ?? 0) };
    };
    const [mine, other] = [sideIn(here, ours), sideIn(there, theirs)];
    const later = isLater(other, mine) ? other : mine;
    const value = isWhole ? later.value : mergeValues(of, part, mine, other);
    return value === undefined ? [] : [[key, value]];
  });
  if (!merged.length && !ours.size) {
    // Null means that the list was never edited.
    const isEmptied = here.value === null && same(there.value, []) && there.changed >= here.changed;
    return isEmptied ? there.value : here.value;
  }
  // All entries were reset to the app's defaults, and none has changed since.
  if (!merged.length && there.value === undefined && GROUPINGS[of].defaults) return undefined;
  return isList ? merged.map(([, value]) => value) : Object.fromEntries(merged);
}
