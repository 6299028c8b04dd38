/*
 * Builds the application menu from a template and installs it for the whole app. The platform
 * decides whether there is an app menu and whether File closes the window or quits.
 */
import type { MenuItemConstructorOptions } from 'electron';
import { SITE } from '../app/core/settings';
import type { Addresses } from './addresses';
import type { ElectronParts } from './runtime';

interface Options {
  runtime: Pick<ElectronParts, 'Menu'>;
  addresses: Addresses;
  platform: NodeJS.Platform;
  /** Loads the app's start page into the main window, if there is one. */
  goToStart: () => void;
}

const separator: MenuItemConstructorOptions = { type: 'separator' };

export function setMenu({ runtime: { Menu }, addresses, platform, goToStart }: Options): void {
  const mac = platform === 'darwin';
  const template: MenuItemConstructorOptions[] = [
    {
      label: 'File',
      submenu: [
        { label: 'Go to Zarn', accelerator: 'CommandOrControl+Shift+H', click: goToStart },
        separator,
        { role: mac ? 'close' : 'quit' },
      ],
    },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        { role: 'reload' },
        { role: 'forceReload' },
        separator,
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        separator,
        { role: 'togglefullscreen' },
      ],
    },
    { role: 'windowMenu' },
    { role: 'help', submenu: [{ label: 'Zarn website', click: () => addresses.external(SITE) }] },
  ];
  // macOS takes the first menu as the app's own, so this one must stand before File. It brings
  // Quit with it, so File can offer Close there.
  if (mac) template.unshift({ role: 'appMenu' });
  Menu.setApplicationMenu(Menu.buildFromTemplate(template));
}
