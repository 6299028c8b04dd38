/**
 * Sealing removes the plain database and secrets from localStorage; unsealing puts them back. The vault is rewritten
 * after every change, so that sealing can usually finish synchronously, which is all that `pagehide` allows.
 */
import { DATABASE } from '../core/keys';
import { blocksDatabase } from '../core/store/damaged';
import { flush, isSealed, reload, serialize, setSealed } from '../core/store/database';
import { lsGet, lsSet, plainStorage } from '../core/store/device';
import { writeDisk } from '../core/store/disk';
import { autoLockChoice, keyStillValid } from './config';
import { abandonKey } from './erase';
import { restoreSecrets, sealedKeys } from './secrets';
import { state } from './state';
import { mergePlainCopy, mergeVault, vaultIsCurrent, writeVault } from './vault';

const REWRITE_DELAY = 200;
/** How often `seal` writes before it leaves the job to the next rewrite, if the data keeps changing under it. */
const SEAL_TRIES = 3;

const shouldBeSealed = (): boolean => document.hidden || state.locked || state.unloading;

/** Runs the operation after all earlier ones have finished. A failure is logged and doesn't stop the chain. */
export const chain = (operation: () => Promise<void>): Promise<void> =>
  (state.op = state.op.then(operation).catch((failure: unknown) => console.warn('lock:', failure)));

/** Call after every change to the database or a secret. */
export function scheduleVault(): void {
  if (!state.key) return;
  clearTimeout(state.pending);
  if (!isSealed() && !state.extraChanges.size) {
    state.pending = setTimeout(() => void chain(rewrite), REWRITE_DELAY);
    return;
  }
  // This change exists only in memory, and a phone may end a hidden page at any moment.
  if (state.unloading) keepUnsavedInPlain();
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
  if (state.key && shouldBeSealed() && (!isSealed() || state.leftInPlain)) removePlainCopies();
}

/** Returns false if the vault must be written before the plain copies can go. */
export function sealSync(): boolean {
  return !state.key || isSealed() || removePlainCopies();
}

/** Resolves when sealed, or when the vault found no room and the data stays plain. */
export async function seal(): Promise<void> {
  for (let tries = 0; !sealSync() && tries < SEAL_TRIES; tries++) {
    clearTimeout(state.pending);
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
  state.leftInPlain = false;
  if (!blocksDatabase()) lsSet(DATABASE, null);
  for (const key of sealedKeys()) plainStorage.set(key, null);
  return true;
}

/** Saves changes unencrypted when they can't be written to the vault, so that they aren't lost. */
export function keepUnsavedInPlain(): void {
  if (!state.key || !keyStillValid()) return;
  const dbChanged = serialize() !== state.lastDb;
  state.leftInPlain ||= dbChanged || state.extraChanges.size > 0;
  for (const [key, value] of state.extraChanges) plainStorage.set(key, value);
  if (!dbChanged) return;
  mergePlainCopy();
  writeDisk(serialize());
}

/** @param boot true for the first unlock after the page loaded */
export async function unseal(boot = false): Promise<void> {
  if (!mayUnseal()) return;
  await mergeVault(boot);
  if (!mayUnseal()) return;

  if (boot && state.vaultHead === null) reload();
  restoreSecrets();
  if (!boot) mergePlainCopy();
  setSealed(false, boot);
  if (lsGet(DATABASE) === null || (boot && state.vaultHead !== null)) flush();
  try {
    await writeVault();
  } catch {
    // writeVault has told the user, and the app runs on the plain copy.
  }
  if (shouldBeSealed()) sealSoon();
}

function mayUnseal(): boolean {
  if (!state.key || state.unloading) return false;
  if (keyStillValid()) return true;
  // Another window erased the device, and its storage event is late or was missed. This page still shows the data.
  void abandonKey();
  return false;
}

/** Seals a page that has just been hidden, and locks it now or later, as the user chose. */
export function hiddenNow(): void {
  const [minutes] = autoLockChoice();
  clearTimeout(state.timer);
  state.hiddenAt = Date.now();
  sealSoon();
  if (minutes === 0) state.locked = true;
  else if (minutes > 0) state.timer = setTimeout(() => (state.locked = true), minutes * 60_000);
}
