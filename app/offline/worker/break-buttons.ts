/** Passes on the buttons of a break notification to the app, which is opened if it isn't open. */
import { address, scope, type PageClient } from './scope';

const MESSAGES = new Map([
  ['back', 'break-end'],
  ['later', 'break-extend'],
]);

export async function passPressToApp(action: string): Promise<void> {
  const window = (await appWindow()) ?? (await scope.clients.openWindow(address('index.html')));
  if (!window) return;
  const type = MESSAGES.get(action);
  // Post first: a browser can refuse to focus a window.
  if (type) window.postMessage({ type });
  await window.focus?.();
}

/** The site's other pages know nothing of a break. */
async function appWindow(): Promise<PageClient | undefined> {
  const windows = await scope.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const app = [address('./'), address('index.html')];
  return windows.find(({ url }) => app.includes(url.replace(/[?#].*/, '')));
}
