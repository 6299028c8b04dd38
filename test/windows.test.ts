/*
 * Drives the app through its visible interface to check what happens to stored data when windows
 * share it, when one erases it, and when it can't be parsed. Each test seeds a device, opens one
 * or two windows on it, and acts by clicking and filling. The helpers return right after their
 * last click, so the tests wait for text or a button before they compare what `stored` returns.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { ONE_DAY, shoots } from '../app/paperwork/callsheet/fixtures/shoots';
import { choosePin, device, goTo, openApp, PHONE, stored } from './app';

const POLICY = { id: 'a', type: 'Equipment', provider: 'Harbour Mutual', updatedAt: 1 };

async function addPolicy(page: Page, type: string): Promise<void> {
  await page.bringToFront();
  await page.getByRole('button', { name: '+ Add' }).click();
  await page.getByLabel('Type of cover').fill(type);
  await page.getByLabel('Provider / broker').fill('Lloyd');
  await page.getByRole('button', { name: 'Save' }).click();
}

/**
 * Each click waits for its button, which lets one loop walk through the steps. The caller brings
 * the page to the front.
 */
async function eraseAll(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Menu' }).click();
  for (const name of ['Storage, sync & backups', 'Erase all data on this device…', 'Yes, erase everything'])
    await page.getByRole('button', { name }).click();
}

test('two windows stay in step, and an erase in one empties both for good', async () => {
  const context = await device({ data: { insurance: [POLICY] } });
  const windows = [await openApp(context), await openApp(context, '?second')] as const;
  const [first, second] = windows;
  for (const page of windows) await goTo(page, 'insurance');
  await addPolicy(first, 'Liability');
  await second.getByText('Liability').waitFor();
  await addPolicy(second, 'Travel');
  await first.getByText('Travel').waitFor();

  // The second window has a form open. Whoever would rather stay in it isn't asked.
  second.on('dialog', question => void question.dismiss());
  await second.getByRole('button', { name: 'Edit policy' }).first().click();
  // Never saved, so the erase meets a form with an edit in it.
  await second.getByLabel('Policy number').fill('HM-1');
  await first.bringToFront();
  await eraseAll(first);
  // Both waits start at once, so neither message has to outlast the wait for the other.
  await Promise.all(windows.map(page => page.getByText('Everything on this device was erased.').waitFor()));
  // The other window restarts at the lock screen.
  await choosePin(first);
  for (const page of windows) await page.getByRole('button', { name: 'Add a policy' }).waitFor();

  await addPolicy(second, 'New');
  await first.getByText('New').waitFor();
  // An array has to match in length too: a surviving Equipment, Liability or Travel would fail
  // here.
  expect((await stored(first)).insurance).toMatchObject([{ type: 'New' }]);
});

test('a window that was printing during an erase does not bring the data back', async () => {
  const context = await device({ data: shoots(ONE_DAY) });
  const [erasing, printing] = [await openApp(context), await openApp(context, '?second')] as const;
  await printing.getByRole('button', { name: 'Call sheets' }).click();
  await printing.getByRole('dialog').getByRole('button', { name: ONE_DAY.title }).click();
  // A real print window would block the page in the same way, but Playwright can't close it.
  await printing.evaluate(() => void (window.print = () => alert('Print')));
  const printWindow = printing.waitForEvent('dialog');
  // The alert holds up the page's script until it is answered, so the click must not wait for what
  // follows it.
  await printing.getByRole('button', { name: 'Print' }).click({ noWaitAfter: true });
  const dialog = await printWindow;

  await erasing.bringToFront();
  await eraseAll(erasing);
  await choosePin(erasing);
  await goTo(erasing, 'insurance');
  await addPolicy(erasing, 'New');
  // Listens before the dialog closes, as the restart may follow at once.
  const restarted = printing.waitForEvent('load');
  await dialog.accept();
  await restarted;
  // Reads storage afresh, after the printing window has had its chance to write.
  await erasing.reload();
  await erasing.getByText('New').waitFor();
  expect(await stored(erasing)).toMatchObject({ bookings: [], crew: [], insurance: [{ type: 'New' }] });
});

test('a damaged database is put aside, reported, and offered as a file', async () => {
  // Cuts off `dAt":1}]}`, so the text ends in `"update`, inside a key, and can't be parsed.
  const damaged = JSON.stringify({ insurance: [POLICY] }).slice(0, -9);
  const page = await openApp(await device({ data: damaged, viewport: PHONE }));
  const told = page.getByRole('dialog', { name: 'Your data could not be read' });
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    told.getByRole('button', { name: 'Save the damaged copy' }).click(),
  ]);
  expect(await readFile(await file.path(), 'utf8')).toBe(damaged);
  await told.getByRole('button', { name: 'Close' }).click();

  await goTo(page, 'insurance');
  await addPolicy(page, 'Liability');
  await page.getByText('Liability').waitFor();
  expect((await stored(page)).insurance).toMatchObject([{ type: 'Liability' }]);
  await page.reload();
  await page.getByText('Liability').waitFor();
  // `count` doesn't wait, so the policy has to be on screen first.
  expect(await told.count()).toBe(0);
  expect(await page.evaluate(() => localStorage.getItem('huvo-db-damaged'))).toBe(damaged);
});
