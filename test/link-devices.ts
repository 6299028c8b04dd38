/*
 * Pairs two open pages by carrying codes between them as text, where people would use a camera.
 * The second page answers the first one's code with a code of its own, which the first then takes.
 * The order of the steps is fixed, because the reply can't exist before the first code was used.
 */
import type { Page } from 'playwright';
import { goTo } from './app';

/** Links two devices by pasting each other's code. Afterwards, both show TC Notes. */
export async function linkDevices(first: Page, second: Page): Promise<void> {
  const press = async (page: Page, name: string): Promise<void> => {
    await page.bringToFront();
    await page.getByRole('button', { name }).last().click();
  };
  const hand = async (from: Page, to: Page): Promise<void> => {
    const code = (await from.locator('.link-text').textContent()) ?? '';
    await to.getByRole('textbox', { name: 'Use pasted code' }).fill(code);
    await press(to, 'Use pasted code');
  };
  for (const page of [first, second]) {
    await goTo(page, 'tcnotes');
    await press(page, '🔗 Link device');
  }
  await press(first, 'Show a code');
  await press(second, 'Scan a code');
  await hand(first, second);
  await second.locator('.link-text').waitFor();
  await press(first, 'Next: scan the reply');
  await hand(second, first);
  for (const page of [first, second]) {
    await page.getByText(/^Linked to /).waitFor();
    await press(page, 'Close');
  }
}
