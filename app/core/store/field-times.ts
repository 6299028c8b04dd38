/**
 * Stores on each record when its units (see `field-units.ts`) last changed, so that two devices that change different ones
 * both keep their change. Settings such as the profile, and the parts of a booking, have such notes too.
 */
import { isObject } from '../base/value';
import { same } from './compare';
import { changedUnits, joinChanges, lastChange, mergeUnits, type Changes } from './field-units';
import type { Booking, Lists, Stored, Timed } from './model';
import { ALL_LISTS, GROUPINGS, PART_NAMES, PARTS, type SchemaName } from './schema';
import { time } from './shape';

const ts = (record: Timed): number => time(record.updatedAt);

const isNoted = ({ fieldTimes, updatedAt }: Timed): boolean =>
  isObject(fieldTimes) && isObject(fieldTimes.fields) && fieldTimes.at === updatedAt;

/** Returns when the units of a record last changed. Without valid notes, all of it changed at its own time. */
function timesOf(record: Timed): Changes {
  const at = ts(record);
  const { since, fields } = (isNoted(record) && record.fieldTimes) || { since: at, fields: {} };
  // A later time in a damaged copy would undo every edit to come.
  const limited = (noted: unknown): number => Math.min(time(noted), at);
  return {
    since: limited(since),
    fields: Object.fromEntries(Object.entries(fields).map(([unit, changed]) => [unit, limited(changed)])),
  };
}

const withTimes = <T extends Timed>(record: T, at: number, changes: Changes): T => ({
  ...record,
  updatedAt: at,
  fieldTimes: { at, ...joinChanges(changes) },
});

/** Returns a record or a part of one in the form in which it is compared and merged. */
const formOf = (of: SchemaName, record: object): object => GROUPINGS[of].form?.of({ ...record }) ?? record;

/** Returns the names of the units (see `field-units.ts`) that differ in two versions of a record. */
export const changedFields = (of: SchemaName, before: object, after: object): string[] =>
  changedUnits(of, formOf(of, before), formOf(of, after));

/** Tells which changed units the app filled in by itself: see `fill` in `database.ts`. */
export type IsFilled = (unit: string) => boolean;

/** Notes which units an edit changed. Call it once the record has its final timestamp. */
export function noteChanges(of: SchemaName, before: Timed, after: Timed, isFilled?: IsFilled): void {
  if (of === 'bookings') notePartChanges(before, after, isFilled);
  const at = ts(after);
  if (at === ts(before) || isNoted(after)) return;
  const { since, fields } = timesOf(before);
  const changed = changedFields(of, before, after).map(unit => [
    unit,
    isFilled?.(unit) ? lastChange({ since, fields }, unit) + 1 : at,
  ]);
  Object.assign(after, withTimes({}, at, { since, fields: { ...fields, ...Object.fromEntries(changed) } }));
}

function notePartChanges(before: Partial<Booking>, after: Partial<Booking>, isFilled?: IsFilled): void {
  for (const name of PART_NAMES) {
    const part = after[name];
    // Two devices can each start the booking's budget or board, which then merge. A new document merges with no other.
    const old = before[name] ?? (PARTS[name].goneAt ? part : {});
    if (isObject(part) && isObject(old)) noteChanges(name, old, part, isFilled);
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
export const withLaterTime = <T extends Timed>(record: T, at: number): T =>
  withTimes(record, at, timesOf(record));

/** Returns `winner`, the version that wins ties, with each unit that was changed later in the other version. */
export function mergeFields<T extends Timed>(of: SchemaName, winner: T, other: T): T {
  const [ours, theirs] = [timesOf(winner), timesOf(other)];
  if (same(ours, theirs)) return winner;
  const [mine, others] = [formOf(of, winner), formOf(of, other)];
  const merged = mergeUnits(of, mine, others, ours, theirs);
  const changes = joinChanges(ours, theirs);
  if (same(merged, mine) && same(changes, ours)) return winner;
  // Make the result newer than both versions, so that every device adopts it.
  const at = Math.max(ts(winner), ts(other)) + 1;
  return withTimes((GROUPINGS[of].form?.stored({ ...merged }) ?? merged) as T, at, changes);
}
