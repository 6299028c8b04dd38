import type { WebKit } from './driver';

export const PIN = '2468';

/** Takes a new device past the terms, the choice of a PIN and the set-up walkthrough. */
export async function startAsNewUser(browser: WebKit, app: string): Promise<void> {
  await browser.open(app);
  await browser.click('//input[@type="checkbox"]');
  await browser.click('//*[contains(@class, "terms-gate")]//button[contains(@class, "primary")]');
  for (const place of [1, 2]) await browser.type(`(//*[contains(@class, "lock")]//input)[${place}]`, PIN);
  await browser.click('//button[contains(., "Save the PIN and continue")]');
  await browser.click('//*[contains(@class, "tour-card")]//button[. = "Skip"]');
}
