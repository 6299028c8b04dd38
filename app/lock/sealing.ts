/**
 * Sealing removes the plain database and secrets from localStorage; unsealing puts them back. The vault is rewritten
 * after every change, so that sealing can usually finish synchronously, which is all that `pagehide` allows.
 */
import { DATABASE } from '../core/keys';
import { blocksDatabase } from '../core/store/damaged';
import { flush, isSealed, reload, serialize, setSealed } from '../core/store/database';
import { lsGet, lsSet, plainStorage } from '../core/store/device';
import { writeDisk } from '../core/store/disk';
import { keyStillValid } from './config';
import { dataKey } from './data-key';
import { abandonKey } from './erase';
import { isLocked } from './locked';
import { foundVault, type VaultMark } from './saved-copy';
import { hasUnsavedSecrets, keepSecretsInPlain, restoreSecrets, sealedKeys } from './secrets';
import {
  hasVault,
  holdsPlainCopies,
  mergePlainCopy,
  mergeSavedVault,
  mergeVault,
  reportLoss,
  vaultHoldsDb,
  vaultIsCurrent,
  vaultWasSaved,
  writeVault,
} from './vault';

const REWRITE_DELAY = 200;
/** How often `seal` writes before it leaves the job to the next rewrite, if the data keeps changing under it. */
const SEAL_TRIES = 3;

/** The end of the operation chain. */
let operations = Promise.resolve();
let scheduled: ReturnType<typeof setTimeout> | undefined;
/** Changes made while sealed were written in plain, because they couldn't reach the vault. */
let leftInPlain = false;
let leaving = false;

/** Resolves when the operations that are queued now have finished. */
export const idle = (): Promise<void> => operations;

/** Call when the page begins to be left, and when it is back. Nothing asynchronous finishes in between. */
export const setLeaving = (value: boolean): void => void (leaving = value);
export const isLeaving = (): boolean => leaving;

const shouldBeSealed = (): boolean => document.hidden || isLocked() || leaving;

/** Runs the operation after all earlier ones have finished. A failure is logged and doesn't stop the chain. */
export const chain = (operation: () => Promise<void>): Promise<void> =>
  (operations = operations.then(operation).catch((failure: unknown) => console.warn('lock:', failure)));

/** Call after every change to the database or a secret. */
export function scheduleVault(): void {
  if (!dataKey()) return;
  clearTimeout(scheduled);
  if (!isSealed() && !hasUnsavedSecrets()) {
    scheduled = setTimeout(() => void chain(rewrite), REWRITE_DELAY);
    return;
  }
  // This change exists only in memory, and a phone may end a hidden page at any moment.
  if (leaving) keepUnsavedInPlain();
  void chain(rewrite);
}

async function rewrite(): Promise<void> {
  try {
    await writeVault();
  } catch (failure) {
    if (isSealed()) keepUnsavedInPlain();
    throw failure;
  }
  // The data may have stayed in plain earlier, for lack of room.
  if (dataKey() && shouldBeSealed() && (!isSealed() || leftInPlain)) removePlainCopies();
}

/** Returns false if the vault must be written before the plain copies can go. */
function sealSync(): boolean {
  return !dataKey() || isSealed() || removePlainCopies();
}

/** Resolves when sealed, or when the vault found no room and the data stays plain. */
export async function seal(): Promise<void> {
  for (let tries = 0; !sealSync() && tries < SEAL_TRIES; tries++) {
    clearTimeout(scheduled);
    try {
      await writeVault();
    } catch {
      // writeVault has told the user.
      return;
    }
  }
}

export function sealSoon(): void {
  if (!sealSync()) void chain(seal);
}

function removePlainCopies(): boolean {
  mergePlainCopy();
  if (!vaultIsCurrent()) return false;
  setSealed(true);
  leftInPlain = false;
  clearPlainCopies();
  return true;
}

function clearPlainCopies(): void {
  if (!blocksDatabase()) lsSet(DATABASE, null);
  for (const key of sealedKeys()) plainStorage.set(key, null);
}

/** Plain copies were removed before the first unlock, because the saved vault holds them. */
let clearedEarly = false;

/** After a crash, localStorage holds plain copies again that had been sealed. Removes them without waiting for the PIN. */
export async function clearReturnedCopies(mark: VaultMark): Promise<void> {
  // Once there is a data key, the unlock has begun to read the plain copies.
  if (!(await holdsPlainCopies(mark)) || dataKey()) return;
  clearPlainCopies();
  clearedEarly = true;
}

/** Takes what localStorage lost in a crash. Returns whether there was anything. */
async function takeSavedVault(): Promise<boolean> {
  const vault = await foundVault();
  if (!vault) return false;
  const noPlainCopy = lsGet(DATABASE) === null;
  return mergeSavedVault(vault, { blank: noPlainCopy && !hasVault(), newest: noPlainCopy && clearedEarly });
}

/** Saves changes unencrypted when they can't be written to the vault, so that they aren't lost. */
export function keepUnsavedInPlain(): void {
  if (!dataKey() || !keyStillValid()) return;
  const dbChanged = !vaultHoldsDb();
  leftInPlain ||= dbChanged || hasUnsavedSecrets();
  keepSecretsInPlain();
  if (!dbChanged) return;
  mergePlainCopy();
  writeDisk(serialize());
}

/** @param boot true for the first unlock after the page loaded */
export async function unseal(boot = false): Promise<void> {
  if (!mayUnseal()) return;
  await mergeVault(boot);
  if (!mayUnseal()) return;

  if (boot && !hasVault()) reload();
  const recovered = boot && (await takeSavedVault());
  if (!mayUnseal()) return;
  if (boot && !recovered) reportLoss();
  restoreSecrets();
  if (!boot) mergePlainCopy();
  setSealed(false, boot);
  if (lsGet(DATABASE) === null || (boot && (hasVault() || recovered))) flush();
  try {
    // Write the vault again if a reload has interrupted its save to IndexedDB. A crash would otherwise leave only the
    // older saved copy.
    await writeVault(boot && !vaultWasSaved());
  } catch {
    // writeVault has told the user, and the app runs on the plain copy.
  }
  if (shouldBeSealed()) sealSoon();
}

function mayUnseal(): boolean {
  if (!dataKey() || leaving) return false;
  if (keyStillValid()) return true;
  // Another window erased the device, and its storage event is late or was missed. This page still shows the data.
  void abandonKey();
  return false;
}
