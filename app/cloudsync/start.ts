/** Starts the sync engine in this window. */
import { PROVIDER } from '../core/keys';
import { cloud, markCloudKnown, setStatus } from '../core/store/cloud';
import { plugSync } from '../core/store/database';
import { lsGet } from '../core/store/device';
import { once } from '../core/ui/load';
import { messageOf, type Provider, type StorageAdapter } from './adapter';
import { schedulePush, sync } from './engine';
import { fileAdapter } from './file';
import { keptFile } from './kept-files';
import { forgetLink, unlinkCloud } from './linking';
import { checkFirstIcloudSync, finishSignIns } from './sign-in-returns';
import { STORAGES } from './storages';
import { watchResyncTriggers } from './triggers';

/** Finishes a sign-in that came back, restores the link and runs the first sync. Runs once per page and never rejects. */
export const initCloud = once(async (): Promise<void> => {
  plugSync({ schedulePush, sync, forget: forgetLink, unlink: unlinkCloud });
  watchResyncTriggers();
  addEventListener('storage', followUnlink);
  cloud.feedUrl = lsGet('huvo-feed-url') ?? '';
  try {
    const { icloudReturned } = await finishSignIns();
    const adapter = await storedLink();
    // The user may have linked a storage in the panel meanwhile.
    cloud.adapter ??= adapter;
    markCloudKnown();
    if (!adapter) return;
    await sync();
    if (icloudReturned) checkFirstIcloudSync(adapter);
  } catch (error) {
    setStatus('error', messageOf(error));
    markCloudKnown();
  }
});

async function storedLink(): Promise<StorageAdapter | null> {
  const create = STORAGES.get(lsGet(PROVIDER) as Provider);
  if (create) return create();
  const handle = await keptFile('fileHandle');
  if (!handle) return null;
  const aux = await keptFile('auxHandle');
  cloud.auxName = aux?.name ?? '';
  return fileAdapter(handle, aux);
}

/** Disconnecting in another window must stop the copying here too. The WebDAV adapter holds its password in memory. */
function followUnlink({ key }: StorageEvent): void {
  const { adapter } = cloud;
  if (key === PROVIDER && adapter && adapter.id !== 'file' && lsGet(PROVIDER) !== adapter.id) forgetLink();
}
