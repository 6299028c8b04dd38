// Where the browser for tests is: on PATH, else Playwright's own download. Plain JavaScript: it runs before anything is installed.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** @returns {string | undefined} the browser's path, or nothing where Playwright has to use its own */
export function chromiumPath() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  for (const name of NAMES)
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      const path = join(folder, name);
      if (folder && existsSync(path)) return path;
    }
  return undefined;
}

/**
 * Parts of Chromium that start a process or two for every window, and cost more CPU time than the app itself: the pages
 * behind the address bar, and a process kept ready for the next website.
 */
const UNUSED_PARTS = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'SpareRendererForSitePerProcess'];

/** Playwright's own list. Chromium reads only the last `--disable-features`, so ours has to repeat it. */
const DISABLED_BY_PLAYWRIGHT = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'TcpPortRandomizationWin',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'AimEnabled',
  'PreconnectToSearch',
];

/** @param {string[]} features */
const without = features => `--disable-features=${features.join()}`;

/** For a browser that is started without Playwright. */
export const WITHOUT_UNUSED_PARTS = without(UNUSED_PARTS);

/** How the tests start Chromium with Playwright. */
export const LAUNCH_OPTIONS = {
  executablePath: chromiumPath(),
  args: [without([...DISABLED_BY_PLAYWRIGHT, ...UNUSED_PARTS])],
};
