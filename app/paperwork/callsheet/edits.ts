/**
 * Three-way merge for the call sheet editor. Another window or device can save while a draft is open, so a save applies
 * only the difference between two copies to what is stored now.
 */
import { same } from '../../core/store/compare';
import type { Booking, CallSheet, ScheduleLine } from '../../core/store/model';
import { isFilled } from './stored-sheet';

/** The parts of a booking that the editor changes. */
export type EditedParts = Pick<Booking, 'callSheet' | 'crewCall'>;

/** Returns `target` with the changes that lead from `from` to `to`. A part without changes is returned as it is. */
export const replayEdits = (target: EditedParts, from: EditedParts, to: EditedParts): EditedParts => ({
  callSheet: applySheet(target.callSheet, from.callSheet, to.callSheet),
  crewCall: applyFields(target.crewCall, from.crewCall, to.crewCall),
});

function applySheet(target?: CallSheet, from: CallSheet = {}, to: CallSheet = {}): CallSheet | undefined {
  if (same(from, to)) return target;
  return {
    ...applyFields(target, from, to),
    include: applyFields(target?.include, from.include, to.include),
    schedule: applyLines(target?.schedule, from.schedule, to.schedule).filter(isFilled),
  };
}

/** Lines are matched by id. A line that was edited here and removed elsewhere comes back, so no typing is lost. */
function applyLines(
  target: readonly ScheduleLine[] = [],
  from: readonly ScheduleLine[] = [],
  to: readonly ScheduleLine[] = [],
): ScheduleLine[] {
  const byLineId = (lines: readonly ScheduleLine[]): Map<string, ScheduleLine> =>
    new Map(lines.map(line => [line.id, line]));
  const [result, before, after] = [byLineId(target), byLineId(from), byLineId(to)];
  for (const id of before.keys()) if (!after.has(id)) result.delete(id);
  for (const [id, line] of after)
    if (!same(before.get(id), line))
      result.set(id, applyFields(result.get(id) ?? line, before.get(id), line) ?? line);
  return [...result.values()];
}

function applyFields<T extends object>(target: T | undefined, from?: T, to?: T): T | undefined {
  const fieldsOf = (record: object = {}): Map<string, unknown> => new Map(Object.entries(record));
  const [result, before, after] = [fieldsOf(target), fieldsOf(from), fieldsOf(to)];
  const changed = [...before.keys(), ...after.keys()].filter(key => !same(before.get(key), after.get(key)));
  if (!changed.length) return target;
  for (const key of changed)
    if (after.has(key)) result.set(key, after.get(key));
    else result.delete(key);
  return Object.fromEntries(result) as T;
}
