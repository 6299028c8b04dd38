import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { DESK, device, goTo, openApp, PHONE, stored, tabTo } from './app';
import { toasted } from './toasts';

const heading = (page: Page, title: string) => page.getByRole('heading', { name: title, exact: true });

test.each([
  ['a phone', PHONE],
  ['a desk', DESK],
])('on %s, a name is saved by a press on another section’s heading, which opens', async (_, viewport) => {
  const page = await openApp(await device({ viewport }));
  await goTo(page, 'settings');
  await page.getByText('Not filled in yet').click();
  await page.getByLabel('Full name').pressSequentially('Ana Ferreira');
  const bookings = page.getByRole('tab', { name: 'Bookings' });
  const { x, y, width, height } = (await bookings.boundingBox())!;
  const [left, top] = [x + width / 2, y + height / 2];
  if (viewport === PHONE) await page.touchscreen.tap(left, top);
  else {
    // Press slowly, so that the save and its re-render happen during the press.
    await page.mouse.move(left, top);
    await page.mouse.down();
    await expect.poll(async () => (await stored(page)).profile).toMatchObject({ name: 'Ana Ferreira' });
    await page.mouse.up();
  }
  await heading(page, 'Bookings').waitFor();
  await expect.poll(async () => (await stored(page)).profile).toMatchObject({ name: 'Ana Ferreira' });
});

test('boxes are filled in one after another by keyboard, while the page is drawn anew for each', async () => {
  const page = await openApp(await device({ data: { profile: { bio: 'Films.' } } }));
  await goTo(page, 'settings');
  await tabTo(page, page.locator('[data-s="Profile"] > summary'));
  await page.keyboard.press('Enter');
  await tabTo(page, page.getByLabel('Full name'));
  for (const text of ['Ana Ferreira', 'Ferreira Films', 'Director', '+351 21 000 000']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  await page.getByLabel('Email').and(page.locator(':focus')).waitFor();
  await page.getByText('Ana Ferreira · Ferreira Films').waitFor();
  expect((await stored(page)).profile).toMatchObject({
    name: 'Ana Ferreira',
    business: 'Ferreira Films',
    title: 'Director',
    phone: '+351 21 000 000',
    bio: 'Films.',
  });
});

test('sample data fills every page, and a booking far enough to see how it is worked', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  await goTo(page, 'settings');
  await page.getByText('Storage, sync & backups', { exact: true }).first().click();
  page.once('dialog', question => {
    expect(question.message()).toBe('Replace your current data with example data?');
    void question.accept();
  });
  await page.getByRole('button', { name: 'Load sample data' }).click();
  await toasted(page, 'Sample data loaded');

  for (const [section, words] of [
    ['crew', 'Sound Recordist'],
    ['gear', 'Full-frame cinema camera'],
    ['venues', 'Oakum Street Bakehouse'],
    ['insurance', '21 days left'],
  ] as const) {
    await goTo(page, section);
    await page.getByText(words).first().waitFor();
  }
  await goTo(page, 'bookings');
  await page.getByRole('button', { name: /^Bakehouse brand film/ }).click();
  for (const words of ['Prepped 2/10', 'also on: Leadership interviews', '6 scenes'])
    await page.getByText(words).first().waitFor();
});
