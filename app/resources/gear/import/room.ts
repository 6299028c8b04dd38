/**
 * Checks whether a change would still fit into localStorage, so that it can be refused before it is made. Browsers
 * don't report their free space, so the check writes a probe of the size by which the stored data would grow.
 */
import { toB64 } from '../../../core/base/base64';
import { DATABASE, VAULT, type Key } from '../../../core/keys';
import { serialize } from '../../../core/store/database';
import { toLatin1Json } from '../../../core/store/disk';
import type { Database, Draft } from '../../../core/store/model';
import { carry, type ImportSource } from './carry';
import type { Plan } from './plan';

const PROBE: Key = 'huvo-import-room';

/** Ids and timestamps come out a little different when the change is really made. */
const MARGIN = 2048;
const MARGIN_SHARE = 1 / 50;
const GCM_TAG_BYTES = 16;
/** A multiple of 3, so that the blocks need no base64 padding. */
const RANDOM_BLOCK = 30_000;

/** @param change Runs on a copy of the database, which is then dropped. */
export function roomFor(change: (db: Draft<Database>) => unknown): boolean {
  let stored: number;
  let vault: number;
  try {
    // Not `lsGet`: this needs what is really on the device, and the lock may answer from memory.
    stored = storedSize(localStorage.getItem(DATABASE) ?? '');
    vault = localStorage.getItem(VAULT)?.length ?? 0;
  } catch {
    return true; // There is nothing to measure, and the store reports a failed save itself.
  }
  const before = serialize();
  const copy = JSON.parse(before) as Draft<Database>;
  change(copy);
  const after = JSON.stringify(copy);

  // When space is short, the database is written with its characters escaped, which can be smaller in WebKit.
  const plainGrowth = Math.max(0, Math.min(storedSize(after), toLatin1Json(after).length) - stored);
  // The vault holds a second, encrypted copy. Whatever else it holds stays the same size.
  const vaultGrowth = vault && Math.max(0, sealedSize(after) - Math.min(vault, sealedSize(before)));
  const growth = plainGrowth + vaultGrowth;
  return !growth || probe(growth + MARGIN + Math.ceil(growth * MARGIN_SHARE));
}

export const roomForGear = (plan: Plan, source: ImportSource = {}): boolean =>
  roomFor(copy => carry(copy, plan, source));

/**
 * Returns how much of the localStorage quota a string uses. WebKit counts every character twice if the string has any
 * character above U+00FF, such as a Cyrillic letter or "€".
 */
const storedSize = (text: string): number =>
  text.length * (navigator.vendor.startsWith('Apple') && /[\u0100-\uffff]/.test(text) ? 2 : 1);

/** The vault stores the database as a JSON string, encrypted, in base64. */
const sealedSize = (text: string): number =>
  Math.ceil((new TextEncoder().encode(JSON.stringify(text)).length + GCM_TAG_BYTES) / 3) * 4;

/** The probe is random: user data must not be written outside its own keys, and some browsers compress values. */
function probe(length: number): boolean {
  let filler = '';
  while (filler.length < length) filler += toB64(crypto.getRandomValues(new Uint8Array(RANDOM_BLOCK)));
  try {
    localStorage.setItem(PROBE, filler.slice(0, length));
    return true;
  } catch {
    return false;
  } finally {
    localStorage.removeItem(PROBE);
  }
}
