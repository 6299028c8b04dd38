/** Keeps the installed shell up to date, and tells the app's page how that goes. */
import { execFile } from 'node:child_process';
import { dirname } from 'node:path';
import type { BrowserWindow } from 'electron';
import type { AppUpdater } from 'electron-updater';
import type { DesktopUpdate } from '../../app/core/desktop-shell';
import { DOWNLOAD_PAGE, UPDATE_FEED } from '../../app/core/settings';
import type { HandleRequest } from '../channels';
import type { ElectronParts } from '../runtime';
import { isNewer, versionIn } from './feed';
import { restarts } from './restart';

const FIRST_CHECK_AFTER = 8000;
const CHECK_EVERY = 4 * 60 * 60_000;
const ANSWER_WITHIN = 60_000;

export interface UpdaterOptions {
  runtime: Pick<ElectronParts, 'app' | 'dialog' | 'net'>;
  handle: HandleRequest;
  mainWindow: () => BrowserWindow | null;
  external: (address: string) => void;
  platform: NodeJS.Platform;
  /** Whether this copy came from the Microsoft Store or the Mac App Store. */
  fromStore: boolean;
  /** Loads the self-update component. */
  loadUpdater: () => Promise<AppUpdater>;
  isSignedByApple?: () => Promise<boolean>;
  /** Called with true when the app is about to close, and the user has agreed to lose what isn't saved. */
  setRestarting: (restarting: boolean) => void;
}

const messageOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : String(failure);

/** Whether the code signature of the running Mac app chains to Apple. macOS lets no other app replace itself. */
const signatureChainsToApple = (): Promise<boolean> =>
  new Promise(resolve => {
    // The program is at Zarn.app/Contents/MacOS/Zarn.
    const bundle = dirname(dirname(dirname(process.execPath)));
    execFile('/usr/bin/codesign', ['--verify', '-R=anchor apple generic', bundle], failure =>
      resolve(!failure),
    );
  });

export async function initUpdater({
  runtime: { app, dialog, net },
  handle,
  mainWindow,
  external,
  platform,
  fromStore,
  loadUpdater,
  isSignedByApple = signatureChainsToApple,
  setRestarting,
}: UpdaterOptions): Promise<void> {
  const version = app.getVersion();
  let state: DesktopUpdate = {
    status: 'idle',
    version,
    available: null,
    progress: 0,
    url: DOWNLOAD_PAGE,
    error: '',
  };
  /** The self-update component, while it is in use. */
  let component: AppUpdater | null = null;
  /** Checks in the way that is in force. Undefined if this copy is never updated. */
  let check: (() => Promise<unknown>) | undefined;
  let timers: NodeJS.Timeout[] = [];
  const { restart, offerRestart } = restarts({ dialog, mainWindow, setRestarting });

  function set(changes: Partial<DesktopUpdate>): void {
    state = { ...state, ...changes };
    const window = mainWindow();
    if (window && !window.isDestroyed()) window.webContents.send('updates:status', state);
  }
  /** Keeps only the first line, because the component adds HTTP headers and a stack trace. */
  const fail = (failure: unknown): void =>
    set({ status: 'error', error: messageOf(failure).split('\n', 1)[0] });

  handle('updates:state', () => state);
  handle('updates:check', async () => {
    await check?.();
    return state;
  });
  handle('updates:install', () => {
    const updater = component;
    return updater && state.status === 'ready' ? restart(() => updater.quitAndInstall()) : false;
  });
  handle('updates:open', () => external(DOWNLOAD_PAGE));

  if (!app.isPackaged) return set({ status: 'dev' });
  if (fromStore) return set({ status: 'store' });
  // On a Mac, the component would download a whole update before it finds that it can't install it.
  if (platform === 'darwin' && !(await isSignedByApple())) startFeedChecks();
  else await startUpdater();

  /** Replaces the way to check, and the timers of the one before. */
  function checkRegularly(next: () => Promise<unknown>): void {
    timers.forEach(clearTimeout);
    check = next;
    timers = [setTimeout(next, FIRST_CHECK_AFTER), setInterval(next, CHECK_EVERY)];
  }

  async function startUpdater(): Promise<void> {
    let updater: AppUpdater;
    try {
      updater = await loadUpdater();
    } catch (failure) {
      return fail(failure);
    }
    component = updater;
    updater.autoDownload = true;
    updater.autoInstallOnAppQuit = true;
    updater.logger = null;

    /** Ignores the component once the feed checks have replaced it. */
    const whileUsed =
      <Args extends unknown[]>(listener: (...args: Args) => void) =>
      (...args: Args): void => {
        if (component === updater) listener(...args);
      };
    const failed = whileUsed((failure: unknown) => {
      // The installation may be what failed, and then the app stays open.
      setRestarting(false);
      if (platform === 'darwin' && /signature|codesign|code sign/i.test(messageOf(failure)))
        startFeedChecks();
      else fail(failure);
    });
    updater.on(
      'checking-for-update',
      whileUsed(() => set({ status: 'checking', error: '' })),
    );
    updater.on(
      'update-available',
      whileUsed(found => set({ status: 'downloading', available: found.version, progress: 0 })),
    );
    updater.on(
      'update-not-available',
      whileUsed(() => set({ status: 'current', available: null })),
    );
    updater.on(
      'download-progress',
      whileUsed(({ percent }) => set({ status: 'downloading', progress: Math.round(percent) || 0 })),
    );
    updater.on(
      'update-downloaded',
      whileUsed(found => {
        set({ status: 'ready', available: found.version, progress: 100 });
        void offerRestart(found.version, () => updater.quitAndInstall());
      }),
    );
    updater.on('error', failed);

    checkRegularly(async () => {
      try {
        const result = await updater.checkForUpdates();
        // A failed download also arrives as an error event.
        result?.downloadPromise?.catch(() => {});
      } catch (failure) {
        failed(failure);
      }
    });
  }

  function startFeedChecks(): void {
    component = null;
    checkRegularly(checkFeed);
  }

  async function checkFeed(): Promise<void> {
    set({ status: 'checking', error: '' });
    try {
      const response = await net.fetch(`${UPDATE_FEED}latest-mac.yml`, {
        headers: { 'Cache-Control': 'no-cache', 'User-Agent': `Zarn/${version}` },
        signal: AbortSignal.timeout(ANSWER_WITHIN),
      });
      if (!response.ok) throw new Error(`The update server answered ${response.status}`);
      const found = versionIn(await response.text());
      if (found && isNewer(found, version))
        set({ status: 'available', available: found, url: DOWNLOAD_PAGE });
      else set({ status: 'current', available: null });
    } catch (failure) {
      fail(failure);
    }
  }
}
