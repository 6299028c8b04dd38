/** The menu's Install row: the browser's own install prompt where it has one, else the steps for this device. */
import { isApp } from '../core/native';
import { inDesktopShell, onIos } from '../core/platform';
import { onUse } from '../core/ui/load';

/** What a browser hands the page when the app can be installed. It can be shown once. */
interface InstallPrompt extends Event {
  prompt: () => Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

interface InstallState {
  /** Runs as an app of its own already. */
  standalone: boolean;
  canPrompt: boolean;
  ios: boolean;
}

const ANDROID_APP = 'android-app://app.fenbrook.zarn';
const OWN_WINDOW = ['standalone', 'window-controls-overlay', 'minimal-ui', 'fullscreen'];

let held: InstallPrompt | null = null;
let installed = false;
let row: HTMLElement | null = null;

/** The system shows it with the browser's bar until it has checked the app's tie to the site: the window tells nothing. */
const inAndroidApp = (): boolean =>
  new URLSearchParams(location.search).getAll('src').includes('play') ||
  document.referrer.startsWith(ANDROID_APP);

const standalone = (): boolean =>
  isApp ||
  inAndroidApp() ||
  inDesktopShell() ||
  OWN_WINDOW.some(mode => matchMedia(`(display-mode: ${mode})`).matches) ||
  (navigator as { standalone?: boolean }).standalone === true;

export const installState = (): InstallState => ({
  standalone: standalone(),
  canPrompt: held !== null,
  ios: onIos(),
});

const listRow = (listed: boolean): void => {
  if (row) row.hidden = !listed;
};

// The browser offers its prompt once, a moment after the page has loaded: the lock may still be up then.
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

/** Shows the browser's prompt. It is forgotten first, since it can't be shown again: the next tap finds a new one, or the help. */
async function ask(prompt: InstallPrompt): Promise<void> {
  held = null;
  try {
    await prompt.prompt();
    if ((await prompt.userChoice).outcome === 'accepted') gone();
  } catch {
    // As good as dismissed: the row stays.
  }
}

/** The browser's own way where it has one, else the steps to take. */
export const install = (): Promise<void> => (held ? ask(held) : openInstallHelp());

export function initInstall(button: HTMLElement | null): void {
  row = button;
  listRow(!installed && !standalone());
  if (!standalone()) button?.addEventListener('click', () => void install());
}
