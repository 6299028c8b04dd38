/** The program that Electron runs. Everything else receives Electron's objects from here. */
import { join } from 'node:path';
import { app, BrowserWindow, dialog, ipcMain, Menu, net, screen, session, shell } from 'electron';
import { startShell } from './shell';

void startShell(
  { app, BrowserWindow, dialog, ipcMain, Menu, net, screen, session, shell },
  {
    // The installed app keeps these files beside its archive, so that they can be streamed.
    folder: join(import.meta.dirname, 'app').replace('app.asar', 'app.asar.unpacked'),
    bridge: join(import.meta.dirname, 'bridge.cjs'),
    platform: process.platform,
    fromStore: !!(process.windowsStore || process.mas),
    loadUpdater: async () => (await import('electron-updater')).default.autoUpdater,
  },
);
