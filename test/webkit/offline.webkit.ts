import { expect, onTestFinished, test, vi } from 'vitest';
import '../../app/core/ui/hooks';
import { serveSite } from '../site';
import { launchWebKit } from './driver';

const PIN = '2468';

test('after one visit, the app opens without its server', async () => {
  const site = await serveSite();
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  await browser.open(site.app);
  await browser.click('//input[@type="checkbox"]');
  await browser.click('//*[contains(@class, "terms-gate")]//button[contains(@class, "primary")]');
  for (const place of [1, 2]) await browser.type(`(//*[contains(@class, "lock")]//input)[${place}]`, PIN);
  await browser.click('//button[contains(., "Save the PIN and continue")]');
  await vi.waitFor(
    async () => expect(await browser.run(() => navigator.serviceWorker?.controller?.state)).toBe('activated'),
    { timeout: 120_000, interval: 500 },
  );

  site.down = true;
  await browser.open(site.app);
  for (const digit of PIN) await browser.click(`//*[@data-entry="${digit}"]`);
  await browser.waitFor('//h1[. = "Bookings"]');
  for (const [id, heading] of [
    ['crew', 'Crew'],
    ['field', 'Field tools'],
    ['tcnotes', 'Timecode notes'],
  ] as const) {
    await browser.run(section => void window.huvoGo?.(section), id);
    await browser.waitFor(`//h1[. = "${heading}"]`);
  }
  expect(await browser.run(() => window.__zarnErrors)).toEqual([]);
});
