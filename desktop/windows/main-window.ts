/** The app's main window. There is at most one, and none after it was closed on macOS. */
import { join } from 'node:path';
import type { BrowserWindow } from 'electron';
import type { Addresses } from '../addresses';
import type { ElectronParts } from '../runtime';
import { DEFAULT_PORT } from '../server/listen';
import type { MainWindow } from '../server/returns';
import { policeWindowOpen, SANDBOXED } from './rules';
import { readState, saveState, usableBounds } from './state';

export interface AppWindow extends MainWindow {
  /** Opens the window, if it isn't open. */
  open: () => void;
  current: () => BrowserWindow | null;
}

interface Options {
  runtime: ElectronParts;
  addresses: Addresses;
  /** The folder of the built app. */
  folder: string;
  /** The path of the page bridge's script. */
  bridge: string;
  /** The fallback port in use, or null. */
  busy: () => number | null;
  isRestarting: () => boolean;
}

export function appWindow({ runtime, addresses, folder, bridge, busy, isRestarting }: Options): AppWindow {
  const { app, BrowserWindow, dialog, screen } = runtime;
  let window: BrowserWindow | null = null;

  /** Electron rejects the promise if another navigation takes over or the user stays on the page. */
  const show = (shown: BrowserWindow, address: string): void => void shown.loadURL(address).catch(() => {});

  /** @param pendingReturn The address of a sign-in's answer, if one has arrived without a window. */
  function createWindow(pendingReturn?: string): void {
    const stateFile = join(app.getPath('userData'), 'desktop-state.json');
    const state = readState(stateFile);
    const made = new BrowserWindow({
      ...(usableBounds(state, screen.getAllDisplays()) ?? { width: 1240, height: 860, center: true }),
      minWidth: 360,
      minHeight: 600,
      title: 'Zarn',
      // The app's own dark background, visible until the page is rendered.
      backgroundColor: '#14110f',
      autoHideMenuBar: true,
      icon: join(folder, 'icons/icon-512.png'),
      show: false,
      webPreferences: { ...SANDBOXED, preload: bridge, spellcheck: true },
    });
    window = made;
    made.once('ready-to-show', () => {
      // This would show a hidden window, so it waits for the first paint too.
      if (state.maximized === true) made.maximize();
      made.show();
      const port = busy();
      if (port) void warnOfPort(made, port);
    });
    made.on('close', () =>
      saveState(stateFile, { bounds: made.getNormalBounds(), maximized: made.isMaximized() }),
    );
    made.on('closed', () => {
      if (window === made) window = null;
    });
    policeWindowOpen(made, { runtime, addresses, isRestarting });
    show(made, pendingReturn ?? `${addresses.origin}/`);
  }

  const warnOfPort = (over: BrowserWindow, port: number): Promise<unknown> =>
    dialog.showMessageBox(over, {
      type: 'warning',
      title: 'Zarn',
      message: `Another program is using the address Zarn normally runs at on this computer (localhost:${DEFAULT_PORT}).`,
      detail: `Zarn has opened at localhost:${port} for now, so it may look empty: your saved data stays with the usual address and comes back once that other program closes and you reopen Zarn.`,
    });

  const main: AppWindow = {
    current: () => window,
    exists: () => window !== null,
    open() {
      if (!window) createWindow();
    },
    bringBack() {
      if (window?.isMinimized()) window.restore();
      window?.show();
      window?.focus();
    },
    load(address) {
      if (!window) return createWindow(address);
      show(window, address);
      main.bringBack();
    },
  };
  return main;
}
