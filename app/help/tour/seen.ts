/** Whether a walkthrough is running, and whether the set-up's was seen. Until it was, it starts by itself. */
import { lsGet, lsSet, storedKeys } from '../../core/store/device';

const KEY = 'huvo-tour';

/** Set if the key couldn't be stored. Without it, a shared link would wait for ever for the walkthrough to be seen. */
let seenHere = false;

/**
 * Where storage is blocked, the walkthrough counts as seen, or it would start again on every visit. The agreed terms are
 * stored by then, so a store without keys is a blocked one.
 */
export const tourSeen = (): boolean => seenHere || !!lsGet(KEY) || !storedKeys().length;

export function markTourSeen(): void {
  seenHere = !lsSet(KEY, 'done');
}

export const tourActive = (): boolean => !!document.querySelector('body > .tour');
