/*
 * Cuts the connection for the stylesheet, expects an alert with a retry button, then lifts the
 * fault and retries until the terms appear. The fault must be set before the page opens.
 */
import { onTestFinished, test } from 'vitest';
import { serveSite } from '../site';
import { launchWebKit } from './driver';

test('an app without its stylesheet says so, instead of opening', async () => {
  const site = await serveSite();
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  site.fault = (path, response) => {
    if (!path.includes('styles-')) return false;
    response.destroy();
    return true;
  };
  await browser.open(site.app);
  await browser.waitFor('//*[@role="alert"]/button[. = "Try again"]');
  site.fault = null;
  await browser.click('//button[. = "Try again"]');
  await browser.waitFor('//button[. = "Agree and continue"]');
});
