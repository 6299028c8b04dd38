/*
 * Checks that shared links use the page's own folder on the web, without its query or hash, and
 * the public site in the app shells.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { SITE } from '../settings';
import { siteBase } from './site-base';

test.each([
  ['https://example.com/apps/zarn/index.html?share=1#add=x', false, 'https://example.com/apps/zarn/'],
  ['http://127.0.0.1:47831/', true, SITE],
  ['capacitor://localhost/index.html', false, SITE],
  ['file:///apps/zarn/index.html', false, SITE],
])('links made at %s (desktop shell: %s) start with %s', (address, desktop, base) => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal('location', new URL(address));
  // This row's address is plain http, so only this global marks it as a shell.
  if (desktop) vi.stubGlobal('zarnDesktop', {});
  expect(siteBase()).toBe(base);
});
