/** Stores an import as one change, and undoes it as far as nothing has touched its records since. */
import { db, update } from '../../../core/store/database';
import { draftOf, type Database, type Draft, type Stored } from '../../../core/store/model';
import { carry, type ImportOutcome, type ImportSource } from './carry';
import type { Plan } from './plan';

/** Counts of items. `kept` ones were changed or used after the import, so they stay. */
export interface UndoResult {
  removed: number;
  restored: number;
  kept: number;
}

/** Ask `roomForGear` first, with the same arguments. */
export function applyGearImport(plan: Plan, source: ImportSource = {}): ImportOutcome {
  let outcome!: ImportOutcome;
  update((draft, track) => {
    outcome = carry(draft, plan, source);
    const before = new Map<string, Stored>(
      [...outcome.before, ...outcome.kitsBefore].map(old => [old.id, old]),
    );
    for (const list of ['gear', 'kits'] as const)
      for (const record of draft[list]) if (before.has(record.id)) track(list, record, before.get(record.id));
  });
  const changed = new Set([...outcome.added, ...outcome.updated, ...outcome.kits]);
  for (const { id, updatedAt } of [...db.gear, ...db.kits])
    if (changed.has(id) && updatedAt) {
      outcome.times.set(id, updatedAt);
      outcome.at = Math.max(outcome.at, updatedAt);
    }
  return outcome;
}

export function undoGearImport(outcome: ImportOutcome): UndoResult {
  // Deletion marks must be later than the records, or a merge with an older copy would bring those back.
  const now = Math.max(Date.now(), outcome.at + 1);
  const untouched = ({ id, updatedAt }: Stored): boolean =>
    updatedAt === (outcome.times.get(id) ?? outcome.at);

  const removeAdded = <T extends Stored>(
    draft: Draft<Database>,
    list: T[],
    added: string[],
    used: string[],
  ) => {
    const [made, inUse] = [new Set(added), new Set(used)];
    const present = list.filter(({ id }) => made.has(id));
    const gone = new Set(present.filter(record => untouched(record) && !inUse.has(record.id)));
    for (const { id } of gone) draft.deleted[id] = now;
    return {
      list: list.filter(record => !gone.has(record)),
      done: gone.size,
      kept: present.length - gone.size,
    };
  };
  const restore = <T extends Stored>(list: T[], copies: T[]) => {
    const before = new Map(copies.map(copy => [copy.id, copy]));
    const present = list.filter(({ id }) => before.has(id));
    const back = new Set(present.filter(untouched));
    return {
      list: list.map(record =>
        back.has(record) ? { ...(before.get(record.id) ?? record), updatedAt: now } : record,
      ),
      done: back.size,
      kept: present.length - back.size,
    };
  };

  let undone!: UndoResult;
  update(draft => {
    // Kits go first: an item isn't in use when only the import's own kit holds it.
    const bookedKits = draft.bookings.flatMap(({ kits }) => kits ?? []);
    const remainingKits = removeAdded(draft, draft.kits, outcome.kitsAdded, bookedKits).list;
    draft.kits = restore(remainingKits, draftOf(outcome.kitsBefore)).list;

    const usedGear = [...draft.bookings, ...draft.kits].flatMap(({ gear }) => gear ?? []);
    const removed = removeAdded(draft, draft.gear, outcome.added, usedGear);
    const restored = restore(removed.list, draftOf(outcome.before));
    draft.gear = restored.list;
    undone = { removed: removed.done, restored: restored.done, kept: removed.kept + restored.kept };
  });
  return undone;
}
