/** Restarts into a downloaded update, unless the user stays to keep what isn't saved. */
import type { BrowserWindow } from 'electron';
import type { ElectronParts } from '../runtime';

/** How long a page may take to say whether it holds unsaved text. */
const PAGE_ANSWERS_WITHIN = 3000;

interface Options {
  dialog: ElectronParts['dialog'];
  mainWindow: () => BrowserWindow | null;
  /** Called with true when the app is about to close, and the user has agreed to lose what isn't saved. */
  setRestarting: (restarting: boolean) => void;
}

export interface Restart {
  /** Returns false if the user stays. */
  restart: (install: () => void) => Promise<boolean>;
  /** Offers a restart over the main window, once in a run of the app. */
  offerRestart: (version: string, install: () => void) => Promise<void>;
}

export function restarts({ dialog, mainWindow, setRestarting }: Options): Restart {
  let offered = false;

  async function mayLeave(window: BrowserWindow): Promise<boolean> {
    const late = new Promise(resolve => setTimeout(resolve, PAGE_ANSWERS_WITHIN, true));
    const asked = window.webContents.executeJavaScript('window.huvoWouldLose?.()').catch(() => true);
    if (!(await Promise.race([asked, late]))) return true;
    const { response } = await dialog.showMessageBox(window, {
      type: 'warning',
      title: 'Zarn',
      message: 'Restart now? Anything typed and not saved will be lost.',
      buttons: ['Restart now', 'Cancel'],
      defaultId: 0,
      cancelId: 1,
    });
    return response === 0;
  }

  async function restart(install: () => void): Promise<boolean> {
    const window = mainWindow();
    if (window && !(await mayLeave(window))) return false;
    setRestarting(true);
    // The page gets its answer first.
    setImmediate(install);
    return true;
  }

  return {
    restart,
    async offerRestart(version, install) {
      const window = mainWindow();
      if (offered || !window) return;
      offered = true;
      const { response } = await dialog.showMessageBox(window, {
        type: 'info',
        title: 'Zarn',
        message: `Zarn ${version} is ready to install.`,
        detail: 'Restart now to update, or it installs by itself the next time Zarn is closed.',
        buttons: ['Restart now', 'Later'],
        defaultId: 0,
        cancelId: 1,
      });
      if (response === 0) await restart(install);
    },
  };
}
