/**
 * The contract between the sync engine and a storage. The engine never talks to a service itself.
 *
 * Every adapter fails in the same four ways, told apart by the error's `name`:
 * - `NotAllowedError`: the user must sign in (or allow the file) again.
 * - `DamagedCopy`: the stored copy is not valid JSON. Only `parse` throws it.
 * - `AbortError`: a sign-in was closed, replaced or is leaving the page. Callers show nothing.
 * - Anything else: its message is a finished sentence for the user. A `StorageError` also says what can be done.
 */
import { parseUntrusted } from '../core/base/json';
import { isObject } from '../core/base/value';
import type { FeedFile, LinkedStorage, Remedy } from '../core/store/cloud';

/** Only OneDrive reads these: the Outlook calendar link shares its sign-in. */
export interface SignOutOptions {
  keepToken?: boolean;
  keepWho?: boolean;
}

/** Creating an adapter sends no request and opens no window. Callers test for an optional operation before using it. */
export interface StorageAdapter extends LinkedStorage {
  kind: string;
  /** Where the copy lives, to complete the sentence "Zarn keeps its copy in …". */
  where?: string;
  /** Whether a usable sign-in or permission is held. It may open a sign-in or a prompt only when `ask` is true. */
  ready(ask: boolean): Promise<boolean>;
  /** Signing in doesn't prove that the storage can be used. If the first sync fails, the device signs out again. */
  signInIsUnproven?: true;
  /** The stored copy, passed through `parse`. Null when the storage holds none yet. */
  read(): Promise<object | null>;
  /**
   * Replaces the whole copy, but only the version that this adapter read or wrote last: another one throws
   * `UnreadCopy`. An adapter that has read nothing yet replaces any version.
   */
  write(text: string): Promise<void>;
  /**
   * Whether the stored copy may differ from the one that this adapter read or wrote last. This costs a few hundred bytes,
   * where `read` downloads everything. True also means "can't tell".
   */
  hasChanged?(): Promise<boolean>;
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

/** A failure that the sync engine or the panel can do something about. */
export class StorageError extends Error {
  readonly remedy: Remedy | null;

  constructor(remedy: Remedy | null, message: string, options?: ErrorOptions) {
    super(message, options);
    this.remedy = remedy;
  }
}

/** No complete response arrived: the device is offline, the service is down, or it refuses requests from this site. */
export class NoAnswer extends StorageError {
  constructor(message: string, options?: ErrorOptions) {
    super('wait', message, options);
  }
}

/** The storage holds a copy that this sync has not read. The engine reads again instead of writing over it. */
export class UnreadCopy extends StorageError {
  constructor() {
    super('wait', 'The copy in your storage changed during the sync. Zarn will try again shortly');
  }
}

/** Creates an error that makes the status "needs-permission". */
export const permissionError = (message: string): Error =>
  Object.assign(new Error(message), { name: 'NotAllowedError' });

/** Creates an error that callers don't show. */
export const abortError = (message: string): Error =>
  Object.assign(new Error(message), { name: 'AbortError' });

export const isPermissionError = (error: unknown): boolean =>
  error instanceof Error && error.name === 'NotAllowedError';

export const isAbortError = (error: unknown): boolean =>
  error instanceof Error && error.name === 'AbortError';

const BUGS = [TypeError, RangeError, ReferenceError, SyntaxError];

/** The sentence to show for a failure. A bug, which is no answer of a service, also gets into the problem report. */
export function messageOf(error: unknown): string {
  if (BUGS.some(kind => error instanceof kind)) reportError(error);
  return error instanceof Error ? error.message : String(error);
}

export const remedyOf = (error: unknown): Remedy | null =>
  error instanceof StorageError ? error.remedy : null;

const OTHER_FILE = `Another file has its name, ${COPY_NAME}: move or rename that one, then tap Sync now`;

/**
 * Reads the text of a stored copy. The result is not normalised yet. Returns null for a missing or blank text.
 * @param ifForeign what the user can do if the file is something else
 */
export function parse(text: string | null | undefined, ifForeign = OTHER_FILE): object | null {
  if (!text?.trim()) return null;
  if (isWebPage(text)) throw webPageInstead();
  let copy: unknown;
  try {
    copy = parseUntrusted(text);
  } catch {
    throw new DamagedCopy(text);
  }
  if (!isObject(copy) || !('bookings' in copy || 'gear' in copy))
    throw new Error(`Not a Zarn database file. ${ifForeign}`);
  return copy;
}

/** A guest Wi-Fi answers any request with its sign-in page, and an ordinary website answers with its own pages. */
export const isWebPage = (text: string): boolean => /^\s*<(!doctype|html|head|body|\?xml|!--)/i.test(text);

export const webPageInstead = (): Error =>
  new StorageError(
    'wait',
    'A web page came instead of your copy. If this Wi-Fi has a sign-in page, open that first. Otherwise check the address of your storage',
  );
