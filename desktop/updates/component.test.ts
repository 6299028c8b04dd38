/** The real self-update component, in plain Node, with a feed on this machine. */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, request, type IncomingMessage, type RequestOptions } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { configureRequestUrl, HttpExecutor, type DownloadOptions } from 'builder-util-runtime';
import { NsisUpdater } from 'electron-updater';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DesktopUpdate } from '../../app/core/desktop-shell';
import { initUpdater } from './updater';

/** Sends the component's requests with Node, in place of Electron's network stack. */
class NodeRequests extends HttpExecutor<ReturnType<typeof request> & { abort: () => void }> {
  override createRequest(options: RequestOptions, callback: (response: IncomingMessage) => void) {
    // With agent set to false, Node opens a fresh connection for this request and doesn't draw on
    // the shared pool.
    return request({ ...options, agent: false }, callback);
  }

  /**
   * The token's createPromise ties the download to its cancellation, and onCancel passes that hook
   * on to doDownload. The callback settles the promise: null resolves it with the destination
   * path, an Error rejects it. The last argument of doDownload is the redirect count, so it starts
   * at 0.
   */
  download(url: URL, destination: string, options: DownloadOptions): Promise<string> {
    return options.cancellationToken.createPromise<string>((resolve, reject, onCancel) => {
      const target: RequestOptions = { headers: options.headers ?? undefined };
      configureRequestUrl(url, target);
      const callback = (failure: Error | null): void => (failure ? reject(failure) : resolve(destination));
      this.doDownload(target, { destination, options, onCancel, callback, responseHandler: null }, 0);
    });
  }
}

/**
 * These 17 ASCII characters are the whole download. Because each is one byte, INSTALLER.length is
 * also the right file size for the feed.
 */
const INSTALLER = 'the new installer';
const digest = (text: string): string => createHash('sha512').update(text).digest('base64');
/**
 * Passing the digest of another text gives a well-formed feed that disagrees with the bytes
 * served, which is how the damaged installer is made.
 */
const feedWith = (version: string, sha512 = digest(INSTALLER)): string =>
  `version: ${version}\nfiles:\n  - url: Zarn.exe\n    sha512: ${sha512}\n    size: ${INSTALLER.length}\npath: Zarn.exe\nsha512: ${sha512}\n`;

let folder = '';
let feed = '';
/**
 * The feed variable is read at each request, so a test only has to assign it. An empty body
 * becomes a 404, which the last row of the table relies on. Matching by prefix lets a query string
 * follow the name.
 */
const server = createServer(({ url = '' }, response) => {
  const body = url.startsWith('/latest.yml') ? feed : url.startsWith('/Zarn.exe') ? INSTALLER : '';
  response.writeHead(body ? 200 : 404).end(body);
});
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zarn-updates-'));
  // Port 0 lets the system choose a free port. It is known only once the server listens, so the
  // configuration file is written after that.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  writeFileSync(
    join(folder, 'app-update.yml'),
    `provider: generic\nurl: http://127.0.0.1:${port}/\npublisherName: [Zarn Ltd]\nupdaterCacheDirName: updates\n`,
  );
});
afterAll(() => {
  // Open connections would keep the server from closing, so they are ended first.
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true });
});

test.each([
  ['a newer version', feedWith('1.6.0'), 'Zarn Ltd', { status: 'ready', available: '1.6.0' }],
  ['the same version', feedWith('1.5.2'), 'Zarn Ltd', { status: 'current' }],
  ['an older version', feedWith('1.4.9'), 'Zarn Ltd', { status: 'current' }],
  [
    'a damaged installer',
    feedWith('1.6.0', digest('another file')),
    'Zarn Ltd',
    { status: 'error', error: expect.stringContaining('sha512 checksum mismatch') },
  ],
  [
    'an installer of another publisher',
    feedWith('1.6.0'),
    'Somebody else',
    { status: 'error', error: expect.stringContaining('not signed by the application owner') },
  ],
  ['no version', '<html>Not found</html>', 'Zarn Ltd', { status: 'error' }],
  ['nothing', '', 'Zarn Ltd', { status: 'error', error: expect.stringMatching(/404 Not Found$/) }],
])('a feed with %s', async (_, served, signer, expected) => {
  feed = served;
  // Each case gets its own cache, so an installer kept by one can't satisfy the next. It lies
  // inside the shared folder, and goes when that is removed.
  const userData = mkdtempSync(join(folder, 'user-'));
  const component = new NsisUpdater(undefined, {
    version: '1.5.2',
    name: 'Zarn',
    isPackaged: true,
    appUpdateConfigPath: join(folder, 'app-update.yml'),
    userDataPath: userData,
    baseCachePath: userData,
    whenReady: async () => {},
    relaunch: () => {},
    quit: () => {},
    onQuit: () => {},
  });
  // Both must be in place before the first check. With win32 the component asks for latest.yml,
  // whatever system runs the test.
  Object.assign(component, { httpExecutor: new NodeRequests(), _testOnlyOptions: { platform: 'win32' } });
  // Windows itself reads the signature.
  component.verifyUpdateCodeSignature = async publishers =>
    publishers.includes(signer) ? null : `signed by ${signer}`;
  // Stays empty unless a download is announced. The listener below is registered before those of
  // initUpdater, so the text is read before the state turns to ready.
  let installer = '';
  component.on(
    'update-downloaded',
    ({ downloadedFile }) => (installer = readFileSync(downloadedFile, 'utf8')),
  );

  const channels = new Map<string, () => unknown>();
  await initUpdater({
    runtime: { app: { getVersion: () => '1.5.2', isPackaged: true } } as never,
    handle: (channel, work) => void channels.set(channel, work as () => unknown),
    mainWindow: () => null,
    external: () => {},
    platform: 'win32',
    fromStore: false,
    loadUpdater: async () => component,
    setRestarting: () => {},
  });
  // Asks directly, because the first scheduled check comes only after 8 seconds. The check can
  // return while the download is still running, so the state is polled afterwards.
  await channels.get('updates:check')?.();
  const state = (): DesktopUpdate => channels.get('updates:state')?.() as DesktopUpdate;
  await expect.poll(state).toMatchObject(expected);
  // A rejected installer must not be announced either, so in the failing cases the text is still
  // empty.
  expect(installer).toBe(state().status === 'ready' ? INSTALLER : '');
});
