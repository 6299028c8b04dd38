/**
 * Stores on each record when its units (see `field-units.ts`) last changed, so that two devices that change different
 * ones both keep their change. Settings such as the profile, and the parts of a booking, have such notes too.
 */
import { isObject } from '../base/value';
import { canon, same } from './compare';
import { jointOf, orderOf, takeApart, valueAt, withUnits } from './field-units';
import type { Booking, Lists, Stored, Timed } from './model';
import { ALL_LISTS, GROUPINGS, PART_NAMES, PARTS, type SchemaName } from './schema';
import { time } from './shape';

/** The value of a record's or setting's `fieldTimes` property. Only this file reads it. */
interface FieldTimes {
  /**
   * The record's `updatedAt` when these notes were written. Older versions of the app and restores change only `updatedAt`.
   * The notes then don't tell what changed, and are ignored.
   */
  at: number;
  /** Units that are missing in `fields` last changed at this time or earlier. */
  since: number;
  /**
   * The times by unit. The previous version of the app merges some units as one (`joint` in the schema), and keeps one time
   * for them, under the plain name of the first. Of the group that begins with the date, "date" is this joint time, "date/"
   * the time of the date itself, and "/date" the joint time as this version last wrote it. If "date" differs from "/date",
   * the previous version has changed something in the group since.
   */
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

const repeated = (joint: string): string => `/${joint}`;

function timeOf(of: SchemaName, { since, fields }: FieldTimes, unit: string): number {
  const noted = (name: string): number => (Object.hasOwn(fields, name) && fields[name]) || 0;
  const [joint = ''] = jointOf(of, unit) ?? [];
  // The previous version of the app doesn't say which unit of a group it has changed.
  const jointly = noted(joint) === noted(repeated(joint)) ? 0 : noted(joint);
  return Math.max(since, noted(unit), jointly);
}

/** Returns the record with these times. Those that aren't later than `since` are left out. */
const withTimes = <T extends Timed>(record: T, at: number, since: number, times: Map<string, number>): T => {
  const fields = Object.fromEntries([...times].filter(([, changed]) => changed > since));
  return { ...record, updatedAt: at, fieldTimes: { at, since, fields } };
};

const isEmpty = (value: unknown): boolean =>
  value == null || value === '' || (Array.isArray(value) && !value.length);

/**
 * Names the units that differ. Forms also store what was left empty. That is no change, and must not replace what was
 * typed on another device.
 */
export function changedFields(of: SchemaName, before: object, after: object): string[] {
  const [old, now] = [takeApart(of, before), takeApart(of, after)];
  const filled = (values: unknown[] = []): unknown[] | null =>
    values.every(isEmpty) ? null : values.map(value => (isEmpty(value) ? null : value));
  const units = new Set([...old.values.keys(), ...now.values.keys()]);
  const sorted = [...now.orders].filter(([list, keys]) => isReordered(old.orders.get(list), keys));
  return [
    ...[...units].filter(unit => !same(filled(old.values.get(unit)), filled(now.values.get(unit)))),
    ...sorted.map(([list]) => orderOf(list)),
  ];
}

/** Adding and removing entries doesn't count, or it would undo the order that another device has made. */
function isReordered(before: readonly string[] = [], after: readonly string[]): boolean {
  const [old, now] = [new Set(before), new Set(after)];
  const left = before.filter(key => now.has(key));
  return after.filter(key => old.has(key)).some((key, at) => key !== left[at]);
}

/** Notes which units an edit changed. Call it once the record has its final timestamp. */
export function noteChanges(of: SchemaName, before: Timed, after: Timed): void {
  if (of === 'bookings') notePartChanges(before, after);
  const at = ts(after);
  if (at === ts(before) || timesOf(after)) return;
  const old = timesOf(before) ?? wholeAt(before);
  const units = [...takeApart(of, before).values.keys(), ...Object.keys(old.fields)];
  const times = new Map(units.map(unit => [unit, timeOf(of, old, unit)]));
  for (const unit of changedFields(of, before, after)) {
    times.set(unit, at);
    for (const joint of jointOf(of, unit)?.slice(0, 1) ?? []) times.set(joint, at).set(repeated(joint), at);
  }
  Object.assign(after, withTimes({}, at, old.since, times));
}

function notePartChanges(before: Partial<Booking>, after: Partial<Booking>): void {
  for (const name of PART_NAMES) {
    const part = after[name];
    // Two devices can each start the booking's budget or board, which then merge. A new document merges with no other.
    const old = before[name] ?? (PARTS[name].goneAt ? part : {});
    if (isObject(part) && isObject(old)) noteChanges(name, old, part);
  }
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
  return withTimes(record, at, since, new Map(Object.entries(fields)));
}

/**
 * Returns `winner`, the version that wins as a whole, with each unit that was changed later in the other version. If
 * either has no notes, `winner` is returned as it is.
 */
export function mergeFields<T extends Timed>(of: SchemaName, winner: T, other: T): T {
  const ours = timesOf(winner);
  if (!ours) return winner;
  // A new device has a blank profile. If one field of it was changed, the others must not replace a full profile.
  const theirs = timesOf(other) ?? (ours.since < FIRST_CLOCK_TIME ? wholeAt(other) : null);
  if (!theirs || same(ours, theirs)) return winner;

  const [here, there] = [takeApart(of, winner).values, takeApart(of, other).values];
  const times = new Map<string, number>();
  const taken = new Set<string>();
  for (const unit of new Set(
    [here, there].flatMap(values => [...values.keys()]).concat(notedIn(ours, theirs)),
  )) {
    const [at, otherAt] = [timeOf(of, ours, unit), timeOf(of, theirs, unit)];
    times.set(unit, Math.max(at, otherAt));
    const isTie = otherAt === at && winsTie(other, winner, there.get(unit), here.get(unit));
    if (otherAt > at || isTie) taken.add(unit);
  }
  const merged = withUnits(of, winner, other, unit => taken.has(unit));
  const since = Math.max(ours.since, theirs.since);
  // Make the result newer than both versions, so that every device adopts it.
  const at = Math.max(ts(winner), ts(other)) + 1;
  for (const joint of GROUPINGS[of].joint ?? []) {
    const [name = ''] = joint;
    const versions = [winner, other].map((version, index) => ({
      changed: timeOf(of, index ? theirs : ours, name),
      isMerged: joint.every(path => same(valueAt(version, path), valueAt(merged, path))),
    }));
    const last = Math.max(...versions.map(({ changed }) => changed));
    const isNew = versions.some(({ changed, isMerged }) => changed === last && !isMerged);
    for (const key of [name, repeated(name)]) times.set(key, isNew ? at : last);
  }
  if (same(withTimes(merged, ts(winner), since, times), winner)) return winner;
  return withTimes(merged, at, since, times);
}

const notedIn = (...versions: FieldTimes[]): string[] =>
  versions.flatMap(({ fields }) => Object.keys(fields));

/**
 * Decides between values with equal timestamps the same way on all devices. Two devices that each apply a calendar edit
 * to the same version produce such values. In that case, the later calendar edit wins.
 */
function winsTie(x: Timed, y: Timed, ours: unknown[] | undefined, theirs: unknown[] | undefined): boolean {
  if (same(ours, theirs)) return false;
  const pulledAt = (record: object): number => time((record as { pulledAt?: unknown }).pulledAt);
  const absent = (ours ?? theirs ?? []).map(() => null);
  const [a, b] = [canon(ours ?? absent), canon(theirs ?? absent)];
  return a !== b && (pulledAt(x) === pulledAt(y) ? a > b : pulledAt(x) > pulledAt(y));
}
