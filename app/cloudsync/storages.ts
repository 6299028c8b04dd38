/** The adapter factory for each storage that `huvo-provider` can name. */
import type { Provider, StorageAdapter } from './adapter';
import { webdavAdapter } from './webdav';

export const STORAGES = new Map<Provider, () => StorageAdapter>([['webdav', webdavAdapter]]);
