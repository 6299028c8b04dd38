/**
 * The encrypted copy of the database and the secrets. All windows share one vault, and it may hold the only copy of a
 * closed window's work. So a window never overwrites a vault that it hasn't merged.
 */
import { toB64 } from '../core/base/base64';
import { decryptText, encrypt, sha256, type Encrypted } from '../core/base/crypto';
import { isObject } from '../core/base/value';
import { BROKEN_LOCK, BROKEN_VAULT, DATABASE, LOCK, VAULT } from '../core/keys';
import { dropDamagedIfSaved } from '../core/store/damaged';
import {
  db as current,
  isSealed,
  persistLocal,
  replace,
  revision,
  serialize,
  mergeIn,
} from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import { readCopy, toLatin1Json, wasUnreadable } from '../core/store/disk';
import type { Database } from '../core/store/model';
import { time } from '../core/store/shape';
import { announce, toast } from '../core/ui/messages';
import { keyStillValid, notifyChange } from './config';
import { dataKey } from './data-key';
import { markMerged, savedVault, saveVault, wasSaved, type VaultMark } from './saved-copy';
import { extrasNow, markExtrasSaved, replaceSecrets, takeSecrets, type SealedValues } from './secrets';

interface VaultContent {
  /** The database as the store serialises it. It stays text, so that it can be compared without parsing. */
  db: string;
  extras: SealedValues;
}

export const FULL =
  'Not enough storage to keep the encrypted copy of your data: free some space, or erase old logs and bookings. Until then the data is kept in plain.';

const MINUTE = 60_000;

/** What the stored vault is known to contain. */
interface KnownVault {
  /** The first characters of its text. They include the IV, so they identify one write. */
  head: string | null;
  db: string | null;
  /** The secrets, as JSON. */
  extras: string | null;
  /** The store's revision when `db` was taken, or -1. */
  revision: number;
}

const NO_VAULT: KnownVault = { head: null, db: null, extras: null, revision: -1 };

/** The vault that this window last wrote or merged. */
let ours = NO_VAULT;
/** The last write found no room, so the data stays unencrypted. */
let noRoom = false;
let fullToldAt = 0;

export const vaultHasNoRoom = (): boolean => noRoom;
export const hasVault = (): boolean => ours.head !== null;
export const vaultWasSaved = (): boolean => wasSaved(ours.head);
export const vaultHoldsDb = (): boolean => serialize() === ours.db;

/** Makes the next merge read the stored vault again, as after a reload. */
export const forgetVault = (): void => void (ours = NO_VAULT);

const HEAD = 40;
const headOf = (vault: string | null): string | null => vault?.slice(0, HEAD) ?? null;

const QUOTE = 34;
const BACKSLASH = 92;
const isEscaped = (byte: number): boolean => byte === QUOTE || byte === BACKSLASH;

/**
 * Returns a `VaultContent` as JSON. JSON.stringify would take longer for the megabytes of the database: that is JSON too, so
 * only its quotes and backslashes need escaping.
 */
function contentOf(db: string, extras: SealedValues): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder();
  const [start, text, end] = [
    encoder.encode('{"db":"'),
    encoder.encode(db),
    encoder.encode(`","extras":${JSON.stringify(extras)}}`),
  ];
  // Counted loops, because `for…of` takes several times as long for these megabytes.
  let escapes = 0;
  for (let i = 0; i < text.length; i++) if (isEscaped(text[i]!)) escapes++;
  const content = new Uint8Array(start.length + text.length + escapes + end.length);
  content.set(start);
  let at = start.length;
  for (let i = 0; i < text.length; i++) {
    const byte = text[i]!;
    if (isEscaped(byte)) content[at++] = BACKSLASH;
    content[at++] = byte;
  }
  content.set(end, at);
  return content;
}

const digestOf = async (content: Uint8Array<ArrayBuffer>): Promise<string> => toB64(await sha256(content));

/** Whether the stored vault is one that this window wrote or has merged. */
const isOurs = (vault: string | null): boolean => vault !== null && headOf(vault) === ours.head;

/** Whether the stored vault holds everything this window has. Needs no decryption, so it works during `pagehide`. */
export const vaultIsCurrent = (): boolean =>
  isOurs(lsGet(VAULT)) && JSON.stringify(extrasNow()) === ours.extras && vaultHoldsDb();

function say(sentence: string): void {
  toast(sentence);
  announce(sentence);
}

function storageFull(): void {
  if (Math.abs(Date.now() - fullToldAt) < MINUTE) return;
  fullToldAt = Date.now();
  say(FULL);
}

