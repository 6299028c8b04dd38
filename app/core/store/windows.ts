/**
 * Keeps the app's windows on one device consistent: each merges what the others save, and an erase empties them
 * all.
 */
import { DATABASE, ERASING, keptByErase, LOCK, WIPED_NOTICE } from '../keys';
import { SHARE_CACHE } from '../share-cache';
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
import { deleteObjects, lsGet, lsSet, pageLocation, plainStorage, storedKeys, tabSet } from './device';
import { readCopy } from './disk';
import { blank } from './model';
import { catchUpAfterPause, watchForPauses } from './pause';

export const ERASED = 'Everything on this device was erased.';
/**
 * Fired on the window before its storage keys are removed, so that the lock discards its key and writes no more
 * vaults.
 */
const ERASED_EVENT = 'zarn-erased';

/** True once this window has started an erase. */
let erasing = false;

type Keeps = (key: string) => boolean;

/** Removes the app's keys from localStorage, except those to keep. */
export function clearKeys(keeps: Keeps = () => false): void {
  // The lock's settings go first: other windows stop writing as soon as they are missing.
  for (const key of [LOCK, ...storedKeys()])
    if (/^(huvo-|msal\.)/.test(key) && !keeps(key)) plainStorage.set(key, null);
}

let eraseObjects = async (_lock: string | null): Promise<void> => deleteObjects();

/** Registers the lock's way to empty IndexedDB, which leaves a note there of the erased lock settings. */
export const plugObjectErase = (plugged: typeof eraseObjects): void => void (eraseObjects = plugged);

/** Removes everything that the app has stored on this device, except the keys to keep. */
export async function clearStorage(keeps?: Keeps): Promise<void> {
  const lock = plainStorage.get(LOCK);
  clearKeys(keeps);
  await eraseObjects(lock);
  try {
    await caches.delete(SHARE_CACHE);
  } catch {
    // Some private browsing modes have no Cache API, and so no shared files either.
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
  await clearStorage(keptByErase);
  tabSet(WIPED_NOTICE, ERASED);
  pageLocation.reloadIn(600);
}

/** Handles an erase by another window: discards this window's data without writing it, then reloads. */
export function erasedElsewhere(): void {
  if (wasErased()) return;
  syncEngine()?.forget();
  discardAfterErase();
  dispatchEvent(new Event(ERASED_EVENT));
  tabSet(WIPED_NOTICE, ERASED);
  pageLocation.reloadIn(700);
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
  watchForPauses();
  addEventListener('storage', onStorageEvent);
  // A page in the back/forward cache receives no `storage` events.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted && !isSealed() && !wasErased()) reload();
  });
}

/** Runs a dialog that blocks the page, then merges what other windows saved meanwhile. */
export async function whileBlocked<T>(dialog: () => T): Promise<T> {
  const before = lsGet(DATABASE);
  const answer = dialog();
  await catchUpAfterPause();
  const newValue = lsGet(DATABASE);
  if (newValue !== before) onStorageEvent({ key: DATABASE, newValue });
  return answer;
}
