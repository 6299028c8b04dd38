/*
 * Bundles the WebDAV adapter factory, icon and two settings forms, for connecting and for a new
 * password, into one `StorageProvider` object.
 */
import type { StorageProvider } from '../provider';
import { webdavAdapter } from './adapter';
import { newPasswordForm, WEBDAV_ICON, webdavForm } from './form';

export const webdav: StorageProvider = {
  id: 'webdav',
  name: 'WebDAV',
  icon: WEBDAV_ICON,
  folded: true,
  createAdapter: webdavAdapter,
  settings: { connect: webdavForm, newPassword: newPasswordForm },
};
