/*
 * Drives the stripboard in a real browser: by touch, mouse and keyboard, on paper, after a failed
 * load and from an imported shot list. Tests seed a device with one booking, open its board and
 * act on the strips' handles. They then compare the stored order, written as scene ids with `|`
 * for each end of day, with the one expected. Storage may lag behind the screen, so a check right
 * after a drop polls.
 */
import { execFileSync } from 'node:child_process';
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { end, taproom as scene } from '../app/bookings/fixtures/strips';
import { todayISO } from '../app/core/base/dates';
import type { Booking, Strip } from '../app/core/store/model';
import { DESK, device, openApp, PHONE, stored, tabTo } from './app';

const date = todayISO();

const withBoard = (list: Strip[], viewport = DESK) =>
  device({
    viewport,
    data: { bookings: [{ id: 'b', title: 'Harbour film', date, board: { list } } satisfies Booking] },
  });

async function openBoard(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  await page.getByRole('button', { name: /^🎬 Stripboard & shot list/ }).click();
  await page.getByRole('heading', { name: 'Stripboard & shot list' }).waitFor();
}

/**
 * Reads what was saved, not what is drawn. Two scenes, an end of day and a third scene give `1 2 |
 * 3`.
 */
const order = async (page: Page): Promise<string> => {
  const { bookings } = await stored(page);
  return (bookings?.[0]?.board?.list ?? []).map(({ id, type }) => (type === 'break' ? '|' : id)).join(' ');
};
const handle = (page: Page, id: string): Locator => page.locator(`[data-id="${id}"] .sb-handle`);
const middle = async (of: Locator): Promise<{ x: number; y: number }> => {
  const box = await of.boundingBox();
  if (!box) throw new Error('It is not shown');
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
};

test('a finger drags a scene into another day, past the edge of the screen, while another window adds one', async () => {
  const scenes = Array.from({ length: 20 }, (_, at) => scene(`${at + 1}`));
  const context = await withBoard([scenes[0]!, end('x'), ...scenes.slice(1), end('y')], PHONE);
  // Both pages share one context and so one storage, which lets a change in one window reach the
  // other.
  const [other, page] = [await openApp(context), await openApp(context)];
  for (const window of [other, page]) await openBoard(window);
  await page.bringToFront();

  // Playwright's touchscreen can only tap, so the drag is sent as raw touch events over the
  // DevTools protocol.
  const finger = await context.newCDPSession(page);
  const touch = (type: string, ...touchPoints: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type: type as 'touchStart', touchPoints });
  await handle(page, '1').evaluate(its => its.scrollIntoView({ block: 'center' }));
  const { x, y } = await middle(handle(page, '1'));
  await touch('touchStart', { x, y });
  await touch('touchMove', { x, y: y + 20 });
  // Holding the finger near the bottom edge makes the page scroll by itself. The wait below for
  // the end of the page depends on it.
  await touch('touchMove', { x, y: PHONE.height - 10 });
  // The list changes in the middle of the drag, from `1 | 2 … 20 |` to the same with one more `|`.
  // The drop has to work on the new list.
  await other.getByRole('button', { name: '＋ Day' }).click();
  await page.getByText('End of day 3 of 3').waitFor();
  await page.waitForFunction(() => scrollY + innerHeight >= document.documentElement.scrollHeight);
  // Measured only after the scrolling has stopped, since the position would be out of date
  // otherwise.
  const last = await middle(page.locator('.sb-break .sb-handle').last());
  await touch('touchMove', { x, y: last.y - 10 });
  await touch('touchEnd');
  const numbers = scenes.slice(1).map(({ id }) => id);
  // Scene 1 lands just above the last end of day, so it is alone in day 3 and day 1 is empty.
  await expect.poll(() => order(page)).toBe(`| ${numbers.join(' ')} | 1 |`);
  expect(await page.getByRole('dialog').count()).toBe(0);
  await other.getByText('1 page · 1 scene').waitFor();

  await handle(page, '1').tap();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^End of day 1/ })
    .tap();
  // Choosing the end of day 1 puts the scene right before the first `|`.
  await expect.poll(() => order(page)).toBe(`1 | ${numbers.join(' ')} | |`);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(PHONE.width);
});

test('a board is arranged with the mouse and by keyboard alone', async () => {
  const page = await openApp(await withBoard([scene('1'), scene('2'), end('x'), end('y'), scene('3')]));
  await openBoard(page);
  await handle(page, '3').scrollIntoViewIfNeeded();
  const from = await middle(handle(page, '3'));
  const to = await middle(handle(page, '2'));
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // Ends slightly above the middle of scene 2, so that scene 3 is dropped before it. The steps
  // give the drag several moves to follow.
  await page.mouse.move(to.x, to.y - 5, { steps: 5 });
  await page.mouse.up();
  await expect.poll(() => order(page)).toBe('1 3 2 | |');
  expect(await page.getByRole('dialog').count()).toBe(0);

  const { keyboard } = page;
  await page.locator('.back-btn').focus();
  await tabTo(page, handle(page, '3'));
  // The order goes from `1 3 2 | |` to `1 2 3 | |`, then `1 2 | 3 |`, then `1 2 | | 3`. Passing an
  // end of day counts as a step.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown']) await keyboard.press(key);
  await page.getByRole('status').getByText('scene 3, TAPROOM moved down, not scheduled').waitFor();
  expect(await order(page)).toBe('1 2 | | 3');
  await keyboard.press('Enter');
  await tabTo(page, page.getByRole('dialog').getByRole('button', { name: 'End of day 2' }));
  await keyboard.press('Enter');
  // Focus has to come back to the moved strip's handle, as the next Tab starts from there.
  await handle(page, '3').and(page.locator(':focus')).waitFor();
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await page.getByLabel('Scene number').and(page.locator(':focus')).waitFor();
  await keyboard.press('End');
  await keyboard.type('A');
  await keyboard.press('Enter');
  await page
    .getByRole('button', { name: /^Scene 3A, INT DAY, TAPROOM/ })
    .and(page.locator(':focus'))
    .waitFor();
  // The scene's number is now 3A, but its id is still 3, and the order lists ids.
  expect(await order(page)).toBe('1 2 | 3 |');
  expect(await page.evaluate(() => window.huvoPage?.())).toBe('bookings');
});

