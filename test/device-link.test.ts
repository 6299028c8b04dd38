/*
 * Links two instances of the app and checks what each side shows and stores. In both tests an
 * offer goes from the first device to the second and a reply comes back, once as pictures fed to a
 * shared camera and once as pasted text. That order is fixed, because the reply is read from the
 * second device after it has taken the offer. Each test then unlinks on one side and waits for the
 * other to notice.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';
import { cameraShowing } from './signals';
import { toasted } from './toasts';

/** Resolves no name outside this machine, as on a hotspot without internet. */
const OFFLINE = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1';

/**
 * At rate 25, 90,000 frames are 3,600 s, so the count stands at one hour when this module loads,
 * and the note sits on that same frame.
 */
const log = {
  id: 'l',
  title: 'Harbour film, day 1',
  rate: '25',
  sync: { frames: 90_000, ms: Date.now() },
  notes: [{ id: 'n', frames: 90_000, text: 'Best one', at: '2026-03-02T06:00:00.000Z' }],
  updatedAt: 1,
};
const data = { version: 1, updatedAt: 1, logs: [log] };

/**
 * Playwright matches a string name as a case-insensitive part of the accessible name, so several
 * buttons can fit. Taking the last one in the document avoids the error that a click on several
 * matches would raise.
 */
const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name }).last().click();

async function openLinkSheet(page: Page): Promise<void> {
  await goTo(page, 'tcnotes');
  await press(page, '🔗 Link device');
}

/**
 * Gives an empty list while nothing is stored yet, so that polling can go on instead of failing.
 */
const notes = async (page: Page): Promise<unknown[]> =>
  (await stored(page)).logs?.[0]?.notes.map(({ text }) => text) ?? [];

const WIDTH = 640;
/**
 * One grey byte per pixel, 640 × 480, the same layout that `photograph` returns.
 */
const BLANK = new Uint8Array(WIDTH * 480).fill(235);

/** Returns the code on the page's screen as another device's camera sees it. */
async function photograph(page: Page): Promise<Uint8Array> {
  const greys = await page.locator('.link-code svg').evaluate(async (svg, width) => {
    const image = new Image();
    image.src = `data:image/svg+xml,${encodeURIComponent(svg.outerHTML)}`;
    // An image that isn't decoded yet would draw nothing.
    await image.decode();
    const height = 480;
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
    // A new canvas is transparent black, which would read as 0 around the code, so white goes down
    // first.
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, width, height);
    // Centred: the picture starts at x = (640 − 380) / 2 = 130 and y = (480 − 380) / 2 = 50.
    pen.drawImage(image, (width - 380) / 2, (height - 380) / 2, 380, 380);
    const { data } = pen.getImageData(0, 0, width, height);
    // Pixels come as four bytes, red first. In a black and white picture red equals the grey
    // level, so bytes 0, 4, 8 and so on are enough.
    return Array.from(data.filter((_, at) => at % 4 === 0));
  }, WIDTH);
  return Uint8Array.from(greys);
}

test('a phone and a laptop scan each other’s code, and share a log until one unlinks', async () => {
  // The devices share one browser, and so one camera: its picture is replaced before each scan.
  const args = [OFFLINE, ...cameraShowing(WIDTH, BLANK)];
  const laptop = await openApp(await device({ data, args, permissions: ['camera'] }));
  const phone = await openApp(await device({ viewport: PHONE, args, permissions: ['camera'] }));
  await goTo(laptop, 'tcnotes');
  await press(laptop, /^Harbour film/);
  await openLinkSheet(laptop);
  await press(laptop, 'Show a code');
  cameraShowing(WIDTH, await photograph(laptop));

  await openLinkSheet(phone);
  await press(phone, 'Scan a code');
  cameraShowing(WIDTH, await photograph(phone));
  await laptop.bringToFront();
  await press(laptop, 'Next: scan the reply');

  await laptop.getByText(/^Linked to /).waitFor();
  await laptop.getByText(/^Clocks differ by -?\d\.\d{3} s \(measured to ±\d+ ms\)/).waitFor();
  await toasted(phone, /^Following “Harbour film, day 1” from /);
  await press(laptop, 'Close');
  await press(phone, 'Close');

  await phone.getByLabel('New note').fill('From the phone');
  await press(phone, '+ Add note');
  await expect.poll(() => notes(laptop)).toContain('From the phone');
  await press(laptop, '⏺ Mark now');
  // Three notes: the one in the fixture, the one typed on the phone and the one just marked on the
  // laptop.
  await expect.poll(() => notes(phone)).toHaveLength(3);

  await press(laptop, /^🔗/);
  await press(laptop, 'Unlink');
  await press(phone, '🔗 Link device');
  await phone.getByText(/^Connection (lost|closed)$/).waitFor();
  // After unlinking, both devices still hold the same notes in the same order.
  expect(await notes(phone)).toEqual(await notes(laptop));
});

test('two devices without a camera are linked by pasted codes, by keyboard alone', async () => {
  // The devices open one after the other, and the first alone starts with a log.
  const [first, second] = [await openApp(await device({ data })), await openApp(await device())];
  const enter = async (page: Page, name: string | RegExp): Promise<void> => {
    await page.bringToFront();
    await tabTo(page, page.getByRole('button', { name }));
    await page.keyboard.press('Enter');
  };
  const paste = async (page: Page, code: string): Promise<void> => {
    await tabTo(page, page.getByRole('textbox', { name: 'Use pasted code' }));
    await page.keyboard.insertText(code);
    await enter(page, 'Use pasted code');
  };
  // `textContent` waits for the element, so this also waits until the code has been made.
  const shownCode = async (page: Page): Promise<string> =>
    (await page.locator('.link-text').textContent()) ?? '';

  for (const page of [first, second]) {
    await goTo(page, 'tcnotes');
    await enter(page, '🔗 Link device');
  }
  await enter(first, 'Show a code');
  const offer = await shownCode(first);
  await enter(second, 'Scan a code');
  await paste(second, 'Something else');
  await toasted(second, 'That is not a Zarn link code');
  // `insertText` adds at the caret, so the refused text has to go first or the offer would be
  // appended to it. The text box and its button share this name.
  await second.getByLabel('Use pasted code').first().fill('');
  await paste(second, offer);
  const reply = await shownCode(second);
  await enter(first, 'Next: scan the reply');
  await paste(first, reply);
  await toasted(second, 'Devices linked');
  await enter(second, 'Unlink');
  await first.getByText(/^Connection (lost|closed)$/).waitFor();
  // The first device can offer a new code from the sheet that is still open.
  await enter(first, 'Show a code');
  await first.locator('.link-text').waitFor();
});
