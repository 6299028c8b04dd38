/** Finishes the sign-ins that left the page. Their answers arrive in the address of a fresh start. */
import { PROVIDER } from '../core/keys';
import { cloud } from '../core/store/cloud';
import { changeSetting, db, emit, isSealed } from '../core/store/database';
import { lsGet, lsSet } from '../core/store/device';
import { toast } from '../core/ui/messages';
import { messageOf, type Provider, type StorageAdapter } from './adapter';
import { dropboxFinish } from './dropbox/auth';
import { outlookConnected } from './events';
import { icloudFinish } from './icloud/auth';
import { stillLinked } from './linked';
import { firstSyncFailed, rememberLink, undoLink } from './linking';
import { microsoftFinish } from './microsoft/auth';
import { MicrosoftSignInError } from './microsoft/errors';

/** Lets the first section render before a toast appears over it. */
const TOAST_DELAY = 700;

/** Returns whether iCloud's sign-in came back. The caller then runs `checkFirstIcloudSync` after the first sync. */
export async function finishSignIns(): Promise<{ icloudReturned: boolean }> {
  if ((await attempt(dropboxFinish)) && (await choose('dropbox'))) tell('Connected to Dropbox');
  const icloudReturned = (await attempt(icloudFinish)) && (await choose('icloud'));

  const intent = await attempt(microsoftFinish, undoMicrosoft);
  if (intent === 'onedrive' && (await choose('onedrive'))) tell('Connected to OneDrive');
  if (intent === 'calendar') linkOutlook();
  return { icloudReturned };
}

/** Apple returns a session without proof that it works. Only the first sync shows that. */
export function checkFirstIcloudSync(adapter: StorageAdapter): void {
  if (!stillLinked(adapter)) return;
  if (isSealed() || cloud.status === 'synced') return tell('Connected to iCloud');
  if (!firstSyncFailed()) return;
  const reason = cloud.error || 'iCloud didn’t finish connecting. Tap Connect to try again.';
  undoLink(adapter, reason);
  tell(reason);
}

async function attempt<T>(finish: () => T | Promise<T>, undo?: (error: unknown) => void): Promise<T | false> {
  try {
    return await finish();
  } catch (error) {
    cloud.notice = messageOf(error);
    undo?.(error);
    emit('status');
    tell(cloud.notice);
    return false;
  }
}

/** Returns whether the link was stored. */
const choose = async (provider: Provider): Promise<boolean> =>
  (await attempt(() => rememberLink(provider))) !== false;

function linkOutlook(): void {
  changeSetting('calSync', link => {
    // The id of a Google calendar means nothing to Microsoft.
    if ((link.calendarFor || link.provider || 'microsoft') !== 'microsoft') link.calendarId = null;
    link.provider = 'microsoft';
    link.calendarFor = 'microsoft';
  });
  tell('Connected to Outlook');
  outlookConnected.emit();
}

/** Removes a link that never had a working sign-in. */
function undoMicrosoft(error: unknown): void {
  if (!(error instanceof MicrosoftSignInError)) return;
  if (error.intent === 'onedrive' && error.first && lsGet(PROVIDER) === 'onedrive') lsSet(PROVIDER, null);
  if (error.intent === 'calendar' && !db.calSync.calendarId)
    changeSetting('calSync', link => void (link.provider = null));
}

const tell = (message: string): void => void setTimeout(() => toast(message), TOAST_DELAY);
