import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';

const WORKBOOK = readFileSync(new URL('../app/formats/fixtures/kit-libreoffice.xlsx', import.meta.url));

test('a workbook is imported, its register comes back as nothing new, and the import is undone', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  await goTo(page, 'gear');
  const button = (name: string) => page.getByRole('button', { name });
  const choose = async (name: string, buffer: Buffer): Promise<void> => {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button('Choose a file').click()]);
    await chooser.setFiles({ name, mimeType: 'application/octet-stream', buffer });
  };

  await button('Import a list you already have').click();
  await choose('kit.xlsx', WORKBOOK);
  await button('Add 3 items to my Equipment').click();
  await page.locator('.just-added', { hasText: 'Camera A7' }).waitFor();
  await expect
    .poll(async () => (await stored(page)).gear?.[0])
    .toMatchObject({ name: 'Camera A7', qty: 2, value: 1499.5, purchased: '2024-03-01' });
  await button('Dismiss').click();

  const [download] = await Promise.all([page.waitForEvent('download'), button('Asset register').click()]);
  await button('Import…').click();
  await choose(download.suggestedFilename(), readFileSync(await download.path()));
  await page.getByText('Adds 0, skips 3.').waitFor();

  await button('Choose another list').click();
  await button('Undo that import').click();
  await page.getByText('Import undone: 3 items removed').waitFor();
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
  await button('Choose a file').and(focused).waitFor();
  await keyboard.press('Tab');
  await keyboard.type('Lights:\n2x Aputure 600d');
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Check the columns' }).and(focused).waitFor();
  await tabTo(page, button('Add 1 item to my Equipment'));
  await keyboard.press('Enter');
  await button('Undo').and(focused).waitFor();
  await page.getByRole('heading', { name: 'Lighting' }).waitFor();

  await keyboard.press('Enter');
  await button('Add first item').waitFor();
  await button('Import…').and(focused).waitFor();
});
