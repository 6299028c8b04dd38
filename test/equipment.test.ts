/*
 * Drives two windows of one browser context over the same stored gear. The first window adds an
 * item by key and leaves an edit of its name unsaved. The second then logs a service for that
 * item, and the first saves. The stored record must hold both changes, so saving the form may not
 * write back the item as it was when the form opened.
 */
import { expect, test } from 'vitest';
import { device, goTo, openApp, stored, tabTo } from './app';

test('an item is added and edited by keyboard alone, while another window logs its service', async () => {
  const context = await device();
  const page = await openApp(context);
  await goTo(page, 'gear');
  const { keyboard } = page;
  const focused = page.locator(':focus');
  const form = page.getByRole('dialog');

  await tabTo(page, page.getByRole('button', { name: 'Add first item' }));
  await keyboard.press('Enter');
  await form.getByLabel('Item').and(focused).waitFor();
  await keyboard.type('FX6');
  await tabTo(page, form.getByLabel('Category'));
  await keyboard.type('cameras');
  await tabTo(page, form.getByLabel('Purchased'));
  // 3 March reads the same with the day or the month first. Twelve months later is 3 March 2021,
  // which has passed, hence the overdue warning.
  await keyboard.type('03032020');
  await tabTo(page, form.getByLabel('Service every (months)'));
  await keyboard.type('12');
  await keyboard.press('Enter');
  await page.getByText(/⚠ Service overdue/).waitFor();

  await tabTo(page, page.getByRole('button', { name: 'Service log for FX6' }));
  await keyboard.press('Enter');
  await tabTo(page, form.getByRole('button', { name: /^Edit item/ }));
  await keyboard.press('Enter');
  await form.getByLabel('Item').and(focused).waitFor();
  await keyboard.press('End');
  await keyboard.type(' body');

  const other = await openApp(context);
  await other.getByRole('button', { name: 'Service log for FX6' }).click();
  await other.getByRole('button', { name: '+ Log an entry' }).click();
  await other.getByRole('button', { name: 'Save' }).click();
  await other.getByText(/^Next service due/).waitFor();

  await page.bringToFront();
  await keyboard.press('Enter');
  await page.getByText('FX6 body').waitFor();
  // Arrays must match in length too: one item with one log entry, so the save neither dropped nor
  // doubled the service.
  await expect
    .poll(async () => (await stored(page)).gear)
    .toMatchObject([
      { name: 'FX6 body', category: 'Camera', qty: 1, purchased: '2020-03-03', log: [{ kind: 'service' }] },
    ]);
  expect(await page.getByText(/Service overdue/).count()).toBe(0);

  await tabTo(page, page.getByRole('tab', { name: 'Items (1)' }));
  await keyboard.press('ArrowRight');
  await keyboard.press('Enter');
  await page.getByRole('button', { name: 'Create a kit' }).waitFor();
  await page.getByRole('tab', { name: 'Kits (0)', selected: true }).and(focused).waitFor();
});
