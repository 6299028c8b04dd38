/** The device's own stores. None of them can be relied on: a browser may refuse any of them, or be full. */
import type { Key } from '../keys';

const DATABASE_NAME = 'huvo';
const OBJECTS = 'kv';

/** Reads the text under a key, or nothing, also where the browser refuses. */
export function lsGet(key: Key): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Keeps a text under a key, or removes it. A refusal is ignored: for preferences and marks that nobody loses work by. */
export function lsSet(key: Key, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // The choice still holds for this page.
  }
}

/** The value under a key read as JSON, or nothing where there is none or it can't be read. */
export function lsJson(key: Key): unknown {
  try {
    return JSON.parse(lsGet(key) ?? 'null');
  } catch {
    return null;
  }
}

/** The tab's own store, which outlives a reload or a sign-in that leaves the page. */
export function tabGet(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Gives whether the tab's store took it. */
export function tabSet(key: string, value: string | null): boolean {
  try {
    if (value === null) sessionStorage.removeItem(key);
    else sessionStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** A text of the tab's store, read once: it is removed as it is read. */
export function tabTake(key: string): string | null {
  const value = tabGet(key);
  if (value !== null) tabSet(key, null);
  return value;
}

function openObjects(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE_NAME, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(OBJECTS);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The object database could not be opened'));
  });
}

/** One action on the store for values that are not text: file handles and the lock's device key. */
export async function kv<T = unknown>(
  mode: 'readonly' | 'readwrite',
  action: (store: IDBObjectStore) => IDBRequest<T> | void,
): Promise<T | undefined> {
  const objects = await openObjects();
  try {
    return await new Promise<T | undefined>((resolve, reject) => {
      const transaction = objects.transaction(OBJECTS, mode);
      const request = action(transaction.objectStore(OBJECTS));
      transaction.oncomplete = () => resolve(request?.result);
      const fail = (): void => reject(transaction.error ?? new Error('The object database refused'));
      transaction.onabort = fail;
      transaction.onerror = fail;
    });
  } finally {
    objects.close();
  }
}

/** Deletes that store. Settles when it is gone, can't be deleted, or another window still holds it open. */
export const deleteObjects = (): Promise<void> =>
  new Promise(resolve => {
    try {
      const request = indexedDB.deleteDatabase(DATABASE_NAME);
      request.onsuccess = request.onerror = request.onblocked = () => resolve();
    } catch {
      resolve();
    }
  });

/** The page itself, as an object so that a test can stand in for it. */
export const page = {
  reloadIn(ms: number): void {
    setTimeout(() => location.reload(), ms);
  },
  goTo(address: string): void {
    location.assign(address);
  },
};
