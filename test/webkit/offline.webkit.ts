/*
 * Serves the site, takes a new user through set-up and waits for the service worker. The server
 * then goes down, and the app must still open, unlock and show its sections. Finally the server
 * returns with a newer build, and the app must offer it and run it after a reload.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import '../../app/core/ui/hooks';
import { buildRevision, serveSite } from '../site';
import { launchWebKit } from './driver';
import { PIN, startAsNewUser } from './new-user';

test('after one visit, the app opens without its server, and offers the next version later', async () => {
  const newer = await buildRevision('newer99');
  const site = await serveSite();
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  await startAsNewUser(browser, site.app);
  // Until an active worker controls the page, nothing would answer once the server is down.
  await vi.waitFor(
    async () => expect(await browser.run(() => navigator.serviceWorker?.controller?.state)).toBe('activated'),
    { timeout: 120_000, interval: 500 },
  );

  site.down = true;
  await browser.open(site.app);
  for (const digit of PIN) await browser.click(`//*[@data-entry="${digit}"]`);
  await browser.waitFor('//h1[. = "Bookings"]');
  for (const [id, heading] of [
    ['crew', 'Trusted crew'],
    ['field', 'Field tools'],
    ['tcnotes', 'Timecode notes'],
  ] as const) {
    await browser.run(section => void window.huvoGo?.(section), id);
    await browser.waitFor(`//h1[. = "${heading}"]`);
  }

  site.down = false;
  // The folder is switched before `update()`, so that the check finds the newer build.
  site.folder = newer;
  await browser.run(async () => {
    await (await navigator.serviceWorker.ready).update();
  });
  await browser.click('//button[. = "Reload for the new version"]');
  for (const digit of PIN) await browser.click(`//*[@data-entry="${digit}"]`);
  await browser.click('//*[@id="menuBtn"]');
  await browser.waitFor('//*[@id="menuVersion"][contains(., "newer99")]');
  expect(await browser.run(() => window.__zarnErrors)).toEqual([]);
});
