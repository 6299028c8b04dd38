/** Starts the desktop app: one running copy, a local server, a window, and the updater. */
import type { AppUpdater } from 'electron-updater';
import { DESKTOP_TOKEN } from '../app/core/settings';
import { addresses as makeAddresses } from './addresses';
import { channels } from './channels';
import { setMenu } from './menu';
import { setPermissions } from './permissions';
import type { ElectronParts } from './runtime';
import { handler } from './server/handler';
import { startServer, type LocalServer } from './server/listen';
import { signInReturns } from './server/returns';
import { oneTimePages } from './sign-in/one-time-pages';
import { initUpdater } from './updates/updater';
import { appWindow } from './windows/main-window';

export interface Installation {
  /** The folder of the built app. */
  folder: string;
  /** The path of the page bridge's script. */
  bridge: string;
  platform: NodeJS.Platform;
  /** Whether this copy came from the Microsoft Store or the Mac App Store. */
  fromStore: boolean;
  /** Loads the self-update component. */
  loadUpdater: () => Promise<AppUpdater>;
  /** Replaced by tests, which can't rely on the usual port being free. */
  serve?: typeof startServer;
}

export async function startShell(runtime: ElectronParts, installation: Installation): Promise<void> {
  const { app, dialog } = runtime;
  const { folder, bridge, platform, fromStore, loadUpdater, serve = startServer } = installation;
  const mac = platform === 'darwin';

  // Windows attributes notifications to the app by this id.
  if (platform === 'win32') app.setAppUserModelId('app.zarn.desktop');
  if (!app.requestSingleInstanceLock()) return app.quit();
  // The app's pages and the local server recognise the shell by it.
  app.userAgentFallback += ` ${DESKTOP_TOKEN}${app.getVersion()}`;
  // Another program may hold the same port on the IPv6 address, which Chromium would try first.
  app.commandLine.appendSwitch('host-resolver-rules', 'MAP localhost 127.0.0.1');

  let server: LocalServer | undefined;
  let loopbackShared = false;
  let restarting = false;
  const addresses = makeAddresses(runtime);
  const mainWindow = appWindow({
    runtime,
    addresses,
    folder,
    bridge,
    busy: () => server?.busy ?? null,
    isRestarting: () => restarting,
  });
  const signIn = {
    signinSafe: () => !!server && server.busy === null && !loopbackShared,
    openInBrowser: addresses.external,
  };
  const returns = signInReturns({ ...signIn, mainWindow });
  const origin = (): string => addresses.origin;
  const pages = oneTimePages({ ...signIn, origin, bringBack: mainWindow.bringBack });

  app.on('second-instance', mainWindow.bringBack);
  app.on('window-all-closed', () => {
    if (!mac) app.quit();
  });
  app.on('activate', () => {
    if (server) mainWindow.open();
  });

  await app.whenReady();
  try {
    server = await serve(handler({ folder, origin, pages, returns }));
  } catch (failure) {
    dialog.showErrorBox('Zarn could not start', failure instanceof Error ? failure.message : String(failure));
    return app.quit();
  }
  void server.loopbackShared.then(shared => void (loopbackShared = shared));
  addresses.origin = `http://localhost:${server.port}`;

  const handle = channels(runtime, addresses);
  const refused = { error: 'refused' };
  handle('signin:open', returns.openSignIn, false);
  handle('signin:google', request => pages.googleSignIn(Object(request)), refused);
  handle('signin:icloud', request => pages.icloudSignIn(Object(request)), refused);

  setPermissions(runtime, addresses);
  setMenu({
    runtime,
    addresses,
    platform,
    goToStart: () => mainWindow.exists() && mainWindow.load(`${addresses.origin}/`),
  });
  mainWindow.open();
  await initUpdater({
    runtime,
    handle,
    mainWindow: mainWindow.current,
    external: addresses.external,
    platform,
    fromStore,
    loadUpdater,
    setRestarting: value => void (restarting = value),
  });
}
