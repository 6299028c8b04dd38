/** The state of the link to a storage of the person's own. The sync engine writes it; pages only read it. */
import { emit } from './database';

export type SyncStatus = 'off' | 'synced' | 'saving' | 'needs-permission' | 'error';

export const cloud: { adapter: { id: string; label: string } | null; status: SyncStatus; error: string } = {
  adapter: null,
  status: 'off',
  error: '',
};

export function setStatus(status: SyncStatus, error = ''): void {
  Object.assign(cloud, { status, error });
  emit('status');
}
