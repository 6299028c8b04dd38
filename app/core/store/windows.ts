/** Several windows of the app on one device: a save in one is merged by the others, and an erase in one empties all. */
import { DATABASE, ERASING, keptByErase, WIPED } from '../keys';
import { dropDamaged } from './damaged';
import {
  flush,
  hasLetGo,
  isSealed,
  letGoOfCopy,
  persistLocal,
  reload,
  replace,
  syncEngine,
  takeIn,
  unsealForErase,
} from './database';
import { deleteObjects, lsGet, lsSet, page, tabSet } from './device';
import { readCopy } from './disk';
import { blank } from './model';

const ERASED = 'Everything on this device was erased.';
/** Told in a window whose data is being erased, before its keys go: the lock lets go of its own key then. */
const ERASED_EVENT = 'zarn-erased';

/** This window is erasing the device. */
let erasing = false;

function removeKeys(): void {
  try {
    for (const key of Object.keys(localStorage))
      if (/^(huvo-|msal\.)/.test(key) && !keptByErase(key)) localStorage.removeItem(key);
  } catch {
    // A store that can't be listed holds nothing that this page could remove.
  }
}

/** Empties this device, and every open window of the app with it. The page reloads when it is done. */
export async function eraseAll(): Promise<void> {
  try {
    await syncEngine()?.unlink();
  } catch {
    // A storage that can't be unlinked must not keep the person's data on the device. It is forgotten all the same.
  }
  syncEngine()?.forget();
  erasing = true;
  // The copy goes before the word, so that a full disk has room for it; the others hear the word before the empty copy.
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

/** Another window erased the device: this one lets go of its copy without writing it. */
export function erasedElsewhere(): void {
  if (hasLetGo()) return;
  syncEngine()?.forget();
  letGoOfCopy();
  dispatchEvent(new Event(ERASED_EVENT));
  tabSet(WIPED, ERASED);
  page.reloadIn(700);
}

function heard({ key, newValue }: Pick<StorageEvent, 'key' | 'newValue'>): void {
  if (key === ERASING && newValue) return erasedElsewhere();
  if (key !== DATABASE || !newValue || isSealed() || hasLetGo()) return;
  // A window saved once more before it heard of the erase.
  if (erasing) return flush();
  const copy = readCopy(newValue);
  if (copy && takeIn(copy) && diskLacks(newValue)) persistLocal();
}

/**
 * Whether the disk still lacks something of this window's copy, which holds more than a save just heard of. Windows that
 * are behind with their hearing would else answer every old save with one more, and drown in them.
 */
function diskLacks(heardOf: string): boolean {
  const text = lsGet(DATABASE);
  const copy = text === heardOf ? null : readCopy(text);
  return !copy || takeIn(copy);
}

/** Starts listening to the other windows. */
export function hearOtherWindows(): void {
  addEventListener('storage', heard);
  // A page that the browser kept aside while another was shown heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted && !isSealed() && !hasLetGo()) reload();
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
  if (newValue !== before) heard({ key: DATABASE, newValue });
  return answer;
}
