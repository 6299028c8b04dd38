/** The sentences of an equipment list's preview. */
import { money } from '../../core/base/rates';
import { count, joinWithDots } from '../../core/base/text';
import type { ImportOutcome } from '../../resources/gear/import/carry';
import type { IncomingItem } from '../../resources/gear/import/incoming';
import type { Action, PlanRow } from '../../resources/gear/import/plan';
import { addButtonLabel, formatNumber, outcomeSummary } from '../../resources/gear/import/wording';
import { GEAR_MAX } from '../documents/limits';

type Counts = Record<Action, number>;

/** What the import does with a shared kit. */
export const KIT = {
  make: 'is made as a kit',
  update: 'is updated',
  same: 'stays as it is: every item of it is skipped',
};

/** True if the list was made from this very item. */
export const isOwnItem = ({ item, match }: PlanRow): boolean => !!match && match.id === item.ref;

/** Why an item counts as a duplicate. `mine` is the name of the user's item, `theirs` the name in the list. */
const WHY = {
  own: () => 'This is your own item: the list was made from it',
  ref: (mine: string, theirs: string) =>
    `Added from this list before${mine === theirs ? '' : `, as “${mine}”`}`,
  serial: (mine: string) => `Same serial number as your “${mine}”`,
};

export const matchReason = (row: PlanRow): string =>
  WHY[isOwnItem(row) ? 'own' : row.why === 'ref' ? 'ref' : 'serial'](row.match?.name ?? '', row.item.name);

export const allOwnNote = (items: number): string =>
  items === 1
    ? 'This is your own item: the list was made from it. It is left as it is unless you choose otherwise.'
    : 'These are your own items: the list was made from them. They are left as they are unless you choose otherwise.';

export const cutNote = (cut: number): string =>
  `This list is longer than one link carries: only its first ${formatNumber(GEAR_MAX)} items are here, and ${count(cut, 'more item')} ${cut === 1 ? 'is' : 'are'} not. Ask for the rest in a second link.`;

/** @param sign the sender's currency sign */
export const itemDetails = (
  { category, serial, value = '', qty, location }: IncomingItem,
  sign: string,
): string =>
  joinWithDots(
    category,
    serial && `S/N ${serial}`,
    value !== '' && money(value, sign) + (Number(qty) > 1 ? ' each' : ''),
    location && `📍 ${location}`,
  );

export const summary = ({ add, update, skip }: Counts): string =>
  joinWithDots(
    add && `${formatNumber(add)} to add`,
    update && `${formatNumber(update)} to update`,
    skip && `${formatNumber(skip)} left as ${skip === 1 ? 'it is' : 'they are'}`,
  ) || 'Nothing to add.';

export function buttonLabel(counts: Counts, newKits: number): string {
  if (counts.add || counts.update) return addButtonLabel(counts);
  if (!newKits) return 'Nothing to add';
  return newKits === 1 ? 'Make the kit' : `Make ${newKits} kits`;
}

/** The toast for an import whose Undo could not be loaded. */
export function withoutUndo(outcome: ImportOutcome): string {
  const items = outcome.added.length + outcome.updated.length;
  if (!items && !outcome.kits.length) return 'Nothing changed';
  const done = items ? outcomeSummary({ ...outcome, skipped: 0 }) : 'Your kits are changed';
  return `${done}. Undo could not be loaded, so there is none for this import.`;
}
