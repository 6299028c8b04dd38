import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { BrowserContext, Page } from 'playwright';
import { build, type Rollup } from 'vite';
import { expect, inject, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored } from './app';

const POLICY = { id: 'a', type: 'Equipment', provider: 'Harbour Mutual', updatedAt: 1 };

async function addPolicy(page: Page, type: string): Promise<void> {
  await page.bringToFront();
  await page.getByRole('button', { name: '+ Add' }).click();
  await page.getByLabel('Type of cover').fill(type);
  await page.getByLabel('Provider / broker').fill('Lloyd');
  await page.getByRole('button', { name: 'Save' }).click();
}

/** Erases the device in a window of its own, by the app's own code: no screen offers it yet. */
async function erase(context: BrowserContext): Promise<void> {
  const built = (await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      lib: { entry: resolve(import.meta.dirname, '../app/core/store/windows.ts'), formats: ['es'] },
    },
  })) as Rollup.RollupOutput[];
  const page = await context.newPage();
  await page.route('**/erase.js', route =>
    route.fulfill({ contentType: 'text/javascript', body: built[0]?.output[0].code ?? '' }),
  );
  await page.goto(`${inject('app')}terms.html`);
  await page.evaluate(`import('${inject('app')}erase.js').then(({ eraseAll }) => eraseAll())`);
}

test('two windows stay in step, and an erase in another empties both for good', async () => {
  const context = await device({ data: { insurance: [POLICY] } });
  const windows = [await openApp(context), await openApp(context, '?second')] as const;
  const [first, second] = windows;
  for (const page of windows) await goTo(page, 'insurance');
  await addPolicy(first, 'Liability');
  await second.getByText('Liability').waitFor();
  await addPolicy(second, 'Travel');
  await first.getByText('Travel').waitFor();

  // One of them is in the middle of something.
  await second.getByRole('button', { name: 'Edit policy' }).first().click();
  await second.getByLabel('Policy number').fill('HM-1');
  await erase(context);
  await Promise.all(windows.map(page => page.getByText('Everything on this device was erased.').waitFor()));
  for (const page of windows) await page.getByRole('button', { name: 'Add a policy' }).waitFor();

  await addPolicy(second, 'New');
  await first.getByText('New').waitFor();
  expect((await stored(first)).insurance).toMatchObject([{ type: 'New' }]);
});

test('a damaged database is put aside, told, and handed over as a file', async () => {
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
  expect(await told.count()).toBe(0);
  expect(await page.evaluate(() => localStorage.getItem('huvo-db-damaged'))).toBe(damaged);
});
