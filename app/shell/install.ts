/** The menu's Install row: the browser's own install prompt where it has one, else the steps for this device. */
import { isApp } from '../core/native';
import { displayMode, inAndroidApp, inDesktopShell, onIos } from '../core/platform';
import { onUse } from '../core/ui/load';

/** The `beforeinstallprompt` event. Its prompt can be shown only once. */
interface InstallPrompt extends Event {
  prompt: () => Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

interface InstallState {
  /** Whether the app is already running as an installed app. */
  standalone: boolean;
  canPrompt: boolean;
  ios: boolean;
}

let held: InstallPrompt | null = null;
let installed = false;
let row: HTMLElement | null = null;

const standalone = (): boolean => isApp || inAndroidApp() || inDesktopShell() || displayMode() !== 'browser';

export const installState = (): InstallState => ({
  standalone: standalone(),
  canPrompt: held !== null,
  ios: onIos(),
});

const listRow = (listed: boolean): void => {
  if (row) row.hidden = !listed;
};

// Listen at load: the event fires once, possibly while the app is still locked.
window.addEventListener('beforeinstallprompt', event => {
  event.preventDefault();
  held = event as InstallPrompt;
  installed = false;
  listRow(!standalone());
});
window.addEventListener('appinstalled', gone);

function gone(): void {
  held = null;
  installed = true;
  listRow(false);
}

const loadHelp = onUse('the install help', () => import('./install-help'));

export async function openInstallHelp(): Promise<void> {
  (await loadHelp())?.openInstallHelp(onIos());
}

/** Shows the browser's prompt and discards it, because it can't be shown twice. */
async function ask(prompt: InstallPrompt): Promise<void> {
  held = null;
  try {
    await prompt.prompt();
    if ((await prompt.userChoice).outcome === 'accepted') gone();
  } catch {
    // Treat a failure as a dismissal: the Install row stays.
  }
}

/** Shows the browser's install prompt if there is one, and otherwise the instructions. */
export const install = (): Promise<void> => (held ? ask(held) : openInstallHelp());

export function initInstall(button: HTMLElement | null): void {
  row = button;
  listRow(!installed && !standalone());
  if (!standalone()) button?.addEventListener('click', () => void install());
}
