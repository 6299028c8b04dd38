/** What restoring a backup would do to the data of this device, in words. */
import { count } from '../core/base/text';
import { cloud } from '../core/store/cloud';
import { db } from '../core/store/database';
import type { ListName, Stored } from '../core/store/model';
import { carries } from '../core/store/restore';
import { normalise } from '../core/store/shape';

const KINDS: [list: ListName, one: string, many: string][] = [
  ['bookings', 'booking', 'bookings'],
  ['crew', 'person', 'people'],
  ['gear', 'item', 'items'],
  ['kits', 'kit', 'kits'],
  ['venues', 'venue', 'venues'],
  ['insurance', 'policy', 'policies'],
  ['shifts', 'day of hours', 'days of hours'],
  ['logs', 'timecode log', 'timecode logs'],
  ['projectTemplates', 'job type', 'job types'],
];
/** Those that a question counts, of what the file holds. */
const COUNTED = KINDS.slice(0, 3);

const and = new Intl.ListFormat('en-GB', { type: 'conjunction' });
const or = new Intl.ListFormat('en-GB', { type: 'disjunction' });

/** What this device has and the backup lacks, which a restore deletes, and what the backup leaves alone. */
function whatGoes(backup: object): string {
  const after = normalise(backup);
  const lost: string[] = [];
  const kept: string[] = [];
  for (const [list, one, many] of KINDS) {
    const here: readonly Stored[] = db[list];
    if (!here.length) continue;
    if (!carries(backup, list)) {
      kept.push(many);
      continue;
    }
    const there = new Set(after[list].map(({ id }) => id));
    const gone = here.filter(({ id }) => !there.has(id)).length;
    if (gone) lost.push(count(gone, one, many));
  }
  return [
    lost.length && ` What is here and not in the file will be deleted: ${and.format(lost)}.`,
    kept.length && ` It does not carry ${or.format(kept)}: those stay as they are.`,
  ]
    .filter(Boolean)
    .join('');
}

/** For every question about replacing the data: a restore reaches the other devices too. */
export const othersFollow = (): string =>
  cloud.adapter ? ' Your other devices follow at their next sync.' : '';

export function restoreQuestion(backup: object): string {
  const after = normalise(backup);
  const holds = COUNTED.filter(([list]) => carries(backup, list)).map(([list, one, many]) =>
    count(after[list].length, one, many),
  );
  return `Replace your current data with this file? It holds ${holds.join(', ')}.${whatGoes(backup)}${othersFollow()}`;
}

/** The same for an automatic backup, which the person chose by its name. */
export const cloudRestoreQuestion = (name: string, backup: object): string =>
  `Replace the data on this device with ${name}?${whatGoes(backup)}${othersFollow()}`;
