/**
 * Puts `zarnDesktop` on the app's page, before the page's own scripts run. A sandboxed page can load only one CommonJS
 * file, so this module imports nothing but Electron and types.
 */
import { contextBridge, ipcRenderer, type IpcRendererEvent } from 'electron';
import type { DesktopShell, DesktopUpdate } from '../app/core/desktop-shell';

const bridge: Required<DesktopShell> = {
  platform: process.platform,
  checkForUpdates: () => ipcRenderer.invoke('updates:check'),
  updateState: () => ipcRenderer.invoke('updates:state'),
  installUpdate: () => ipcRenderer.invoke('updates:install'),
  openDownload: () => ipcRenderer.invoke('updates:open'),
  onStatus(listener) {
    const onEvent = (_event: IpcRendererEvent, state: DesktopUpdate): void => listener(state);
    ipcRenderer.on('updates:status', onEvent);
    return () => void ipcRenderer.off('updates:status', onEvent);
  },
  openSignIn: address => ipcRenderer.invoke('signin:open', address),
  googleSignIn: request => ipcRenderer.invoke('signin:google', request),
  icloudSignIn: request => ipcRenderer.invoke('signin:icloud', request),
};

contextBridge.exposeInMainWorld('zarnDesktop', bridge);
