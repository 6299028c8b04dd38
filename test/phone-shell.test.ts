/*
 * Puts a fake phone bridge on `window` before the app loads and checks how the app behaves with
 * it. The first test records vibrations in an array that it empties between steps. The second
 * delivers a file while the app is still locked and expects the offer only after the PIN.
 */
import { expect, test } from 'vitest';
import { device, openApp, PHONE, PIN } from './app';

/** A stand-in for the phone's shell, which puts its bridge on the page before any script runs. */
function shell(): void {
  // Playwright sends this function to the page as source text, so it can use nothing from the
  // module around it. The array is put on `window` to let the test read it.
  const felt: string[] = [];
  Object.assign(window, {
    felt,
    zarnPhone: {
      isNative: () => true,
      platform: () => 'ios',
      services: { Haptics: { impact: async (strength: string) => felt.push(strength) } },
    },
  });
}

test('inside the phone’s shell there is nothing to install, and the phone itself vibrates', async () => {
  const context = await device({ viewport: PHONE });
  await context.addInitScript(shell);
  const page = await openApp(context);
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Text size and theme' }).waitFor();
  // `isVisible` does not wait, so the menu's other button is awaited first. Otherwise a menu not
  // yet open would pass.
  expect(await page.getByText('Install Zarn').isVisible()).toBe(false);

  await page.getByRole('button', { name: 'Text size and theme' }).click();
  // `splice(0)` returns the entries and empties the same array, so each call reports only what was
  // felt since the last one.
  const takeFelt = (): Promise<string[]> =>
    page.evaluate(() => (window as unknown as { felt: string[] }).felt.splice(0));
  // One vibration for each digit of the unlock, and none for opening the menu.
  expect(await takeFelt()).toHaveLength(PIN.length);
  await page.getByRole('button', { name: 'Large', exact: true }).first().click();
  expect(await takeFelt()).toEqual(['light']);
});

test('a file that launches the phone’s app is offered after the unlock', async () => {
  const context = await device({ viewport: PHONE, autoUnlock: false });
  await context.addInitScript(() => {
    type Listener = (file: object) => void;
    const DocumentPicker = {
      // Calls the listener as soon as it is registered, so the file arrives before the unlock and
      // the app has to hold on to it.
      on: (_: 'file', listener: Listener) => listener({ name: 'Harbour.txt', data: btoa('Hello') }),
    };
    Object.assign(window, {
      zarnPhone: { isNative: () => true, platform: () => 'ios', services: { DocumentPicker } },
    });
  });
  const page = await openApp(context);
  const sheet = page.getByRole('dialog', { name: 'A file for Zarn' });
  await page.locator('.lock-pad').waitFor();
  expect(await sheet.count()).toBe(0);
  for (const digit of PIN) await page.locator(`[data-entry="${digit}"]`).click();
  await sheet.getByText('Harbour.txt').waitFor();
  await sheet.getByRole('button', { name: '🎬 Script for TC Notes' }).click();
  await page.getByText('“Harbour.txt” is ready to add as a script.').waitFor();
});
