/**
 * Notes on a record when each of its fields last changed, so that two devices that change different fields both keep
 * their change. Settings such as the profile have such notes too.
 */
import { isObject } from '../base/value';
import { canon, same } from './compare';
import type { Lists, Stored, Timed } from './model';
import { ALL_LISTS, groupFields, ORDER, SETTINGS, type Described, type FieldPath } from './schema';
import { FIELD_TIMES_KEPT, time } from './shape';

/** The value of a record's or setting's `fieldTimes` property. Only this file reads it. */
interface FieldTimes {
  /**
   * The record's `updatedAt` when these notes were written. Older versions of the app and restores change only `updatedAt`.
   * The notes then don't tell what changed, and are ignored.
   */
  at: number;
  /** Fields that are missing in `fields` last changed at this time or earlier. */
  since: number;
  fields: Record<string, number>;
}

/** No clock shows an earlier time. A setting with an older timestamp was never changed by the user. */
export const FIRST_CLOCK_TIME = Date.UTC(1980, 0);

const ts = (record: Timed): number => time(record.updatedAt);

function timesOf(record: Timed): FieldTimes | null {
  const times = (record as { fieldTimes?: unknown }).fieldTimes;
  if (!isObject(times) || !isObject(times.fields) || times.at !== ts(record)) return null;
  const fields = Object.entries(times.fields).map(([field, at]) => [field, time(at)]);
  return {
    at: times.at,
    since: time(times.since),
    fields: Object.fromEntries(fields) as FieldTimes['fields'],
  };
}

/** Treats all fields as changed at the record's own time. */
const wholeAt = (record: Timed): FieldTimes => ({ at: ts(record), since: ts(record), fields: {} });

const timeOf = ({ since, fields }: FieldTimes, field: string): number =>
  Math.max(since, (Object.hasOwn(fields, field) && fields[field]) || 0);

/** Returns the record with these field times. Those that aren't later than `since` are left out. */
const withTimes = <T extends Timed>(record: T, at: number, since: number, times: [string, number][]): T => {
  const fields = Object.fromEntries(times.filter(([, changed]) => changed > since));
  return { ...record, updatedAt: at, fieldTimes: { at, since, fields } };
};

