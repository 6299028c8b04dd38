/** Every storage service. The panel shows them in this order. */
import { lsGet } from '../core/store/device';
import { LINKED_PROVIDER } from '../core/keys';
import { dropbox } from './dropbox/provider';
import { gdrive } from './google/provider';
import { icloud } from './icloud/provider';
import { onedrive } from './microsoft/provider';
import type { StorageProvider } from './provider';
import { webdav } from './webdav/provider';

export const PROVIDERS: readonly StorageProvider[] = [dropbox, gdrive, icloud, onedrive, webdav];

/** Returns undefined for a local file, which no service provides. */
export const providerOf = (id: string | null | undefined): StorageProvider | undefined =>
  PROVIDERS.find(provider => provider.id === id);

export const storedProvider = (): StorageProvider | undefined => providerOf(lsGet(LINKED_PROVIDER));
