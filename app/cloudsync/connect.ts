/** Connects the storages that need a sign-in. Call these straight from a tap: they open a window or leave the page. */
import { dropboxBegin } from './dropbox/auth';
import { gdriveAdapter } from './google/adapter';
import { icloudAdapter } from './icloud/adapter';
import { linkOrUndo } from './linking';
import { onedriveAdapter } from './microsoft/adapter';

export const connectGdrive = (): Promise<void> => linkOrUndo(gdriveAdapter());
export const connectIcloud = (): Promise<void> => linkOrUndo(icloudAdapter());
export const connectOneDrive = (): Promise<void> => linkOrUndo(onedriveAdapter());

/** Only starts the sign-in. The link is made at the next start, when Dropbox's answer comes back. */
export const connectDropbox = (): Promise<'browser' | 'page'> => dropboxBegin();
