import { LINKED_PROVIDER } from '../core/keys';
import { markCloudKnown, setStatus } from '../core/store/cloud';
import { db } from '../core/store/database';
import { lsGet } from '../core/store/device';
import { settingsPanels } from '../core/ui/settings-section';
import { keptFile } from './kept-files';

export function plug(): void {
  settingsPanels.add(10, async () => (await import('./settings-panels')).panels);
}

export function start(): void {
  void startEngine();
  // Google's token lasts an hour, and its renewal must open straight from a tap. A failure here is retried at that tap.
  if (lsGet(LINKED_PROVIDER) === 'gdrive' || db.calSync.provider === 'google')
    import('./google/preload').then(({ preloadSignIn }) => preloadSignIn()).catch(() => {});
}

async function startEngine(): Promise<void> {
  try {
    if (await engineIsNeeded()) return await (await import('./start')).initCloud();
  } catch (error) {
    // The menu must not say "Local" while a storage is linked and changes are not being copied.
    console.error(error);
    setStatus('error', 'Syncing could not be loaded. Check the connection and open Zarn again');
    addEventListener('online', start, { once: true });
  }
  markCloudKnown();
}

const engineIsNeeded = async (): Promise<boolean> =>
  !!lsGet(LINKED_PROVIDER) ||
  /[?&](state|ckWebAuthToken|ckSession)=/.test(location.search) ||
  !!lsGet('huvo-icloud-pending') ||
  // A browser that blocks IndexedDB can't have linked a file.
  !!(await keptFile('fileHandle').catch(() => null));
