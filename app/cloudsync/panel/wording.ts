/** The words that the panel's views share. */
import { REPO } from '../../core/settings';
import { cloud, type SyncStatus } from '../../core/store/cloud';
import { isFile } from '../file';

/** The guide to registering the app with each service. */
export const SWITCH_ON = `${REPO}/blob/main/docs/turn-on-sign-in.md`;

export const BROWSER = 'Carry on in your web browser: sign in there, then come back to Zarn.';

export const FILE_ICON = '🗂️';

const STATUS: Record<SyncStatus, string> = {
  synced: 'Up to date',
  saving: 'Saving…',
  'needs-permission': 'Needs you to sign in again',
  error: 'Could not sync',
  off: 'Not copied yet',
};

export const statusWord = (): string =>
  cloud.status === 'needs-permission' && isFile(cloud.adapter)
    ? 'Needs your permission again'
    : STATUS[cloud.status];
