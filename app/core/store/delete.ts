/** Deletes a record and all references to it, and leaves a deletion mark so that no merge brings it back. */
import { update } from './database';
import { withLaterTime } from './field-times';
import type { ListName, Stored } from './model';
import { withoutReferences, type IsGone } from './references';
import { ALL_LISTS, LISTS } from './schema';
import { time } from './shape';
import { editTime, lastEdit } from './stamps';

export const remove = (list: ListName, id: string): true =>
  update(db => {
    const isGone: IsGone = (from, other) => from === list && other === id;
    const deleted = (db[list] as Stored[]).filter(record => record.id === id);
    db.deleted[id] = editTime(Math.max(time(db.deleted[id]), ...deleted.map(lastEdit)));
    for (const name of ALL_LISTS) {
      const records: Stored[] = db[name];
      const left = name === list ? records.filter(record => record.id !== id) : records;
      Object.assign(db, { [name]: left.map(record => detached(name, record, isGone)) });
    }
  });

function detached(list: ListName, record: Stored, isGone: IsGone): Stored {
  const { references = {}, looseReferences = {} } = LISTS[list];
  const left = withoutReferences(record, references, isGone);
  // Adding 1 makes the record win against unchanged copies on other devices, but lose to a real edit made there
  // meanwhile. No field counts as changed, because a merge removes the reference by itself.
  if (left !== record) return withLaterTime(left, time(record.updatedAt) + 1);
  const loose = withoutReferences(record, looseReferences, isGone);
  if (loose === record) return record;
  const cleared = Object.fromEntries(Object.keys(looseReferences).map(field => [field, null]));
  return { ...cleared, ...loose, updatedAt: editTime(record.updatedAt) };
}
