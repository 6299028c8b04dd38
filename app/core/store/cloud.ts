/** The state of the link to a storage of the person's own. The sync engine writes it; pages only read it. */
import { emit, syncEngine } from './database';

export type SyncStatus = 'off' | 'synced' | 'saving' | 'needs-permission' | 'error';

/** A linked storage, as far as pages know it. */
export interface LinkedStorage {
  id: string;
  label: string;
  /** Reads a file kept beside the copy, such as an automatic backup. Not every storage keeps any. */
  readExtra?(name: string): Promise<string | null | undefined>;
}

/** The calendar feed, as the calendars folder makes it. */
export interface FeedFile {
  name: string;
  text: string;
  type: string;
}

export const cloud: {
  adapter: LinkedStorage | null;
  status: SyncStatus;
  error: string;
  /** Why the day's automatic backup could not be written. */
  backupError: string;
} = {
  adapter: null,
  status: 'off',
  error: '',
  backupError: '',
};

/** Whether this build can link a storage at all. */
export const canLink = (): boolean => syncEngine() !== null;

export function setStatus(status: SyncStatus, error = ''): void {
  Object.assign(cloud, { status, error });
  emit('status');
}
