/** Reads and writes the database in localStorage. It is always written whole. */
import { parseUntrusted } from '../base/json';
import { isObject } from '../base/value';
import { DATABASE } from '../keys';
import { blocksDatabase, dropDamagedIfSaved, keepDamagedText } from './damaged';
import { lsGet } from './device';
import { blank, type Database } from './model';
import { normalise } from './shape';

/** Why a write was refused: the storage is full, or the browser doesn't allow it. */
export type WriteRefusal = 'full' | 'blocked';

/** Parses and normalises a stored database. Returns null if the text is absent or damaged. */
export const readCopy = (text: string | null): Database | null => {
  try {
    const copy = parseUntrusted(text ?? 'null');
    return isObject(copy) ? normalise(copy) : null;
  } catch {
    return null;
  }
};

let unreadable = false;

/** Returns the stored database, or a blank one. Damaged text is put aside first. */
export function readDisk(): Database {
  const text = lsGet(DATABASE);
  const copy = readCopy(text);
  if (copy) return copy;
  if (text) {
    unreadable = true;
    keepDamagedText(text);
  }
  return blank();
}

/** Whether a damaged database was put aside since the last call. */
export function wasUnreadable(): boolean {
  const was = unreadable;
  unreadable = false;
  return was;
}

/**
 * Returns equivalent JSON with every character above U+00FF written as `\uXXXX`. WebKit counts two bytes for every
 * character of a string that holds even one of them (such as the ’ that iPhones type), which halves the storage quota.
 */
export function toLatin1Json(json: string): string {
  const escaped = json.replace(
    /[\u0100-\uffff]/g,
    character => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  // WebKit keeps the result of `replace` in a 16-bit buffer. Decoding builds a new, 8-bit string.
  return new TextDecoder().decode(new TextEncoder().encode(escaped));
}

type FreeRoom = () => (() => void) | null;
let freeRoom: FreeRoom = () => null;

/**
 * Registers the lock's function that deletes its vault when the database needs the space. That function returns another
 * one that puts the vault back, or null if it deleted nothing.
 */
export const plugFreeRoom = (plugged: FreeRoom): void => void (freeRoom = plugged);

/** Returns null if the text was stored. */
export function writeDisk(json: string): WriteRefusal | null {
  if (blocksDatabase()) return 'full';
  let failure = tryWrite(json);
  if (isFull(failure)) failure = tryWrite(toLatin1Json(json));
  if (isFull(failure)) {
    const undo = freeRoom();
    if (undo) failure = tryWrite(json);
    if (failure !== null) undo?.();
  }
  if (failure === null) return null;
  if (isFull(failure) && dropDamagedIfSaved()) return writeDisk(json);
  console.warn('The database could not be saved', failure);
  return isFull(failure) ? 'full' : 'blocked';
}

/** Returns the error, or null on success. */
function tryWrite(text: string): unknown {
  try {
    localStorage.setItem(DATABASE, text);
    return null;
  } catch (failure) {
    return failure;
  }
}

function isFull(failure: unknown): boolean {
  const { name, code } = (failure ?? {}) as { name?: string; code?: number };
  return (
    name === 'QuotaExceededError' || name === 'NS_ERROR_DOM_QUOTA_REACHED' || code === 22 || code === 1014
  );
}
