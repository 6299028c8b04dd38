import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import type { Shift } from '../app/core/store/model';
import { device, newWindow, openApp, PHONE, stored, tabTo } from './app';
import { serveSite } from './site';
import { toasted } from './toasts';

const HOUR = 3_600_000;
const booking = (id: string, title: string): object => ({ id, title, date: todayISO(), status: 'Confirmed' });
const strip = (page: Page) => page.locator('#clockbar');
const card = (page: Page) => page.locator('.clock');
const shifts = async (page: Page): Promise<readonly Shift[]> => (await stored(page)).shifts ?? [];

test.each(['strip', 'card'])('a press on Stop held over two ticks stops the clock: %s', async place => {
  const shift = {
    id: 's',
    bookingId: 'b',
    date: todayISO(),
    start: Date.now() - HOUR,
    end: null,
    breaks: [],
  };
  const context = await device({ data: { bookings: [booking('b', 'Harbour film')], shifts: [shift] } });
  const page = await openApp(context);
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  const clock = place === 'strip' ? strip(page) : card(page);

  await clock.getByRole('button', { name: 'Stop work' }).hover();
  await page.mouse.down();
  for (let ticks = 0; ticks < 2; ticks++) {
    const before = await clock.getByRole('timer').textContent();
    await page.waitForFunction(
      ([selector, text]) => document.querySelector(`${selector} [role=timer]`)?.textContent !== text,
      [place === 'strip' ? '#clockbar' : '.clock', before] as const,
    );
  }
  await page.mouse.up();
  await strip(page).waitFor({ state: 'hidden' });
  const overTheHour = ((await shifts(page))[0]?.end ?? 0) - shift.start - HOUR;
  expect(overTheHour).toBeGreaterThan(0);
  await toasted(page, `Logged 1h 0${Math.round(overTheHour / 60_000)}m on Harbour film`);
});

test('a slow touch is one press, and so is a double tap', async () => {
  const context = await device({ viewport: PHONE, data: { bookings: [booking('b', 'Harbour film')] } });
  const page = await openApp(context);
  await page.getByRole('button', { name: /^Harbour film/ }).tap();
  const finger = await context.newCDPSession(page);
  const touch = async (name: string, ms: number, times = 1): Promise<void> => {
    const button = page.getByRole('button', { name }).last();
    await button.scrollIntoViewIfNeeded();
    const { x, y, height } = (await button.boundingBox())!;
    // Stop the page's clock, so that each touch lasts as long as the test says, however slow the machine is. It must run
    // again between touches, because rendering waits for timers.
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000);
    for (; times > 0; times--) {
      const touchPoints = [{ x: x + 30, y: y + height / 2 }];
      const down = finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
      // The browser recognises a long press by the real clock.
      if (ms) await down.then(() => Promise.all([page.clock.runFor(ms), page.waitForTimeout(ms)]));
      await Promise.all([
        down,
        finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
      ]);
      await page.locator('.tap-shield').first().waitFor();
      await page.clock.runFor(100);
    }
    // Wait until the double-tap shield is removed, so that the next tap counts.
    await page.clock.resume();
    await page.locator('.tap-shield').waitFor({ state: 'detached' });
  };
  await touch('Start work', 0, 2);
  await strip(page).getByText('Working').waitFor();
  await touch('Break', 600);
  await touch('15 min', 600, 2);
  await touch('Back to work', 0, 2);
  await touch('Stop work', 600);
  await strip(page).waitFor({ state: 'hidden' });
  expect(await shifts(page)).toMatchObject([{ end: expect.any(Number), breaks: [{ planned: 15 }] }]);
});

test('a shift runs on through a second window, a reload and a closed window', async () => {
  const context = await device({
    viewport: PHONE,
    data: { bookings: [booking('b', 'Harbour film'), booking('c', 'Brewery launch')] },
  });
  const page = await openApp(context);
  await page.getByRole('button', { name: /^Harbour film/ }).tap();
  await card(page).getByRole('button', { name: 'Start work' }).tap();
  await strip(page).getByText('Harbour film').waitFor();

  const other = await openApp(context);
  await other.getByRole('button', { name: /^Brewery launch/ }).tap();
  expect(await card(other).getByRole('button', { name: 'Start work' }).isDisabled()).toBe(true);
  await strip(other).getByRole('button', { name: 'Break' }).tap();
  await other.getByText('30 min of today’s approved 30 min left.').waitFor();
  await other.getByRole('button', { name: /^30 min/ }).tap();
  await strip(other).getByText('left of 30 min').waitFor();

  await page.bringToFront();
  await card(page).getByText('left of 30 min').first().waitFor();
  await page.close();
  await other.reload();
  await strip(other).getByRole('button', { name: 'Back to work' }).tap();
  await strip(other).getByText('Working').waitFor();
  await strip(other).getByRole('button', { name: 'Stop work' }).tap();
  await strip(other).waitFor({ state: 'hidden' });
  const [shift, ...more] = await shifts(other);
  expect(more).toEqual([]);
  expect(shift).toMatchObject({ bookingId: 'b', kind: 'shoot', end: expect.any(Number) });
  expect(shift?.breaks).toEqual([{ start: expect.any(Number), end: expect.any(Number), planned: 30 }]);
});

test('a running clock doesn’t keep the app from opening if the request for its strip is never answered', async () => {
  const site = await serveSite();
  const shift = { id: 's', bookingId: 'b', date: todayISO(), start: Date.now(), end: null, breaks: [] };
  const data = { bookings: [booking('b', 'Harbour film')], shifts: [shift] };
  const page = await newWindow(await device({ app: site.app, data }));
  site.fault = path => path.includes('clock-strip');
  await page.goto(site.app, { waitUntil: 'commit' });
  await page.getByRole('heading', { name: 'Next up' }).waitFor();
  expect(site.requests.some(path => path.includes('clock-strip'))).toBe(true);
});

test('hours are added, read in the chart and corrected by keyboard alone', async () => {
  const context = await device({ data: { bookings: [booking('b', 'Harbour film')] } });
  const page = await openApp(context);
  const { keyboard } = page;
  const press = async (name: string | RegExp): Promise<void> => {
    await tabTo(page, page.getByRole('button', { name }));
    await keyboard.press('Enter');
  };
  await press('Hours & statistics');
  await press('+ Add hours');
  const form = page.getByRole('dialog', { name: 'Add hours' });
  await form.getByLabel('Project').and(page.locator(':focus')).waitFor();
  await keyboard.press('ArrowDown');
  await press('Save');
  await form.waitFor({ state: 'detached' });

  const week = page.getByRole('img', { name: /^Week of .*: 9h 30m over 1 day$/ });
  await tabTo(page, week);
  await page.getByRole('status').getByText('breaks 0h 30m').waitFor();
  await tabTo(page, page.getByText('Table view'));
  await keyboard.press('Enter');
  await page.getByRole('cell', { name: '9h 30m' }).waitFor();

  await press(/Harbour film/);
  await tabTo(page, page.getByLabel('Breaks (minutes, total)'));
  await keyboard.type('0');
  await keyboard.press('Enter');
  await page.getByRole('cell', { name: '10h 00m' }).waitFor();
});
