/**
 * The state of the link to the user's own storage, and the calls that any folder may make to the sync engine. The engine
 * itself is in `cloudsync/` and loads only when a storage is in use. Only that folder writes `cloud`.
 */
import { emit, syncEngine, type SyncOptions } from './database';

export type SyncStatus = 'off' | 'synced' | 'saving' | 'needs-permission' | 'error';

/**
 * What ends the status "error": the next try ("wait"), a new password, or creating the storage's folder again. The sync
 * engine sees to the first, and the storage panel offers the others.
 */
export type Remedy = 'wait' | 'new-password' | 'create-folder';

/** The part of a storage adapter that folders below `cloudsync/` may use. */
export interface LinkedStorage {
  id: string;
  /** The storage's name as shown to the user. It can hold the name of a file or the address of a server. */
  label: string;
  /** Stands for the label in a problem report, which must not hold private data. */
  kind?: string;
  /** Reads a side file, such as an automatic backup. A local file has none. */
  readExtra?(name: string): Promise<string | null | undefined>;
}

/** The calendar feed, as the calendars folder makes it. */
export interface FeedFile {
  name: string;
  text: string;
  type: string;
}

type FeedMaker = () => FeedFile | Promise<FeedFile>;

interface Cloud {
  /** Why the last sign-in or link did not finish. */
  notice: string;
  /** Whether this browser can link a local file. */
  supported: boolean;
  adapter: LinkedStorage | null;
  /** The name of the feed file that was picked beside a linked local file. */
  auxName: string;
  /** The address for subscribing to the calendar feed. */
  feedUrl: string;
  /** Why the last write of the calendar feed failed. */
  feedError: string;
  /** Why today's automatic backup could not be written. */
  backupError: string;
  /** The raw text of a stored copy that is not valid JSON. */
  damaged: string | null;
  status: SyncStatus;
  /** The sentence that goes with the status. */
  error: string;
  remedy: Remedy | null;
}

export const cloud: Cloud = {
  notice: '',
  supported: 'showSaveFilePicker' in globalThis,
  adapter: null,
  auxName: '',
  feedUrl: '',
  feedError: '',
  backupError: '',
  damaged: null,
  status: 'off',
  error: '',
  remedy: null,
};

export function setStatus(status: SyncStatus, error = '', remedy: Remedy | null = null): void {
  Object.assign(cloud, { status, error, remedy });
  emit('status');
}

/** Reports an expired sign-in that was noticed outside a sync. */
export function reconnectNeeded(message = ''): void {
  if (cloud.adapter) setStatus('needs-permission', message);
}

export let markCloudKnown: () => void;

/** Resolves once start-up has found out whether a storage is linked. `cloud.adapter` is set by then. */
export const cloudKnown = new Promise<void>(resolve => (markCloudKnown = resolve));

/** Runs one sync, if a storage is linked. It never rejects: the outcome is in `cloud.status`. */
export const sync = async (options?: SyncOptions): Promise<void> => syncEngine()?.sync(options);

export let auxWriter: FeedMaker | null = null;

/** Registers the function that makes the calendar feed. It may be async, so that its code can load on first use. */
export function setAuxWriter(makeFeed: FeedMaker): void {
  auxWriter = makeFeed;
}
