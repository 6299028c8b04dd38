/** The lock's own erase, and restarts that leave a sentence for the next screen. */
import { keptByErase, WIPED_NOTICE } from '../core/keys';
import { discardAfterErase, syncEngine } from '../core/store/database';
import { pageLocation, tabGet, tabSet, tabTake } from '../core/store/device';
import { clearKeys, clearStorage, ERASED, erasedElsewhere } from '../core/store/windows';
import { holdCfg, readCfg, saveCfg } from './config';
import { dropDataKey } from './data-key';
import { wereErased, type SavedCopy } from './saved-copy';
import { forgetSecrets } from './secrets';

export const PIN_SET_ELSEWHERE = 'A PIN was just set in another tab: enter it here.';

/**
 * Returns the sentence that the last restart left for this start, or an empty string.
 * @param take whether to remove it, so that it is shown only once
 */
export const notice = (take = true): string => (take ? tabTake(WIPED_NOTICE) : tabGet(WIPED_NOTICE)) ?? '';

/** Forgets the settings, the key and the secrets, so that this window can't write anything of an erased device. */
export function letGo(): void {
  dropDataKey();
  forgetSecrets();
  holdCfg(null);
}

/** Reloads the page. Never resolves, so that nothing after it runs. */
export function restart(sentence?: string): Promise<never> {
  if (sentence) tabSet(WIPED_NOTICE, sentence);
  pageLocation.reloadIn(0);
  return new Promise(() => {});
}

/**
 * Discards this window's data and restarts. Call it when another window has erased the device or set up a new data
 * key, after which this window must not write anything.
 */
export function abandonKey(): Promise<never> {
  if (readCfg()) return dropAndRestart(PIN_SET_ELSEWHERE);
  erasedElsewhere();
  return dropAndRestart();
}

/** Reloads the app without saving anything that this window holds in memory. */
export function dropAndRestart(sentence?: string): Promise<never> {
  discardAfterErase();
  letGo();
  return restart(sentence);
}

/** Erases everything on this device, including preferences and the agreed terms. Linked storage is not touched. */
export async function wipe(reason?: string): Promise<never> {
  letGo();
  syncEngine()?.forget();
  discardAfterErase();
  await clearStorage();
  return restart(reason);
}

/** Removes erased data that a crash brought back, and restarts with what the user has entered since the erase. */
export function eraseAgain({ lock, erased }: SavedCopy): Promise<never> {
  letGo();
  syncEngine()?.forget();
  discardAfterErase();
  // Another window may have done this already.
  const stored = readCfg();
  if (!stored || !wereErased(stored, erased)) return restart();
  clearKeys(keptByErase);
  if (!lock) return restart(ERASED);
  saveCfg(lock);
  return restart();
}
