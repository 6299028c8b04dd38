/*
 * Checks the display preferences from storage to the attributes on the root element, and the
 * vibration that goes with them. The module reads storage once, when it is imported, so a test
 * stores its value first and then imports a fresh copy through `opened`. The copies share the root
 * element, local storage and the mocked `navigator.vibrate`, which is why these are reset between
 * tests. The last test runs the inline script for the first paint on its own, without calling
 * `applyPrefs`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import prepaint from '../../inline/prepaint.js?raw';
import { PREFS } from '../keys';
import { PALETTES } from './palettes';

/**
 * This is a live view of the root's data attributes, so it shows later changes without being read
 * again.
 */
const marks = document.documentElement.dataset;
/**
 * The plain copy lets `toEqual` compare the complete set of attributes, so an unexpected extra one
 * fails too.
 */
const onRoot = (): unknown => Object.fromEntries(Object.entries(marks));
const vibrate = vi.fn(() => true);

/**
 * Browsers keep one instance of a module per URL. A new number in the query makes the module run
 * again and load what is stored now.
 */
let start = 0;
/** Stores the preferences and imports a fresh copy of the module. */
async function opened(stored: unknown): Promise<typeof import('./prefs')> {
  // Strings are stored as they are, so that a test can store broken JSON. Other values are
  // serialised as the app does it.
  if (stored === undefined) localStorage.removeItem(PREFS);
  else localStorage.setItem(PREFS, typeof stored === 'string' ? stored : JSON.stringify(stored));
  return import(/* @vite-ignore */ `./prefs.ts?start=${++start}`);
}

/**
 * Both features are sent on each call, so leaving out `motion` also ends a reduced motion set
 * earlier.
 */
const device = (scheme: string, motion = 'no-preference'): Promise<unknown> =>
  cdp().send('Emulation.setEmulatedMedia', {
    features: [
      { name: 'prefers-color-scheme', value: scheme },
      { name: 'prefers-reduced-motion', value: motion },
    ],
  });

beforeEach(async () => {
  // `applyPrefs` overwrites attributes but removes none, so those of an earlier test would remain.
  for (const mark of Object.keys(marks)) delete marks[mark];
  vibrate.mockClear();
  Object.defineProperty(navigator, 'vibrate', { value: vibrate, configurable: true });
  // The default scheme follows the device, so the tests need a known starting point.
  await device('dark');
});
afterEach(() => localStorage.removeItem(PREFS));

// The last two values are valid JSON but not objects, so they must not be merged into the
// defaults.
test.each([undefined, 'not JSON', '"text"', 'null'])('the defaults where %s is stored', async stored => {
  const { applyPrefs, prefsSummary, themeSummary } = await opened(stored);
  applyPrefs();
  expect(onRoot()).toEqual({
    palette: 'brass',
    scheme: 'dark',
    text: 'normal',
    contrast: 'normal',
    targets: 'normal',
    motion: 'soft',
  });
  expect(prefsSummary()).toBe('standard');
  expect(themeSummary()).toBe('Brass · follows device');
});

test('stored preferences are applied and summarised, and damaged or outdated values are ignored', async () => {
  // "full" is not a known motion. It becomes "soft", the default, which is why the summary doesn't
  // mention motion.
  const noir = await opened({ palette: 'noir', scheme: 'dark', text: 'large', motion: 'full' });
  noir.applyPrefs();
  expect(marks).toMatchObject({ palette: 'noir', scheme: 'dark', text: 'large', motion: 'soft' });
  expect(noir.prefsSummary()).toBe('Noir · dark · large text');

  // "constructor" is a property that plain objects inherit, so a lookup by key could find
  // something for it. The unknown scheme resolves to the device's, which is dark here.
  const odd = await opened({ palette: 'constructor', scheme: 'blue', targets: 'large', motion: 'bar' });
  odd.applyPrefs();
  expect(marks).toMatchObject({ palette: 'brass', scheme: 'dark' });
  expect(odd.prefsSummary()).toContain('big buttons · Rolodex only');
  expect(odd.themeSummary()).toContain('Brass');
});

test('the page follows the device while no scheme is chosen', async () => {
  // `applyPrefs` updates this element if it exists but never creates it.
  const bar = document.createElement('meta');
  bar.name = 'theme-color';
  document.head.append(bar);
  const { applyPrefs, setPref } = await opened({ palette: 'ocean' });
  const ocean = PALETTES.find(({ id }) => id === 'ocean')!;
  applyPrefs();
  expect([marks.scheme, bar.content]).toEqual(['dark', ocean.dark.bg]);

  await device('light', 'reduce');
  // The browser reports the change later, so the scheme is polled. The bar and the motion are set
  // in the same synchronous `applyPrefs` call and can be read directly afterwards.
  await expect.poll(() => marks.scheme).toBe('light');
  expect(bar.content).toBe(ocean.light.bg);
  expect(marks.motion).toBe('off');

  setPref('scheme', 'dark');
  expect([marks.scheme, bar.content]).toEqual(['dark', ocean.dark.bg]);
  bar.remove();
});

test('a choice is kept beside those of another window, also where the store refuses it for the next start', async () => {
  const { setPref } = await opened({ palette: 'plum' });
  const elsewhere = { palette: 'noir', targets: 'large' };
  // Stands for another window saving after this copy loaded "plum". `setPref` reads storage again
  // and replaces just its own key, so "noir" survives.
  localStorage.setItem(PREFS, JSON.stringify(elsewhere));
  setPref('text', 'xlarge');
  expect(JSON.parse(localStorage.getItem(PREFS)!)).toMatchObject({ ...elsewhere, text: 'xlarge' });

  // The method lives on the prototype, so it is replaced there.
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  setPref('contrast', 'high');
  refuse.mockRestore();
  // The value changes in memory before it is stored, so it applies although the write failed.
  expect(marks.contrast).toBe('high');
});

test('vibration: once when switched on, never when switched off, and not twice in the phone shell', async () => {
  const { haptic, plugHaptic, setPref } = await opened(undefined);
  haptic();
  expect(vibrate).toHaveBeenLastCalledWith(12);
  // The preference changes before `haptic` runs, so switching off is silent, and the count stays
  // at one after `haptic(60)` too.
  setPref('haptics', false);
  haptic(60);
  expect(vibrate).toHaveBeenCalledTimes(1);
  setPref('haptics', true);
  expect(vibrate).toHaveBeenCalledTimes(2);

  const shell = vi.fn(() => true);
  // Returning true means the shell has vibrated, so the browser's own vibration is skipped.
  plugHaptic(shell);
  haptic(30);
  expect(shell).toHaveBeenCalledWith(30);
  expect(vibrate).toHaveBeenCalledTimes(2);
});

test.each([
  [
    { palette: 'noir', scheme: 'light' },
    { palette: 'noir', scheme: 'light' },
  ],
  [{ palette: 'noir' }, { palette: 'noir', scheme: 'dark' }],
  [undefined, { palette: 'brass', scheme: 'dark' }],
  ['not JSON', {}],
])('before the first paint, with %o stored', async (stored, wanted) => {
  await opened(stored);
  const script = document.createElement('script');
  // An inline script runs as soon as it is appended, so it can be removed at once and its
  // attributes read.
  script.textContent = prepaint;
  document.head.append(script);
  script.remove();
  expect(onRoot()).toEqual(wanted);
});
