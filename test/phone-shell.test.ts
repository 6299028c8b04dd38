import { expect, test } from 'vitest';
import { device, openApp, PHONE, PIN } from './app';

/** A stand-in for the phone's shell, which puts its bridge on the page before any script runs. */
function shell(): void {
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
  expect(await page.getByText('Install Zarn').isVisible()).toBe(false);

  await page.getByRole('button', { name: 'Text size and theme' }).click();
  const takeFelt = (): Promise<string[]> =>
    page.evaluate(() => (window as unknown as { felt: string[] }).felt.splice(0));
  expect(await takeFelt()).toHaveLength(PIN.length);
  await page.getByRole('button', { name: 'Large', exact: true }).first().click();
  expect(await takeFelt()).toEqual(['light']);
});
