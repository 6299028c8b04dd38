/** Detects the device, and the shell that the app runs in. */
import { DESKTOP_TOKEN } from './settings';

export const inDesktopShell = (): boolean => navigator.userAgent.includes(DESKTOP_TOKEN);

/** An iPad presents itself as a Mac, but a Mac has no touch screen. */
export const onIos = (): boolean =>
  /iPad|iPhone|iPod/.test(navigator.userAgent) ||
  (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1);

/** Whether keyboard shortcuts use ⌘ instead of Ctrl. */
export const onApple = (): boolean => /Mac|iPhone|iPad/.test(navigator.platform);