/** Resolves once the vault holds the database and the secrets. Throws if storage has no room for it. */
export async function writeVault(force = false): Promise<void> {
  const key = dataKey();
  if (!key) return;
  if (!isOurs(lsGet(VAULT))) await mergeVault();
  if (dataKey() !== key) return;

  const before = lsGet(VAULT);
  const rev = revision();
  const extras = extrasNow();
  const extrasJson = JSON.stringify(extras);
  const onlyDbMayDiffer = !force && isOurs(before) && extrasJson === ours.extras;
  if (onlyDbMayDiffer && rev === ours.revision) return markExtrasSaved(extras);
  const db = serialize();
  if (onlyDbMayDiffer && db === ours.db) return markExtrasSaved(extras);

  const updatedAt = time(current.updatedAt);
  const content = contentOf(db, extras);
  const [{ iv, ct }, digest] = await Promise.all([encrypt(key, content), digestOf(content)]);
  if (dataKey() !== key || !keyStillValid()) return;
  const now = lsGet(VAULT);
  // Another window wrote in the meantime: merge its vault first.
  if (now !== null && !isOurs(now)) return writeVault(force);

  // Base64 needs no escaping, and JSON.stringify would scan megabytes to find that out.
  const vault = `{"v":1,"iv":"${iv}","ct":"${ct}"}`;
  void saveCopy(vault, { head: vault.slice(0, HEAD), updatedAt, digest });
  const stored = storeMakingRoom(vault);
  // A damaged database is among the extras, so the vault shrinks without it.
  if (!stored && dropDamagedIfSaved()) return writeVault(force);
  setNoRoom(!stored);
  if (!stored) {
    storageFull();
    throw new Error('The encrypted copy could not be saved: the browser storage is full');
  }
  ours = { head: headOf(vault), db, extras: extrasJson, revision: rev };
  markExtrasSaved(extras);
}

/**
 * Decrypts the stored vault and merges it into this window. An unreadable vault is set aside.
 * @param boot true for the first unlock, when memory holds nothing but what was read from the plain copy
 */
export async function mergeVault(boot = false): Promise<void> {
  const key = dataKey();
  const vault = lsGet(VAULT);
  if (!key || vault === null) return;
  const content = await decryptVault(key, vault);
  if (dataKey() !== key || !keyStillValid()) return;
  if (headOf(lsGet(VAULT)) !== headOf(vault)) return mergeVault(boot);
  if (content && isOurs(vault)) return;
  const copy = content && readCopy(content.db);
  if (!content || !copy) return setAside(vault, boot);

  markMerged(vault.slice(0, HEAD));
  takeSecrets(content.extras);
  const holdsMore = boot ? startFrom(copy) : mergeAndSave(copy);
  ours = {
    head: headOf(vault),
    // Two windows can order the same records differently. Remembering our own text keeps them from rewriting in turns.
    db: holdsMore ? content.db : serialize(),
    extras: JSON.stringify(content.extras),
    revision: holdsMore ? -1 : revision(),
  };
}

/** Saves the vault in IndexedDB too. A vault there that this window hasn't seen is merged first. */
async function saveCopy(vault: string, mark: VaultMark): Promise<void> {
  if (await saveVault(vault, mark)) return;
  const other = await savedVault();
  if (other) await mergeSavedVault(other);
  await saveVault(vault, mark);
}

interface SavedVaultOptions {
  /** Memory holds no data yet. */
  blank?: boolean;
  /** Its secrets are newer than those in localStorage, even if the database is not. */
  newest?: boolean;
}

/** Merges a vault from IndexedDB. After a crash it is newer than anything in localStorage. */
export async function mergeSavedVault(
  vault: string,
  { blank = false, newest = false }: SavedVaultOptions = {},
): Promise<boolean> {
  const key = dataKey();
  const content = key && (await decryptVault(key, vault));
  if (dataKey() !== key || !keyStillValid()) return false;
  markMerged(vault.slice(0, HEAD));
  const copy = content && readCopy(content.db);
  if (!copy) return false;
  // `updatedAt` never goes back, so a later one means that localStorage lost its last writes.
  if (newest || time(copy.updatedAt) > time(current.updatedAt)) replaceSecrets(content.extras);
  if (blank) replace(copy);
  else mergeAndSave(copy);
  return true;
}

/** Whether a saved vault contains the plain copies in localStorage. Needs no key. */
export async function holdsPlainCopies({ updatedAt, digest }: VaultMark): Promise<boolean> {
  const text = lsGet(DATABASE);
  const copy = readCopy(text);
  if (!text || !copy) return false;
  return time(copy.updatedAt) < updatedAt || (await digestOf(contentOf(text, extrasNow()))) === digest;
}

