import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';

test('a shoot is logged on a phone, from the sync to the rated take, and seen in another window', async () => {
  const context = await device({
    viewport: PHONE,
    data: { bookings: [{ id: 'b', title: 'Harbour film', date: todayISO(), status: 'Prepped' }] },
  });
  const page = await openApp(context);
  const press = (name: string | RegExp): Promise<void> => page.getByRole('button', { name }).first().click();
  const clock = page.locator('.tc-clock');

  await goTo(page, 'tcnotes');
  await press('New log');
  await page.getByLabel('Title').fill('Day 1, A cam');
  await page.getByLabel('Camera frame rate').selectOption('25');
  await page.getByLabel('Timecode mode').selectOption('record');
  await page.getByLabel('Booking', { exact: true }).selectOption('b');
  await press('Save');
  await page.getByText('not synced — tap Sync and match the camera').waitFor();

  await press('Sync');
  await page.getByLabel('Timecode shown on the camera').pressSequentially('10203004');
  await page.locator('.row-edit').getByRole('button', { name: 'Sync' }).click();
  await page.locator('.tc-clock:text-is("10:20:30:04")').waitFor();

  await press('Roll: start the timecode count');
  await page.waitForFunction(() => document.querySelector('.tc-clock')?.textContent !== '10:20:30:04');
  const box = page.getByLabel('New note');
  await box.pressSequentially('That');
  const stamp = await page.locator('.tc-stamp').textContent();
  await press('Lock');
  await page.waitForFunction(() => !document.querySelector('.lock'));
  await box.pressSequentially(' one');
  await box.press('Enter');
  await press('⏺ Mark now');
  await press('Cut: stop the timecode count');
  await press(/^Take rating: none/);
  await page.getByRole('button', { name: /^Take rating: good/ }).waitFor();
  const cut = await clock.textContent();

  const [log] = (await stored(page)).logs ?? [];
  expect(log).toMatchObject({
    title: 'Day 1, A cam',
    bookingId: 'b',
    take: 1,
    notes: [{ text: '▶ Take 1', rate: 'good' }, { text: 'That one' }, { text: '' }],
  });

  const other = await openApp(context);
  await other.getByText('Day 1, A cam').waitFor();
  expect(await other.locator('.tc-clock').textContent()).toBe(cut);
  expect(await other.locator('.tc-at').allTextContents()).toContain(stamp);
});

test('a log is kept by keyboard alone, with its script beside the notes', async () => {
  const page = await openApp(
    await device({
      data: {
        bookings: [{ id: 'b', title: 'Harbour film', date: todayISO(), status: 'Prepped' }],
        logs: [{ id: 'l', title: 'Day 1', notes: [], sync: { frames: 0, ms: Date.now() } }],
      },
    }),
  );
  const { keyboard } = page;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await button(/^Harbour film/)
    .first()
    .click();
  await page.locator('#bk-work > summary').click();
  await tabTo(page, button('Open: Script loaded for notes'));
  await keyboard.press('Enter');

  await tabTo(page, button(/^Day 1/));
  await keyboard.press('Enter');
  await tabTo(page, button('📄 Add script'));
  await keyboard.press('Enter');
  await tabTo(page, button('Try a sample script'));
  await keyboard.press('Enter');
  await tabTo(page, button('Use this script'));
  await keyboard.press('Enter');
  await tabTo(page, button('One more time, old friend. I am asking nicely.'));
  await keyboard.press('Enter');
  await keyboard.press('Enter');
  await page.locator('.tc-note').getByText('One more time').waitFor();

  await tabTo(page, page.getByLabel('New note'));
  await keyboard.type('Good light');
  await keyboard.press('Enter');
  await keyboard.type('Wind');
  await keyboard.press('Enter');
  await page.locator('.tc-note').nth(2).waitFor();
  await tabTo(page, button('Delete note'));
  await keyboard.press('Enter');
  await expect.poll(() => page.locator('.tc-note').count()).toBe(2);
  const [log] = (await stored(page)).logs ?? [];
  expect(log?.notes.map(({ text }) => text)).toEqual(['Good light', 'Wind']);
});
