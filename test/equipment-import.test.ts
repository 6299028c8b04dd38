/*
 * Brings equipment lists into the gear section and checks both the screen and the stored items.
 * The three tests cover a workbook file, a pasted list handled by keyboard, and a list too big for
 * the storage left. In each, the list is read first and added by a second button that states the
 * number of items. Stored data is polled or waited for, because it can be written after the screen
 * has changed.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { fillStorage } from '../app/resources/gear/import/fixtures/storage';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';
import { toasted } from './toasts';

const WORKBOOK = readFileSync(new URL('../app/formats/fixtures/kit-libreoffice.xlsx', import.meta.url));

test('a workbook is imported, its register comes back as nothing new, and the import is undone', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  await goTo(page, 'gear');
  const button = (name: string) => page.getByRole('button', { name });
  const choose = async (name: string, buffer: Buffer): Promise<void> => {
    // Waiting starts before the click, as an event that fires before anyone listens is missed.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button('Choose a file').click()]);
    await chooser.setFiles({ name, mimeType: 'application/octet-stream', buffer });
  };

  await button('Import a list you already have').click();
  await choose('kit.xlsx', WORKBOOK);
  await button('Add 2 items to my Equipment').click();
  await page.locator('.just-added', { hasText: 'Camera A7' }).waitFor();
  await expect
    .poll(async () => (await stored(page)).gear?.[0])
    .toMatchObject({ name: 'Camera A7', qty: 2, value: 1499.5, purchased: '2024-03-01' });
  await button('Dismiss').click();

  const [download] = await Promise.all([page.waitForEvent('download'), button('Asset register').click()]);
  await button('Import…').click();
  // `path` waits for the download to finish. Both items are already stored, so the app's own
  // register must add none and skip 2.
  await choose(download.suggestedFilename(), readFileSync(await download.path()));
  await page.getByText('Adds 0, skips 2.').waitFor();

  await button('Choose another list').click();
  await button('Undo that import').click();
  await toasted(page, 'Import undone: 2 items removed');
  await expect.poll(async () => (await stored(page)).gear).toEqual([]);
});

test('a pasted list is imported and undone by keyboard alone', async () => {
  const page = await openApp(await device());
  await goTo(page, 'gear');
  const { keyboard } = page;
  const button = (name: string) => page.getByRole('button', { name });
  const focused = page.locator(':focus');

  await tabTo(page, button('Import…'));
  await keyboard.press('Enter');
  // Combining a locator with `:focus` makes the wait succeed once this very button has the focus,
  // which the next Tab starts from.
  await button('Choose a file').and(focused).waitFor();
  await keyboard.press('Tab');
  // The first line is a heading, so one item is added, and it turns up under Lighting.
  await keyboard.type('Lights:\n2x Aputure 600d');
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Check the columns' }).and(focused).waitFor();
  await tabTo(page, button('Add 1 item to my Equipment'));
  await keyboard.press('Enter');
  await button('Undo').and(focused).waitFor();
  await page.getByRole('heading', { name: 'Lighting' }).waitFor();

  // Focus is on Undo, so Enter takes the import back. The list is then empty again and focus
  // returns to the import button.
  await keyboard.press('Enter');
  await button('Add first item').waitFor();
  await button('Import…').and(focused).waitFor();
});

test('a double tap does not skip the check, and a list that the vault has no room for is refused', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  await goTo(page, 'gear');
  const button = (name: string) => page.getByRole('button', { name });
  await button('Import…').click();
  // Ten rows of about 2,000 characters each, so that the size of the list decides whether it fits.
  await page
    .getByLabel('Or paste the list here')
    .fill(`Item,Notes\n${`Stand,${'n'.repeat(2000)}\n`.repeat(10)}`);
  // The second click must not press the button of the next step; the add button below is still
  // waiting to be pressed.
  await button('Use the pasted list').dblclick();
  await page.waitForFunction(() => localStorage.getItem('huvo-vault'));

  // The list takes 22,000 characters in the plain copy, and 30,000 more in the vault.
  await page.evaluate(fillStorage, 45_000);
  // The list needs about 52,000 characters in all, which is more than the 45,000 here and less
  // than the 60,000 in the second try.
  await button('Add 10 items').click();
  await page.getByText('so nothing was added').waitFor();
  await page.evaluate(fillStorage, 60_000);
  await button('Add 10 items').click();
  // The vault's copy has to grow too, not just the plain one.
  await page.waitForFunction(() => (localStorage.getItem('huvo-vault')?.length ?? 0) > 25_000);
  expect((await stored(page)).gear).toHaveLength(10);
});