/** Merges the unencrypted database in localStorage: another window's storage event may not have arrived yet. */
export function mergePlainCopy(): void {
  const text = lsGet(DATABASE);
  const copy = text === null || text === ours.db ? null : readCopy(text);
  if (copy) mergeIn(copy);
}

/** Merges the copy into memory and saves the result. Returns whether memory holds something that the copy lacks. */
function mergeAndSave(copy: Database): boolean {
  // The save below must not overwrite a newer plain copy.
  mergePlainCopy();
  const rev = revision();
  const holdsMore = mergeIn(copy);
  if (revision() !== rev) persistLocal();
  return holdsMore;
}

/** Loads the vault's database, merged with any plain copy. Returns whether that holds something the vault lacks. */
function startFrom(copy: Database): boolean {
  const plain = readCopy(lsGet(DATABASE));
  // A blank database is not merged in: its defaults could win a tie against the user's settings.
  replace(plain ?? copy);
  if (wasUnreadable())
    toastLater(
      'The plain copy of your data was damaged, so Zarn opened the encrypted one. Check your last changes.',
    );
  return plain !== null && mergeIn(copy);
}

async function decryptVault(key: CryptoKey, vault: string): Promise<VaultContent | null> {
  try {
    const { db, extras } = JSON.parse(await decryptText(key, JSON.parse(vault) as Encrypted)) as VaultContent;
    return typeof db === 'string' ? { db, extras: isObject(extras) ? extras : {} } : null;
  } catch {
    // Damage and a wrong key look the same, and are handled the same.
    return null;
  }
}

function setAside(vault: string, boot: boolean): void {
  // Removed first, because storage may have no room for both.
  lsSet(VAULT, null);
  lsSet(BROKEN_VAULT, vault);
  forgetVault();
  if (boot) unreadable = 'The encrypted copy of your data could not be read';
  // This window still has the data in memory.
  else toastLater('The encrypted copy of your data could not be read, so Zarn has written a new one.');
}

/** What is wrong with the vault, as the start of a sentence, until it is known whether the data is lost. */
let unreadable = '';
let loss = '';

/** A sentence for the user if this start couldn't open the encrypted data, and otherwise an empty string. */
export const lossWarning = (): string => loss;

export function reportLoss(): void {
  const hasCopy = lsGet(DATABASE) !== null;
  if (!unreadable && (hasVault() || hasCopy)) return;
  const problem = unreadable || 'The encrypted copy of your data is missing';
  loss = hasCopy
    ? `${problem}, so Zarn is starting from the last plain copy.`
    : `${problem}, and there is no plain copy on this device: link your cloud storage or import a backup to get your data back.`;
}

/** Puts aside a vault that can't be opened, because the lock settings with its key are missing or damaged. */
export function putAsideVault(): void {
  const vault = lsGet(VAULT);
  if (vault === null) return;
  lsSet(BROKEN_LOCK, lsGet(LOCK));
  setAside(vault, true);
  unreadable =
    'The lock settings on this device are damaged, so the encrypted copy of your data can’t be opened';
  reportLoss();
}

/** Shows a toast after the first screen has had time to render. */
export const toastLater = (sentence: string): void => void setTimeout(() => say(sentence), 600);

function setNoRoom(value: boolean): void {
  if (noRoom === value) return;
  noRoom = value;
  notifyChange();
}

/**
 * Gives up the stored vault when the database needs its room: an outdated vault must not keep newer work from being
 * saved. Returns a function that puts it back, or null if the vault has to stay.
 */
export function giveUpVault(): (() => void) | null {
  const vault = lsGet(VAULT);
  // While sealed, the vault holds the only copy of the secrets.
  if (isSealed() || !isOurs(vault)) return null;
  lsSet(VAULT, null);
  return () => void lsSet(VAULT, vault);
}

/** Stores the vault, freeing space step by step if it doesn't fit. */
function storeMakingRoom(vault: string): boolean {
  const store = (): boolean => lsSet(VAULT, vault);
  const dropBrokenVault = (): boolean =>
    lsGet(BROKEN_VAULT) !== null && lsSet(BROKEN_VAULT, null) && lsSet(BROKEN_LOCK, null);
  return store() || (escapePlainCopy() && store()) || (dropBrokenVault() && store());
}

/** Rewrites the unencrypted database as Latin-1, which halves its size in WebKit. Returns whether it did. */
function escapePlainCopy(): boolean {
  const text = lsGet(DATABASE) ?? '';
  return /[\u0100-\uffff]/.test(text) && lsSet(DATABASE, toLatin1Json(text));
}