function entryOf(holder: unknown, key: string): unknown {
  if (!Array.isArray(holder)) return isObject(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined;
  const lines = holder as Stored[];
  if (key !== ORDER) return lines.find(line => line.id === key);
  return lines.length ? lines.map(line => line.id) : undefined;
}

/** Returns a map or list of a record, such as "shots" or "callSheet/schedule". */
const mapIn = (record: object, path: string): unknown => path.split('/').reduce<unknown>(entryOf, record);

const valuesOf = (record: object, fields: readonly FieldPath[]): unknown[] =>
  fields.map(([field, entry]) =>
    entry === undefined ? entryOf(record, field) : entryOf(mapIn(record, field), entry),
  );

/** Returns a copy of an object or a list of lines with one value replaced, or removed if undefined. */
function withEntry(holder: unknown, key: string, value: unknown): object {
  if (Array.isArray(holder)) return withLine(holder as Stored[], key, value);
  const others = Object.entries(isObject(holder) ? holder : {}).filter(([other]) => other !== key);
  return Object.fromEntries(value === undefined ? others : [...others, [key, value]]);
}

/** @param other a record that has the map, if this one lacks it */
function withMapEntry(record: object, other: object, path: string, key: string, value: unknown): object {
  const map = mapIn(record, path) ?? (Array.isArray(mapIn(other, path)) ? [] : {});
  const [field = '', inner] = path.split('/');
  const changed = withEntry(map, key, value);
  return withEntry(
    record,
    field,
    inner === undefined ? changed : withEntry(entryOf(record, field), inner, changed),
  );
}

function withLine(lines: Stored[], id: string, value: unknown): Stored[] {
  if (id === ORDER) {
    const ids = (value ?? []) as string[];
    const placeOf = (line: Stored): number => (ids.includes(line.id) ? ids.indexOf(line.id) : ids.length);
    return lines.toSorted((a, b) => placeOf(a) - placeOf(b));
  }
  const at = lines.findIndex(line => line.id === id);
  if (value === undefined) return lines.filter(line => line.id !== id);
  return at < 0 ? [...lines, value as Stored] : lines.with(at, value as Stored);
}

const isEmpty = (value: unknown): boolean =>
  value == null || value === '' || (Array.isArray(value) && !value.length);

/**
 * Names the groups of fields that differ. Forms also store what was left empty. That is no change, and must not replace
 * what was typed on another device.
 */
export function changedFields(of: Described, before: object, after: object): string[] {
  const filled = (record: object, fields: readonly FieldPath[]): unknown[] =>
    valuesOf(record, fields).map(value => (isEmpty(value) ? null : value));
  return [...groupFields(of, before, after)]
    .filter(([, fields]) => !same(filled(before, fields), filled(after, fields)))
    .map(([name]) => name);
}

/** Notes which fields an edit changed. Call it once the record has its final timestamp. */
export function noteChanges(of: Described, before: Timed, after: Timed): void {
  const at = ts(after);
  if (at === ts(before) || timesOf(after)) return;
  const { since, fields } = timesOf(before) ?? wholeAt(before);
  const times = new Map(Object.entries(fields));
  for (const field of changedFields(of, before, after)) times.set(field, at);
  // A setting keeps its notes: they are few, and a device may be linked long after its set-up.
  const oldest = Object.hasOwn(SETTINGS, of) ? 0 : at - FIELD_TIMES_KEPT;
  const expired = [...times.values()].filter(changed => changed < oldest);
  Object.assign(after, withTimes({}, at, Math.max(since, ...expired), [...times]));
}

/** Notes the changes of all records that were replaced by a new object. */
export function noteReplaced(before: Lists, after: Lists): void {
  for (const list of ALL_LISTS) {
    const [old, current]: (readonly Stored[])[] = [before[list], after[list]];
    if (!old || !current || current.every((record, index) => record === old[index])) continue;
    const versions = new Map(old.map(record => [record.id, record]));
    for (const record of current) noteChanges(list, versions.get(record.id) ?? record, record);
  }
}

/** Returns the record with a later timestamp, without any field counting as changed. */
export function withLaterTime<T extends Timed>(record: T, at: number): T {
  const { since, fields } = timesOf(record) ?? wholeAt(record);
  return withTimes(record, at, since, Object.entries(fields));
}

/**
 * Returns `winner`, the version that wins as a whole, with each field that was changed later in the other version. If
 * either has no notes, `winner` is returned as it is.
 */
export function mergeFields<T extends Timed>(of: Described, winner: T, other: T): T {
  const ours = timesOf(winner);
  if (!ours) return winner;
  // A new device has a blank profile. If one field of it was changed, the others must not replace a full profile.
  const theirs = timesOf(other) ?? (ours.since < FIRST_CLOCK_TIME ? wholeAt(other) : null);
  if (!theirs || same(ours, theirs)) return winner;

  let merged: object = winner;
  const since = Math.max(ours.since, theirs.since);
  const times: [string, number][] = [];
  for (const [name, fields] of groupFields(of, winner, other, ours.fields, theirs.fields)) {
    const [here, there] = [timeOf(ours, name), timeOf(theirs, name)];
    times.push([name, Math.max(here, there)]);
    const values = valuesOf(other, fields);
    if (there < here || same(values, valuesOf(winner, fields))) continue;
    if (there === here && !winsTie(other, winner, fields)) continue;
    for (const [index, [field, entry]] of fields.entries()) {
      merged =
        entry === undefined
          ? withEntry(merged, field, values[index])
          : withMapEntry(merged, other, field, entry, values[index]);
    }
  }
  if (same(withTimes(merged, ts(winner), since, times), winner)) return winner;
  // Make the result newer than both versions, so that every device adopts it.
  return withTimes(merged as T, Math.max(ts(winner), ts(other)) + 1, since, times);
}

/**
 * Decides between values with equal timestamps the same way on all devices. Two devices that each apply a calendar edit
 * to the same version produce such values. In that case, the later calendar edit wins.
 */
function winsTie(x: Timed, y: Timed, fields: readonly FieldPath[]): boolean {
  const pulledAt = (record: object): number => time((record as { pulledAt?: unknown }).pulledAt);
  const [ours, theirs] = [valuesOf(x, fields), valuesOf(y, fields)];
  return pulledAt(x) === pulledAt(y) ? canon(ours) > canon(theirs) : pulledAt(x) > pulledAt(y);
}
