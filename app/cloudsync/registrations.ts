/**
 * Which app registration each service is used with. The build carries one per service (`CLOUD_APPS`), and a developer
 * can override it on one device.
 */
import { isObject } from '../core/base/value';
import { LINKED_PROVIDER, type Key } from '../core/keys';
import { CLOUD_APPS } from '../core/settings';
import { lsGet, lsJson, lsSet } from '../core/store/device';

/** The services that accept a developer's own registration. */
export type OwnService = 'dropbox' | 'google' | 'microsoft';
export type Service = OwnService | 'icloud' | 'google-calendar';

export interface WebdavSettings {
  /** Absent means "webdav". */
  kind?: 'nextcloud' | 'webdav';
  url?: string;
  user?: string;
  pass?: string;
  /** The server has accepted the credentials in their one-byte (Latin-1) form. */
  latin1?: boolean;
}

interface OwnKey {
  key: Key;
  /** Where an older registration is stored. */
  oldKey: Key;
  /** Whether a sign-in was ever made on this device, which proves that the old value was complete. */
  wasUsed: () => boolean;
}

const OWN: Record<OwnService, OwnKey> = {
  dropbox: { key: 'huvo-own-dropbox', oldKey: 'huvo-dropbox-key', wasUsed: () => !!lsGet('huvo-dbx-token') },
  google: {
    key: 'huvo-own-google',
    oldKey: 'huvo-gdrive-id',
    wasUsed: () => lsGet('huvo-gdrive-on') === '1',
  },
  microsoft: {
    key: 'huvo-own-microsoft',
    oldKey: 'huvo-ms-id',
    wasUsed: () => lsGet(LINKED_PROVIDER) === 'onedrive',
  },
};

const setOwn = (service: OwnService, id: string): void => void lsSet(OWN[service].key, id.trim() || null);
const inUse = (service: OwnService): string => own(service) || CLOUD_APPS[service];

export const settings = {
  dropboxKey: (): string => inUse('dropbox'),
  gdriveId: (): string => inUse('google'),
  msId: (): string => inUse('microsoft'),
  ownDropboxKey: (): string => own('dropbox'),
  ownGdriveId: (): string => own('google'),
  ownMsId: (): string => own('microsoft'),
  setDropboxKey: (key: string): void => setOwn('dropbox', key),
  setGdriveId: (id: string): void => setOwn('google', id),
  setMsId: (id: string): void => setOwn('microsoft', id),

  webdav(): WebdavSettings {
    const stored = lsJson('huvo-webdav');
    if (!isObject(stored)) return {};
    const link: WebdavSettings = {};
    if (stored.kind === 'nextcloud' || stored.kind === 'webdav') link.kind = stored.kind;
    for (const field of ['url', 'user', 'pass'] as const)
      if (typeof stored[field] === 'string') link[field] = stored[field];
    if (typeof stored.latin1 === 'boolean') link.latin1 = stored.latin1;
    return link;
  },

  setWebdav(link?: WebdavSettings | null): void {
    lsSet('huvo-webdav', link ? JSON.stringify(link) : null);
  },
};

export const signIn = {
  /** Whether the service can be connected on this device. */
  available: (service: Service): boolean => signIn.usingOwn(service) || signIn.builtIn(service),

  /** Whether the build carries a registration for the service. */
  builtIn(service: Service): boolean {
    if (service === 'google-calendar') return !!CLOUD_APPS.google && CLOUD_APPS.googleCalendar !== false;
    if (service !== 'icloud') return !!CLOUD_APPS[service];
    const { container, apiToken, desktopToken } = CLOUD_APPS.icloud;
    return !!container && !!('zarnDesktop' in globalThis ? desktopToken : apiToken);
  },

  /** Whether a developer's own registration is stored on this device. */
  usingOwn: (service: Service): boolean =>
    service !== 'icloud' && !!own(service === 'google-calendar' ? 'google' : service),

  /** Whether the Dropbox sign-in was made with another app than the built-in one. Each app has its own folder. */
  dropboxOwn(): boolean {
    const token = lsJson('huvo-dbx-token');
    if (!isObject(token)) return false;
    const client = token.client || lsGet('huvo-dbx-client') || settings.dropboxKey();
    return client !== CLOUD_APPS.dropbox;
  },
};

/** Returns the developer's own registration. It first migrates an older one, unless that was half-typed. */
function own(service: OwnService): string {
  const { key, oldKey, wasUsed } = OWN[service];
  const old = lsGet(oldKey)?.trim();
  if (old !== undefined) {
    if (old && !lsGet(key) && wasUsed()) lsSet(key, old);
    lsSet(oldKey, null);
  }
  return lsGet(key)?.trim() ?? '';
}
