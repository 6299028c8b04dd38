/**
 * A stored database that can't be parsed may still be repaired by hand, so its text is kept under a key of its own. It is
 * deleted only when the user agrees, or when its space is needed after they saved it as a file.
 */
import { DAMAGED_DATABASE, DAMAGED_SAVED, DATABASE } from '../keys';
import { lsGet, lsSet } from './device';

/** Damaged text that there was no room to move. It is still under the database's key. */
let unmoved = '';

/** Texts that were damaged at different times are kept together, a blank line apart. */
const joined = (...texts: (string | null)[]): string => texts.filter(Boolean).join('\n\n');

/** Returns all damaged text on this device, or an empty string. */
export const damagedCopy = (): string => joined(lsGet(DAMAGED_DATABASE), unmoved);

export function keepDamagedText(text: string): void {
  const earlier = lsGet(DAMAGED_DATABASE);
  if (earlier?.includes(text)) return;
  lsSet(DAMAGED_SAVED, null);
  const all = joined(earlier, text);
  if (lsSet(DAMAGED_DATABASE, all)) return;
  // There is no room for two copies, so move it.
  lsSet(DATABASE, null);
  if (lsSet(DAMAGED_DATABASE, all)) return;
  lsSet(DATABASE, text);
  unmoved = text;
}

/** Whether writing the database would destroy the only copy of damaged text. */
export const blocksDatabase = (): boolean => !!unmoved;

/** Records that the user saved the damaged copy as a file, so that its space may be reused. */
export function markDamagedSaved(): void {
  // If not even the mark fits, the space is needed already.
  if (unmoved || !lsSet(DAMAGED_SAVED, '1')) dropDamaged();
}

export function dropDamaged(): void {
  if (unmoved) lsSet(DATABASE, null);
  unmoved = '';
  lsSet(DAMAGED_DATABASE, null);
  lsSet(DAMAGED_SAVED, null);
}

/** Deletes the damaged copy if the user saved it as a file. Returns whether it did. */
export function dropDamagedIfSaved(): boolean {
  if (!lsGet(DAMAGED_SAVED)) return false;
  dropDamaged();
  return !lsGet(DAMAGED_SAVED);
}
