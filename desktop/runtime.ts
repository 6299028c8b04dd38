import type * as Electron from 'electron';

/**
 * What the shell uses of Electron. Every module receives it as a parameter, because the `electron` package works only
 * inside Electron itself. Tests pass a stand-in.
 */
export type ElectronParts = Pick<
  typeof Electron,
  'app' | 'BrowserWindow' | 'dialog' | 'ipcMain' | 'Menu' | 'net' | 'screen' | 'session' | 'shell'
>;
