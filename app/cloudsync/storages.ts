/** The adapter factory for each storage that `huvo-provider` can name. */
import type { Provider, StorageAdapter } from './adapter';
import { dropboxAdapter } from './dropbox/adapter';
import { gdriveAdapter } from './google/adapter';
import { icloudAdapter } from './icloud/adapter';
import { onedriveAdapter } from './microsoft/adapter';
import { webdavAdapter } from './webdav';

export const STORAGES = new Map<Provider, () => StorageAdapter>([
  ['dropbox', dropboxAdapter],
  ['gdrive', gdriveAdapter],
  ['icloud', icloudAdapter],
  ['onedrive', onedriveAdapter],
  ['webdav', webdavAdapter],
]);
