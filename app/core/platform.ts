/** Detects the device, and the shell that the app runs in. */
import { ANDROID_APP, DESKTOP_TOKEN } from './settings';

export const inDesktopShell = (): boolean => navigator.userAgent.includes(DESKTOP_TOKEN);

/** An iPad presents itself as a Mac, but a Mac has no touch screen. */
export const onIos = (): boolean =>
  /iPad|iPhone|iPod/.test(navigator.userAgent) ||
  (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1);

/** Safari, and every browser on an iPhone or iPad, since all of them are built on it. */
export const inWebKit = (): boolean => navigator.vendor.startsWith('Apple');

/** Whether keyboard shortcuts use ⌘ instead of Ctrl. */
export const onApple = (): boolean => /Mac|iPhone|iPad/.test(navigator.platform);

/** Android shows the app with a browser bar until it has verified the site, so the display mode can't detect it. */
export const inAndroidApp = (): boolean =>
  new URLSearchParams(location.search).getAll('src').includes('play') ||
  document.referrer.startsWith(ANDROID_APP);

const OWN_WINDOW = ['standalone', 'window-controls-overlay', 'minimal-ui', 'fullscreen'];

/** The CSS display mode. Anything but "browser" is a window of the app's own, so the app is installed. */
export function displayMode(): string {
  const mode = OWN_WINDOW.find(mode => matchMedia(`(display-mode: ${mode})`).matches);
  // Safari on iPhone and iPad marks an app on the home screen with a property of its own.
  const onHomeScreen = (navigator as { standalone?: boolean }).standalone === true;
  return mode ?? (onHomeScreen ? 'standalone' : 'browser');
}
