/** Starts the sync engine in this window. */
import { LINKED_PROVIDER, SYNCED_AT } from '../core/keys';
import { cloud, markCloudKnown, setStatus } from '../core/store/cloud';
import { plugSync } from '../core/store/database';
import { lsGet } from '../core/store/device';
import { fetchOnce } from '../core/ui/load';
import { messageOf, type StorageAdapter } from './adapter';
import { schedulePush, sync } from './engine';
import { fileAdapter } from './file';
import { keptFile } from './kept-files';
import { forgetLink, applyNewSettings, unlinkCloud } from './linking';
import { storedProvider } from './providers';
import { checkFirstSync, finishSignIns } from './sign-in-returns';
import { watchResyncTriggers } from './triggers';

/** Finishes a sign-in that came back, restores the link and runs the first sync. Runs once per page and never rejects. */
export const initCloud = fetchOnce(async (): Promise<void> => {
  plugSync({ schedulePush, sync, forget: forgetLink, unlink: unlinkCloud });
  watchResyncTriggers();
  addEventListener('storage', followOtherWindows);
  cloud.feedUrl = lsGet('huvo-feed-url') ?? '';
  try {
    const unproven = await finishSignIns();
    const adapter = await storedLink();
    // The user may have linked a storage in the panel meanwhile.
    cloud.adapter ??= adapter;
    markCloudKnown();
    if (!adapter) return;
    await sync();
    if (unproven) checkFirstSync(adapter);
  } catch (error) {
    setStatus('error', messageOf(error));
    markCloudKnown();
  }
});

async function storedLink(): Promise<StorageAdapter | null> {
  const provider = storedProvider();
  if (provider) return provider.createAdapter();
  const handle = await keptFile('fileHandle');
  if (!handle) return null;
  const aux = await keptFile('auxHandle');
  cloud.auxName = aux?.name ?? '';
  return fileAdapter(handle, aux);
}

function followOtherWindows({ key, newValue }: StorageEvent): void {
  const { adapter, status, remedy } = cloud;
  if (!adapter || adapter.id === 'file') return;
  // Disconnecting in another window must stop syncing here too, even if that window has linked another server since:
  // the WebDAV adapter holds the old address and password in memory.
  if (key === LINKED_PROVIDER && newValue !== adapter.id) forgetLink();
  // Windows share their sign-in, so another window's successful sync means that it has been renewed.
  if (key !== SYNCED_AT || !newValue) return;
  if (status === 'needs-permission') void sync();
  // Another window has stored a new password. An adapter reads its settings only when it is created, so create it
  // again.
  const provider = storedProvider();
  if (remedy === 'new-password' && provider) void applyNewSettings(provider.createAdapter());
}
