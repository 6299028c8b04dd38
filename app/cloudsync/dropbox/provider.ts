import type { StorageProvider } from '../provider';
import { settings, signIn } from '../registrations';
import { dropboxAdapter } from './adapter';
import { dropboxBegin, dropboxFinish } from './auth';

/** Only starts the sign-in. The link is made at the next start, when Dropbox's answer comes back. */
export const connectDropbox = dropboxBegin;

export const dropbox: StorageProvider = {
  id: 'dropbox',
  name: 'Dropbox',
  icon: '📦',
  folded: true,
  createAdapter: dropboxAdapter,
  signIn: {
    line: 'Sign in and tap Allow. Stays connected.',
    isAvailable: () => signIn.available('dropbox'),
    connect: connectDropbox,
    again: connectDropbox,
    finish: dropboxFinish,
    namesAccount: true,
    usesOwnApp: signIn.dropboxOwn,
    ownApp: { label: 'Dropbox app key', id: settings.ownDropboxKey, setId: settings.setDropboxKey },
  },
};
