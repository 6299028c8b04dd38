import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';

test('Back closes a sheet and then climbs from the tool to the month, before it leaves the app', async () => {
  const booking = { id: 'b', title: 'Film', type: 'other', status: 'Confirmed', date: todayISO() };
  const context = await device({ viewport: PHONE, data: { bookings: [booking] } });
  const page = await openApp(context);
  const level = (): Promise<unknown> =>
    page.evaluate(() => (history.state as { level: number } | null)?.level);
  const sheet = page.getByRole('dialog');

  await tabTo(page, page.getByRole('link', { name: 'Skip to content' }));
  await page.keyboard.press('Enter');
  await page.locator('#page:focus').waitFor();
  await page.getByRole('button', { name: 'Film' }).tap();
  await page.getByRole('button', { name: 'Stripboard' }).tap();
  await page.locator('.back-btn', { hasText: 'Booking' }).waitFor();
  await expect.poll(level).toBe(3);
  await page.goBack();
  await page.getByRole('button', { name: 'Edit', exact: true }).tap();
  await sheet.getByLabel('Project').fill('Harbour film');
  await expect.poll(level).toBe(3);

  const questions: string[] = [];
  page.once('dialog', question => {
    questions.push(question.message());
    void question.dismiss();
  });
  await page.goBack();
  await expect.poll(() => questions).toEqual(['Close this form? What you typed in it isn’t saved yet.']);
  expect(await sheet.getByLabel('Project').inputValue()).toBe('Harbour film');
  await expect.poll(level).toBe(3);
  page.once('dialog', question => void question.accept());
  await page.goBack();
  await sheet.waitFor({ state: 'detached' });
  expect((await stored(page)).bookings).toMatchObject([{ title: 'Film' }]);

  await page.goBack();
  await page.locator('.back-btn', { hasText: 'Calendar' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: 'Next up' }).waitFor();

  // A sheet that was closed in the app leaves its entry behind, which must not cost a press.
  await page.getByRole('button', { name: '+ New' }).tap();
  await sheet.getByRole('button', { name: 'Cancel' }).tap();
  await page.goBack();
  await expect.poll(() => page.url()).toBe('about:blank');
  await page.goForward();
  await goTo(page, 'crew');
  await page.getByRole('button', { name: 'Menu' }).tap();
  await expect.poll(level).toBe(2);
  await page.goBack();
  await page.locator('#menuBack').waitFor({ state: 'hidden' });
  await page.goBack();
  await page.getByRole('heading', { name: 'Next up' }).waitFor();
});

test('Back gives up what is still loading, and stays in the app', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  let load = (): void => {};
  await page.route(/\/overview-sheet-/, async route => {
    await new Promise<void>(resolve => (load = resolve));
    await route.continue();
  });
  await page.getByRole('button', { name: 'Money' }).tap();
  const loading = page.getByText('Opening the money overview…');
  await loading.waitFor();
  await expect.poll(() => page.evaluate(() => (history.state as object | null) !== null)).toBe(true);
  await page.goBack();
  await loading.waitFor({ state: 'detached' });
  const loaded = page.waitForResponse(/\/overview-sheet-/);
  load();
  await (await loaded).finished();

  // It opens at the next tap.
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.getByRole('button', { name: 'Money' }).tap();
  await page.getByRole('dialog', { name: 'Money' }).waitFor();
});
