/*
 * Plays a shoot day in two pages of one browser context, which share localStorage and show the
 * same booking. One page changes the media and the crew while the other holds a half-typed shot,
 * whose text and scroll position must outlast the update. The second page then adds changes of its
 * own, and the stored booking has to contain the work of both.
 */
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { device, openApp, PHONE, stored } from './app';

test('a shoot day runs on a phone, while another window changes the same booking', async () => {
  const today = todayISO();
  const context = await device({
    viewport: PHONE,
    data: {
      crew: [{ id: 'ana', name: 'Ana Ruiz', phone: '020 7946 0001' }],
      bookings: [
        {
          id: 'b',
          title: 'Harbour film',
          date: today,
          status: 'Confirmed',
          crew: ['ana'],
          media: [{ id: 'm', label: 'A001', d1: true }],
        },
      ],
    },
  });
  const open = async () => {
    const page = await openApp(context);
    await page.getByRole('button', { name: /^Harbour film/ }).click();
    return page;
  };
  const [other, page] = [await open(), await open()];
  const shot = page.getByRole('textbox', { name: 'New shot' });
  await shot.fill('Wide of the');
  await shot.evaluate(box => box.scrollIntoView({ block: 'center' }));
  // Rounded to whole pixels, so that a fraction of a pixel doesn't count as a jump.
  const top = () => shot.evaluate(box => Math.round(box.getBoundingClientRect().top));
  const before = await top();

  await other.bringToFront();
  await other.getByLabel('A001: Drive 2').tap();
  await other.getByLabel('Ana Ruiz status').selectOption('Confirmed');
  // The seed has just `d1` set, and the tap in the other window adds `d2`. This box being enabled
  // is the sign that the change has arrived here, so the text and position are checked after the
  // update and not before it.
  await page.getByLabel('A001: Card cleared').and(page.locator(':enabled')).waitFor();
  expect(await shot.inputValue()).toBe('Wide of the');
  expect(await top()).toBe(before);

  await page.bringToFront();
  // Moves the cursor behind the kept text, so that the typing continues it to "Wide of the pier".
  await shot.press('End');
  await page.keyboard.type(' pier');
  await page.keyboard.press('Enter');
  await page.getByRole('checkbox', { name: 'Wide of the pier' }).tap();
  await shot.fill('Ropes');
  // The ✕ of the new row slides under the second tap.
  await page.locator('#bk-shots').getByRole('button', { name: 'Add' }).dblclick();
  await page.getByLabel('Ana Ruiz call time').fill('06:30');
  await other.getByText('Shot list · 1/2').waitFor({ state: 'attached' });
  // The call time is the last change made, and saving may lag behind the page, so the test waits
  // for it before it compares the whole booking.
  await expect.poll(async () => (await stored(page)).bookings?.[0]?.crewCall).toBeTruthy();
  expect((await stored(page)).bookings).toMatchObject([
    {
      crewStatus: { ana: 'confirmed' },
      crewCall: { ana: '06:30' },
      media: [{ d1: true, d2: true }],
      shots: [{ text: 'Wide of the pier', done: true }, { text: 'Ropes' }],
    },
  ]);
  // The global stylesheet must come first, so that a view's own styles override it.
  expect(await page.evaluate(() => document.styleSheets[0]?.href)).toContain('/styles-');
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(PHONE.width);
});
