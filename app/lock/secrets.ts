/**
 * Reads and writes the keys marked `sealed`. A key that is missing from localStorage may have been sealed away by any
 * window, so absence never counts as a removal: only an explicit write of null does.
 */
import { DAMAGED_DATABASE, isSealedKey, SEALED } from '../core/keys';
import { wasErased, isSealed } from '../core/store/database';
import { plainStorage, storedKeys } from '../core/store/device';
import { enabled } from './config';

/** Values of the sealed keys (tokens, the user's location), by key. */
export type SealedValues = Record<string, string>;

/** The last known values, used while they are absent from localStorage. */
let known: SealedValues = {};
/** Writes that only the next vault can carry: removals, and anything written while sealed. */
const unsaved = new Map<string, string | null>();

export const hasUnsavedSecrets = (): boolean => unsaved.size > 0;

export function forgetSecrets(): void {
  known = {};
  unsaved.clear();
}

/** Takes the values that a merged vault holds. */
export const takeSecrets = (extras: SealedValues): void => void (known = extras);

/** The keys of the table in their order, then any others that are stored or were in the vault. */
export function sealedKeys(): string[] {
  const others = [...storedKeys().filter(isSealedKey), ...Object.keys(known)];
  return [...new Set([...SEALED, ...others.sort()])];
}

export function getSecret(key: string): string | null {
  const changed = unsaved.get(key);
  return changed !== undefined ? changed : (plainStorage.get(key) ?? known[key] ?? null);
}

/** Returns false if the value was refused. The caller schedules the vault rewrite. */
export function setSecret(key: string, value: string | null): boolean {
  // A request that was in flight during an erase must not bring its token back.
  if (wasErased()) return false;
  if (!enabled()) return plainStorage.set(key, value);
  const sealed = isSealed();
  // While another window is in use the plain value exists, and would win over the vault's if it stayed outdated.
  const keepPlain = !sealed || plainStorage.get(key) !== null;
  if (keepPlain && !plainStorage.set(key, value)) return false;
  if (sealed || value === null) unsaved.set(key, value);
  else {
    unsaved.delete(key);
    known[key] = value;
  }
  return true;
}

/** The current value of every sealed key that has one. */
export function extrasNow(): SealedValues {
  const extras: SealedValues = {};
  for (const key of sealedKeys()) {
    const value = getSecret(key);
    if (value !== null) extras[key] = value;
  }
  return extras;
}

/** Records that the vault now holds these values. Changes made during the write stay pending. */
export function markExtrasSaved(extras: SealedValues): void {
  known = { ...extras };
  for (const [key, value] of unsaved) if (value === (extras[key] ?? null)) unsaved.delete(key);
}

/** Puts the secrets back into localStorage. If one is refused, it is still read from memory. */
export function restoreSecrets(): void {
  for (const [key, value] of Object.entries(extrasNow()))
    if (plainStorage.get(key) !== value) plainStorage.set(key, value);
}

/** Takes the values of a vault that is newer than everything in localStorage. */
export function replaceSecrets(extras: SealedValues): void {
  for (const key of sealedKeys())
    // Keep a damaged database: it may have been put aside during this start, and be missing in the vault.
    if (key !== DAMAGED_DATABASE) plainStorage.set(key, null);
  known = extras;
  unsaved.clear();
}

/** Stores unsaved secrets unencrypted, because the vault can't be written. */
export function keepSecretsInPlain(): void {
  for (const [key, value] of unsaved) plainStorage.set(key, value);
}
