/** Two devices that write at the same moment, each with its own engine, over stand-ins that keep versions. */
import { expect, test, vi } from 'vitest';
import { CloudKit, CLOUDKIT_APP } from '../../test/stand-ins/cloudkit';
import { Dropbox } from '../../test/stand-ins/dropbox';
import { Google } from '../../test/stand-ins/google';
import { Microsoft } from '../../test/stand-ins/microsoft';
import { Network, type Service } from '../../test/stand-ins/network';
import type { Key } from '../core/keys';
import type { StorageAdapter } from './adapter';

type Device = Awaited<ReturnType<typeof loadDevice>>;

/** Loads the app's modules afresh, so that each device has a database and an engine of its own. */
async function loadDevice() {
  vi.resetModules();
  const store = await import('../core/store/database');
  const { plainStorage } = await import('../core/store/device');
  const { CLOUD_APPS } = await import('../core/settings');
  Object.assign(CLOUD_APPS, { icloud: { ...CLOUDKIT_APP, desktopToken: '' } });
  const keys = new Map<string, string>();
  plainStorage.get = key => keys.get(key) ?? null;
  plainStorage.set = (key, value) => !!(value === null ? keys.delete(key) : keys.set(key, value));
  return {
    keys,
    store,
    ...(await import('../core/store/cloud')),
    ...(await import('./engine')),
    ...(await import('./dropbox/adapter')),
    ...(await import('./google/adapter')),
    ...(await import('./icloud/adapter')),
    ...(await import('./microsoft/adapter')),
  };
}

vi.stubGlobal('document', new EventTarget());
vi.stubGlobal('addEventListener', () => {});
vi.stubGlobal('dispatchEvent', () => {});
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} });
const devices = [await loadDevice(), await loadDevice()] as const;

const live = (value: string): object => ({ value, exp: Number.MAX_SAFE_INTEGER });

interface SignedIn {
  service: Service;
  /** The key that holds a sign-in, and its value. */
  signIn: () => [Key, string];
  adapter: (device: Device) => StorageAdapter;
}

const SERVICES: Record<string, () => SignedIn> = {
  dropbox() {
    const service = new Dropbox();
    const held = (): object => ({ access: service.issueToken(), exp: Number.MAX_SAFE_INTEGER });
    return {
      service,
      signIn: () => ['huvo-dbx-token', JSON.stringify(held())],
      adapter: device => device.dropboxAdapter(),
    };
  },
  gdrive() {
    const service = new Google();
    const scope = 'https://www.googleapis.com/auth/drive.appdata';
    return {
      service,
      signIn: () => ['huvo-google-tokens', JSON.stringify({ [scope]: live(service.issueToken([scope])) })],
      adapter: device => device.gdriveAdapter(),
    };
  },
  icloud() {
    const service = new CloudKit('https://zarn.example/');
    return {
      service,
      signIn: () => ['huvo-icloud-session', service.issueSession()],
      adapter: device => device.icloudAdapter(),
    };
  },
  onedrive() {
    const service = new Microsoft();
    const scope = 'Files.ReadWrite.AppFolder';
    return {
      service,
      signIn: () => [
        'huvo-ms-token',
        JSON.stringify({ access: { [scope]: live(service.issueToken([scope])) } }),
      ],
      adapter: device => device.onedriveAdapter(),
    };
  },
};

const namesIn = (copy: unknown): string[] =>
  (copy as { crew: { name: string }[] }).crew.map(({ name }) => name).sort();

test.each(Object.keys(SERVICES))('no edit is lost at any request of a sync with %s', async id => {
  for (let nth = 0; ; nth++) {
    const { service, signIn, adapter } = (SERVICES[id] as () => SignedIn)();
    const network = new Network(service);
    vi.stubGlobal('fetch', network.fetch);
    const { blank } = await import('../core/store/model');
    for (const device of devices) {
      device.keys.clear();
      device.keys.set(...signIn());
      device.store.replace(blank());
      device.cloud.adapter = adapter(device);
      await device.sync();
    }
    const [a, b] = devices;
    const copyOnService = async (): Promise<string[]> => namesIn(await adapter(a).read());

    // One device's sync stands still at its nth request while the other one syncs from start to end.
    a.store.upsert('crew', { name: 'from a' });
    b.store.upsert('crew', { name: 'from b' });
    let release: (() => void) | undefined;
    let count = 0;
    const held = new Promise<void>(reached => {
      network.fault = () =>
        count++ === nth ? new Promise<void>(resolve => reached(void (release = resolve))) : undefined;
    });
    const syncing = a.sync();
    await Promise.race([held, syncing]);
    network.fault = () => {};
    if (release) await b.sync();
    release?.();
    await syncing;

    // Google Drive can't refuse an outdated upload. The other device then finds out when it looks again.
    if (id === 'gdrive') await b.sync();
    if (release) expect(await copyOnService(), `held at request ${nth}`).toEqual(['from a', 'from b']);
    for (const device of [b, a]) await device.sync();
    expect([await copyOnService(), ...devices.map(({ store }) => namesIn(store.db))]).toEqual(
      Array.from({ length: 3 }, () => ['from a', 'from b']),
    );
    expect([devices.map(({ cloud }) => cloud.status), network.unknown]).toEqual([['synced', 'synced'], []]);
    if (!release) return expect(nth).toBeGreaterThan(1);
  }
});
