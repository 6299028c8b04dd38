/**
 * The contract between the sync engine and a storage. The engine never talks to a service itself.
 *
 * Every adapter fails in the same four ways, told apart by the error's `name`:
 * - `NotAllowedError`: the user must sign in (or allow the file) again.
 * - `DamagedCopy`: the stored copy is not JSON. Only `parse` throws it.
 * - `AbortError`: a sign-in was closed, replaced or is leaving the page. Callers show nothing.
 * - Anything else: its message is a finished sentence for the user.
 */
import { isObject } from '../core/base/value';
import type { FeedFile, LinkedStorage } from '../core/store/cloud';

/** The storages that `huvo-provider` can name. A local file is remembered by its handle instead. */
export type Provider = 'dropbox' | 'gdrive' | 'icloud' | 'onedrive' | 'webdav';

/** Only OneDrive reads these: the Outlook calendar link shares its sign-in. */
export interface SignOutOptions {
  keepToken?: boolean;
  keepWho?: boolean;
}

/** Creating an adapter sends no request and opens no window. Callers test for an optional operation before using it. */
export interface StorageAdapter extends LinkedStorage {
  id: Provider | 'file';
  /** Where the copy lives, to complete the sentence "Zarn keeps its copy in …". */
  where?: string;
  /** Whether a usable sign-in or permission is held. It may open a sign-in or a prompt only when `ask` is true. */
  ready(ask: boolean): Promise<boolean>;
  /** The stored copy, passed through `parse`. Null when the storage holds none yet. */
  read(): Promise<object | null>;
  /**
   * Replaces the whole copy, with no version check: the engine always reads and merges first. An adapter that finds a
   * copy which `read` has not returned throws `UnreadCopy` instead.
   */
  write(text: string): Promise<void>;
  /** Writes a side file (an automatic backup or a damaged database) next to the synced database file. */
  writeExtra?(name: string, text: string): Promise<void>;
  /** Reads a side file. Null when it doesn't exist. */
  readExtra?(name: string): Promise<string | null>;
  /** Writes the calendar feed. */
  writeAux?(feed: FeedFile): Promise<void>;
  /** An address from which anyone can download the named feed file. */
  shareLink?(name: string): Promise<string>;
  /** Asks for the extra permission that this device needs to write the feed. */
  enableFeed?(): Promise<void>;
  /** Whether this device may write the feed. */
  readonly feedReady?: boolean;
  /** Creates the storage's folder if it is missing. */
  ensureFolder?(): Promise<void>;
  /** Deletes everything that the app keeps in the storage. */
  erase?(): Promise<unknown>;
  /** Forgets this device's sign-in for the storage. */
  signOut?(options?: SignOutOptions): void;
}

export const COPY_NAME = 'zarn-production-db.json';
export const FEED_NAME = 'zarn-bookings.ics';
export const DAMAGED_NAME = 'zarn-damaged-copy.json';

export class DamagedCopy extends Error {
  override name = 'DamagedCopy';
  /** The raw text, so that it can be kept aside before the copy is replaced. */
  readonly text: string;

  constructor(text: string) {
    super('The copy in your storage is damaged: it may have been cut short while it was being saved');
    this.text = text;
  }
}

/** The storage may hold a copy that this sync has not read. The engine reads again instead of writing over it. */
export class UnreadCopy extends Error {
  constructor() {
    super('The copy in your storage changed during the sync. Zarn will try again shortly');
  }
}

/** An error that makes the status "needs-permission". */
export const signInAgain = (message: string): Error =>
  Object.assign(new Error(message), { name: 'NotAllowedError' });

/** An error that callers don't show. */
export const aborted = (message: string): Error => Object.assign(new Error(message), { name: 'AbortError' });

export const needsSignIn = (error: unknown): boolean =>
  error instanceof Error && error.name === 'NotAllowedError';

export const wasAborted = (error: unknown): boolean => error instanceof Error && error.name === 'AbortError';

/** The sentence to show for a failure. */
export function messageOf(error: unknown): string {
  // `fetch` rejects with "Failed to fetch" in Chrome, "Load failed" in Safari and "NetworkError…" in Firefox.
  if (error instanceof TypeError && /fetch|load failed|network/i.test(error.message))
    return 'Could not reach your storage. Check the connection and try again';
  return error instanceof Error ? error.message : String(error);
}

/** Reads the text of a stored copy. The result is not normalised yet. Returns null for a missing or blank text. */
export function parse(text: string | null | undefined): object | null {
  if (!text?.trim()) return null;
  let copy: unknown;
  try {
    copy = JSON.parse(text);
  } catch {
    throw new DamagedCopy(text);
  }
  if (!isObject(copy) || !('bookings' in copy || 'gear' in copy)) throw new Error('Not a Zarn database file');
  return copy;
}
