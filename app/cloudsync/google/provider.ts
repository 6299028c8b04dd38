/*
 * Offers Google Drive as a place to keep a copy: connecting hands a new adapter to `linkOrUndo`,
 * and the sign-in details come from the shared registrations.
 */
import { linkOrUndo } from '../linking';
import type { StorageProvider } from '../provider';
import { settings, signIn } from '../registrations';
import { gdriveAdapter } from './adapter';

const connectGdrive = (): Promise<void> => linkOrUndo(gdriveAdapter());

export const gdrive: StorageProvider = {
  id: 'gdrive',
  name: 'Google Drive',
  icon: '🟢',
  createAdapter: gdriveAdapter,
  signIn: {
    line: 'Sign in and tap Allow. About once an hour Google asks again: one tap.',
    // A function, so the answer is looked up at each call and not fixed at import.
    isAvailable: () => signIn.available('google'),
    connect: connectGdrive,
    namesAccount: true,
    usesOwnApp: () => signIn.usingOwn('google'),
    ownApp: { label: 'Google OAuth client ID', id: settings.ownGdriveId, setId: settings.setGdriveId },
  },
};
