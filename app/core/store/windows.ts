/**
 * Keeps the app's windows on one device consistent: each merges what the others save, and an erase empties them
 * all.
 */
import { DATABASE, ERASING, keptByErase, WIPED } from '../keys';
import { dropDamaged } from './damaged';
import {
  flush,
  wasErased,
  isSealed,
  discardAfterErase,
  persistLocal,
  reload,
  replace,
  syncEngine,
  mergeIn,
  unsealForErase,
} from './database';
import { deleteObjects, lsGet, lsSet, page, tabSet } from './device';
import { readCopy } from './disk';
import { blank } from './model';

const ERASED = 'Everything on this device was erased.';
/**
 * Fired on the window before its storage keys are removed, so that the lock discards its key and writes no more
 * vaults.
 */
const ERASED_EVENT = 'zarn-erased';

/** True once this window has started an erase. */
let erasing = false;

function removeKeys(): void {
  try {
    for (const key of Object.keys(localStorage))
      if (/^(huvo-|msal\.)/.test(key) && !keptByErase(key)) localStorage.removeItem(key);
  } catch {
    // localStorage is blocked, so there is nothing to remove.
  }
}

/** Erases all data on this device and in every open window, then reloads the page. */
export async function eraseAll(): Promise<void> {
  try {
    await syncEngine()?.unlink();
  } catch {
    // A failed sign-out must not stop the erase. The storage is forgotten locally either way.
  }
  syncEngine()?.forget();
  erasing = true;
  // The order matters. Removing the database makes room for the erase signal, and other windows must get that
  // signal before the blank database, or they would merge with it and write their data back.
  lsSet(DATABASE, null);
  dropDamaged();
  lsSet(ERASING, String(Date.now()));
  unsealForErase();
  replace({ ...blank(), updatedAt: Date.now() });
  persistLocal();
  dispatchEvent(new Event(ERASED_EVENT));
  removeKeys();
  await deleteObjects();
  tabSet(WIPED, ERASED);
  page.reloadIn(600);
}

/** Handles an erase by another window: discards this window's data without writing it, then reloads. */
export function erasedElsewhere(): void {
  if (wasErased()) return;
  syncEngine()?.forget();
  discardAfterErase();
  dispatchEvent(new Event(ERASED_EVENT));
  tabSet(WIPED, ERASED);
  page.reloadIn(700);
}

function onStorageEvent({ key, newValue }: Pick<StorageEvent, 'key' | 'newValue'>): void {
  if (key === ERASING && newValue) return erasedElsewhere();
  if (key !== DATABASE || !newValue || isSealed() || wasErased()) return;
  // Another window saved before it got the erase signal. Overwrite that with the blank database.
  if (erasing) return flush();
  const copy = readCopy(newValue);
  if (copy && mergeIn(copy) && diskIsBehind(newValue)) persistLocal();
}

/**
 * Returns whether localStorage, as it is now, still lacks something from this window. `storage` events can lag
 * behind, and answering each outdated one with a write would flood the windows with events.
 */
function diskIsBehind(eventValue: string): boolean {
  const text = lsGet(DATABASE);
  const copy = text === eventValue ? null : readCopy(text);
  return !copy || mergeIn(copy);
}

export function watchOtherWindows(): void {
  addEventListener('storage', onStorageEvent);
  // A page in the back/forward cache receives no `storage` events.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted && !isSealed() && !wasErased()) reload();
  });
}

/** Chromium needs one task to fetch a change, one to apply it to `localStorage`, and one to fire `storage`. */
const QUIET_TASKS = 3;
/** Stops the wait if another window never stops writing. */
const MOST_TASKS = 100;

/**
 * Runs a dialog that blocks the page, then merges what other windows saved meanwhile. Reading `localStorage` straight
 * after the dialog is not enough: Chromium serves it from a cache, which is updated by tasks that were blocked too.
 */
export async function whileBlocked<T>(dialog: () => T): Promise<T> {
  const before = lsGet(DATABASE);
  const answer = dialog();
  let quiet = 0;
  const restart = (): void => void (quiet = 0);
  addEventListener('storage', restart);
  for (let task = 0; task < MOST_TASKS && quiet++ < QUIET_TASKS; task++)
    await new Promise(resolve => setTimeout(resolve));
  removeEventListener('storage', restart);
  const newValue = lsGet(DATABASE);
  if (newValue !== before) onStorageEvent({ key: DATABASE, newValue });
  return answer;
}
