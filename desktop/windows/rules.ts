/** Decides what becomes of every window that a page opens, and keeps each window on the app's own pages. */
import type { BrowserWindow, BrowserWindowConstructorOptions, WebPreferences } from 'electron';
import type { Addresses } from '../addresses';
import type { ElectronParts } from '../runtime';

/** Pages reach the system only through the page bridge. */
export const SANDBOXED: WebPreferences = { sandbox: true, contextIsolation: true, nodeIntegration: false };

const PROMPTER = '/prompter.html';

/** Full screen on another display if there is one, else a window. */
function prompterWindow(
  { screen }: Pick<ElectronParts, 'screen'>,
  opener: BrowserWindow,
): BrowserWindowConstructorOptions {
  const current = screen.getDisplayMatching(opener.getBounds());
  const other = screen.getAllDisplays().find(({ id }) => id !== current.id);
  const { x, y, width, height } = (other ?? current).workArea;
  return {
    x,
    y,
    width: other ? width : Math.min(width, 1024),
    height: other ? height : Math.min(height, 640),
    fullscreen: !!other,
    backgroundColor: '#000000',
  };
}

interface Options {
  runtime: ElectronParts;
  addresses: Addresses;
  /** Whether the user has agreed to lose unsaved changes by restarting. */
  isRestarting: () => boolean;
}

export function policeWindowOpen(window: BrowserWindow, options: Options): void {
  const { runtime, addresses, isRestarting } = options;
  const page = window.webContents;

  page.setWindowOpenHandler(({ url }) => {
    const ours = addresses.isOurs(url);
    if (!ours && url && url !== 'about:blank') {
      addresses.external(url);
      return { action: 'deny' };
    }
    const shape =
      ours && new URL(url).pathname === PROMPTER
        ? prompterWindow(runtime, window)
        : { width: 560, height: 720, backgroundColor: '#ffffff' };
    return {
      action: 'allow',
      overrideBrowserWindowOptions: {
        ...shape,
        autoHideMenuBar: true,
        // Only the main window has the page bridge.
        webPreferences: { ...SANDBOXED, preload: undefined },
      },
    };
  });
  page.on('did-create-window', child => policeWindowOpen(child, options));

  // The windows have no address bar and no Back button, so a foreign page could not be left again.
  page.on('will-navigate', event => {
    if (addresses.isOurs(event.url)) return;
    event.preventDefault();
    addresses.external(event.url);
  });

  // Electron shows no question of its own, and would just keep the page.
  page.on('will-prevent-unload', event => {
    const leave =
      isRestarting() ||
      runtime.dialog.showMessageBoxSync(window, {
        type: 'warning',
        title: 'Zarn',
        message: 'Leave without saving?',
        detail: 'What you typed or changed last isn’t saved, and will be lost.',
        buttons: ['Leave', 'Stay'],
        defaultId: 1,
        cancelId: 1,
      }) === 0;
    // This lets the page go, because it prevents the page's own objection.
    if (leave) event.preventDefault();
  });
}
