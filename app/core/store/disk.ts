/** The database as it lies on the device: written whole, and put aside where it can't be read. */
import { DAMAGED, DATABASE } from '../keys';
import { lsGet, lsSet } from './device';
import { reportFailure } from './failures';
import { blank, type Database } from './model';
import { isObject } from '../base/value';
import { normalise } from './shape';

/** The database that a stored text holds, or nothing where it can't be read. */
export const readCopy = (text: string | null): Database | null => {
  try {
    const copy: unknown = JSON.parse(text ?? 'null');
    return isObject(copy) ? normalise(copy) : null;
  } catch {
    return null;
  }
};

let unreadable = false;

/** Keeps an unreadable database where no change writes over it. Moved, where the disk has no room for two. */
function putAside(text: string): void {
  unreadable = true;
  try {
    localStorage.setItem(DAMAGED, text);
  } catch {
    lsSet(DATABASE, null);
    lsSet(DAMAGED, text);
    if (lsGet(DAMAGED) !== text) lsSet(DATABASE, text);
  }
}

export function readDisk(): Database {
  const text = lsGet(DATABASE);
  const copy = readCopy(text);
  if (copy) return copy;
  if (text) putAside(text);
  return blank();
}

/** Whether a stored database could not be read since this was last asked. Its text waits under `DAMAGED`. */
export function wasUnreadable(): boolean {
  const was = unreadable;
  unreadable = false;
  return was;
}

const MINUTE = 60_000;
let toldAt = 0;
/** Tells the next refusal, however lately the person was told of another. */
export const tellNextRefusal = (): void => void (toldAt = 0);

const isFull = (failure: unknown): boolean => {
  const { name, code } = (failure ?? {}) as { name?: string; code?: number };
  return (
    name === 'QuotaExceededError' || name === 'NS_ERROR_DOM_QUOTA_REACHED' || code === 22 || code === 1014
  );
};

function tellRefusal(failure: unknown): void {
  console.warn('The database could not be saved', failure);
  if (Date.now() - toldAt < MINUTE) return;
  toldAt = Date.now();
  const message = isFull(failure)
    ? 'Not enough storage to save your last change: free some space, or erase old logs and bookings. Until then, changes may be gone when Zarn is closed.'
    : 'This browser is not letting Zarn store anything, so your last change is not saved. Changes may be gone when Zarn is closed.';
  reportFailure({ code: 'unsaved', message });
}

/** Gives whether the disk took it. When not, the person is told, at most once a minute. */
export function writeDisk(text: string): boolean {
  try {
    localStorage.setItem(DATABASE, text);
    return true;
  } catch (failure) {
    if (isFull(failure) && lsGet(DAMAGED)) {
      // The person was offered the damaged copy as a file. It gives way to what they do now.
      lsSet(DAMAGED, null);
      return writeDisk(text);
    }
    tellRefusal(failure);
    return false;
  }
}