test('the printed board has the colours of the strips, and cuts none in two', async () => {
  const looks = [{}, { ie: 'EXT' }, { tod: 'NIGHT' }, { ie: 'EXT', tod: 'NIGHT' }];
  const scenes = Array.from({ length: 60 }, (_, at) =>
    scene(`${at}`, {
      ...looks[at % 4],
      desc: `begin${at}x ${'all around the harbour '.repeat(at % 8)} end${at}x`,
    }),
  );
  const page = await openApp(await withBoard([...scenes, end('x')]));
  await openBoard(page);
  // Replaces `window.print` before the click, so that no print dialog opens and the promise
  // resolves when the app asks to print. The stub fires no `afterprint`, so the test sends that
  // event itself.
  const asked = page.evaluate(() => new Promise<void>(resolve => (window.print = resolve)));
  await page.getByRole('button', { name: '🖨 Print' }).click();
  await asked;
  // Print without backgrounds, as printers do by default.
  const input = await page.pdf({ format: 'A4', printBackground: false });
  await page.evaluate(() => dispatchEvent(new Event('afterprint')));
  await page.getByRole('heading', { name: 'Stripboard & shot list' }).waitFor();

  // `pdftotext` ends each page with a form feed. A strip is whole if its first and last words are
  // found on the same page.
  const pages = execFileSync('pdftotext', ['-layout', '-', '-'], { input }).toString().split('\f');
  expect(pages.length).toBeGreaterThan(3);
  const on = (word: string): number => pages.findIndex(text => text.includes(word));
  expect(scenes.filter((_, at) => on(`begin${at}x`) < 0 || on(`begin${at}x`) !== on(`end${at}x`))).toEqual(
    [],
  );

  // The picture is uncompressed, with three bytes per pixel, so a colour is on the page if its
  // red, green and blue bytes occur in a row.
  const picture = execFileSync('pdftoppm', ['-r', '30', '-f', '1', '-l', '1'], { input });
  const colours = await page.$$eval('.sb-legend > *', chips =>
    chips.map(chip => getComputedStyle(chip).backgroundColor),
  );
  expect(colours).toHaveLength(4);
  for (const colour of colours)
    expect(picture.includes(Buffer.from(colour.match(/\d+/g)!.map(Number))), colour).toBe(true);
});

test('a board that cannot be fetched says so, and is there at the next try', async () => {
  const page = await openApp(await withBoard([scene('1'), end('x')]));
  await page.route('**/stripboard-*.js', route => route.abort());
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  await page.getByRole('button', { name: /^🎬 Stripboard & shot list/ }).click();
  await page.getByText('The stripboard could not be loaded. Check the connection and try again.').waitFor();
  // Lifts the block, so that "Try again" can fetch the script without a reload of the page.
  await page.unroute('**/stripboard-*.js');
  await page.getByRole('button', { name: 'Try again' }).click();
  await handle(page, '1').waitFor();
});

test('a shot list from a spreadsheet fills the shots and the board', async () => {
  const page = await openApp(
    await device({ data: { bookings: [{ id: 'b', title: 'Harbour film', date }] } }),
  );
  await page.getByRole('button', { name: /^Harbour film/ }).click();
  const open = page.getByRole('button', { name: '⬆ Import shot list…' });
  await tabTo(page, open);
  await page.keyboard.press('Enter');
  // In Latin-1 the É is the single byte C9, which is not valid UTF-8 here, so the import has to
  // recognise the encoding. The quoted description also holds a line break, which must not start a
  // new row.
  await page.getByLabel('Shot list file').setInputFiles({
    name: 'shots.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(
      'Scene,Size,Description\r\nINT. CAF\u00c9 - NIGHT,Wide,"Ana,\r\nalone"\r\n',
      'latin1',
    ),
  });
  await page.getByText('Scene 1 · CAFÉ').waitFor();
  await page.getByRole('checkbox', { name: 'Wide: Ana, alone' }).waitFor();
  await page.getByText('1 scene · 1/8 pages · 1 shooting day · 1 not scheduled yet').waitFor();
  await page.getByText('⚠ 1 scene came from the shot list').waitFor();
  expect(await open.evaluate(button => button === document.activeElement)).toBe(true);
});
