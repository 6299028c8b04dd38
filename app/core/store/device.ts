/** Browser storage. Any of it may be blocked or full, so reads fall back to null and writes report failure. */
import { isSealedKey, type Key } from '../keys';

const DATABASE_NAME = 'huvo';
const OBJECTS = 'kv';

interface KeyAccess {
  get(key: string): string | null;
  /** Null removes the key. Returns false if the write was refused. */
  set(key: string, value: string | null): boolean;
}

/** Direct access to localStorage. Only the lock needs it: everyone else uses `lsGet` and `lsSet`. */
export const plainStorage: KeyAccess = {
  get(key) {
    try {
      return localStorage.getItem(key);
    } catch {
      return null;
    }
  },
  set(key, value) {
    try {
      if (value === null) localStorage.removeItem(key);
      else localStorage.setItem(key, value);
      return true;
    } catch {
      return false;
    }
  },
};

let sealedAccess = plainStorage;

/** Lets the lock handle the keys marked `sealed`, which live only in the vault while the app is hidden or locked. */
export const plugSealedKeys = (access: KeyAccess): void => void (sealedAccess = access);

const accessFor = (key: Key): KeyAccess => (isSealedKey(key) ? sealedAccess : plainStorage);

/** Returns null if the key is absent or storage is blocked. */
export const lsGet = (key: Key): string | null => accessFor(key).get(key);

/** Stores a value, or removes the key for null. Returns false if storage is full or blocked. */
export const lsSet = (key: Key, value: string | null): boolean => accessFor(key).set(key, value);

/** Lists every key in localStorage, or none if it is blocked. */
export function storedKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** Parses the stored value as JSON. Returns null if it is absent or malformed. */
export function lsJson(key: Key): unknown {
  try {
    return JSON.parse(lsGet(key) ?? 'null');
  } catch {
    return null;
  }
}

/** Reads sessionStorage, which survives a reload or a sign-in redirect. */
export function tabGet(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Returns false if sessionStorage refused the write. */
export function tabSet(key: string, value: string | null): boolean {
  try {
    if (value === null) sessionStorage.removeItem(key);
    else sessionStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Reads a sessionStorage value and removes it. */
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

/**
 * Runs one IndexedDB transaction. When this resolves, the data is on the disk. Chromium can take minutes or hours to
 * write localStorage there.
 */
export async function kv<T = unknown>(
  mode: 'readonly' | 'readwrite',
  action: (store: IDBObjectStore) => IDBRequest<T> | void,
): Promise<T | undefined> {
  const objects = await openObjects();
  try {
    return await new Promise<T | undefined>((resolve, reject) => {
      const transaction = objects.transaction(OBJECTS, mode, { durability: 'strict' });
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

/** Deletes the IndexedDB database. Also resolves if that fails or another window blocks it. */
export const deleteObjects = (): Promise<void> =>
  new Promise(resolve => {
    try {
      const request = indexedDB.deleteDatabase(DATABASE_NAME);
      request.onsuccess = request.onerror = request.onblocked = () => resolve();
    } catch {
      resolve();
    }
  });

/** Page navigation, wrapped in an object so that tests can replace it. */
export const pageLocation = {
  /** Whether the app itself has started a reload, which nothing may stop. */
  isReloading: false,
  reloadIn(ms: number): void {
    setTimeout(() => {
      pageLocation.isReloading = true;
      location.reload();
    }, ms);
  },
  goTo(address: string): void {
    location.assign(address);
  },
  port: (): string => location.port,
};
