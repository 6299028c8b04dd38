/** The teleprompter in the built app, driven by real touch, mouse and keys. */
import type { CDPSession, Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { blank, type TimecodeLog } from '../app/core/store/model';
import { buildScript, textToLines } from '../app/formats/scripts/script';
import type { MessageFromWindow, MessageToWindow } from '../app/prompter/window/channel';
import { DESK, device, goTo, openApp, PHONE } from './app';

const TEXT = `THE BREWERY
${Array.from({ length: 30 }, (_, at) => `ANA: Line ${at} tells how the barrels are made, and who makes them.`).join('\n')}`;
const SCRIPT = buildScript('The brewery film', textToLines(TEXT));
const LOG: TimecodeLog = { id: 'log', title: 'Day 1', rate: '25', notes: [], scriptAt: 1, script: SCRIPT };
const data = { ...blank(), logs: [LOG] };

async function openPrompter(page: Page): Promise<Locator> {
  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: 'Day 1' }).click();
  await page.getByRole('tab', { name: 'Prompter' }).click();
  await page.getByRole('button', { name: 'Open the prompter' }).click();
  return page.getByRole('dialog', { name: 'Teleprompter' });
}

/** How far the script has moved, in px. */
const position = (page: Page): Promise<number> =>
  page.locator('.pr-track').evaluate(track => -new DOMMatrix(getComputedStyle(track).transform).f);
const lineNow = (page: Page): Promise<string> => page.locator('.pr-line.now').innerText();
/**
 * Returns a poll, so the caller's toBe retries until the state arrives; it has to be awaited.
 */
const state = (prompter: Locator) => expect.poll(() => prompter.getAttribute('data-state'));

/**
 * Sends the touches over the DevTools protocol, as Playwright's own touchscreen can only tap. The
 * closing event must have no touch points, which is why y may be left out.
 */
async function swipe(cdp: CDPSession, x: number, from: number, to: number): Promise<void> {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number): Promise<unknown> =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x, y }] });
  await touch('touchStart', from);
  // Four moves instead of one jump: from 500 to 300 the finger passes 450, 400, 350 and 300.
  for (const share of [0.25, 0.5, 0.75, 1]) await touch('touchMove', from + (to - from) * share);
  await touch('touchEnd');
}

test('a phone prompts by touch, and logs the takes', async () => {
  const context = await device({ viewport: PHONE, data });
  const page = await openApp(context);
  const cdp = await context.newCDPSession(page);
  const prompter = await openPrompter(page);
  // The first change shows on the script behind the controls.
  await prompter.getByRole('button', { name: 'Tight' }).click();
  await page.getByRole('button', { name: 'Hide the controls' }).click();

  await swipe(cdp, 200, 500, 300);
  expect(Math.round(await position(page))).toBe(200);
  const line = await lineNow(page);
  await page.setViewportSize({ width: PHONE.height, height: PHONE.width });
  // Waits for the new layout, since the line read next could otherwise be the one from before the
  // turn. Lines wrap differently at the other width, and the reader must keep their place.
  await expect.poll(() => page.locator('.pr-stage').evaluate(stage => stage.clientWidth)).toBe(PHONE.height);
  expect(await lineNow(page)).toBe(line);
  await page.setViewportSize(PHONE);

  await page.touchscreen.tap(200, 400);
  await state(prompter).toBe('running');
  const start = await position(page);
  // A state of running alone doesn't prove that the text moves, so the position must grow by more
  // than 20 px.
  await expect.poll(() => position(page)).toBeGreaterThan(start + 20);
  await page.touchscreen.tap(200, 400);
  await state(prompter).toBe('paused');

  await page.getByRole('button', { name: 'Roll: start a take' }).click();
  // The countdown must be seen before the text runs, so the order of these two waits matters.
  await state(prompter).toBe('count');
  await state(prompter).toBe('running');
  await page.getByRole('button', { name: 'Cut take 1' }).click();
  await prompter.getByRole('button', { name: '★ Good' }).click();
  await page.getByRole('button', { name: 'Close the prompter' }).click();
  const take = page.locator('.pr-takes li');
  // LOG has no sync, and the take is listed as unsynced. Its length and its line depend on how
  // fast the test ran, so the pattern leaves their digits open.
  await expect.poll(() => take.innerText()).toMatch(/unsynced Take 1 · 0:\d\d · from “ANA: Line \d/);
  expect(await take.getByRole('button', { name: '★ Good' }).getAttribute('aria-pressed')).toBe('true');
});

test('a desk prompts by mouse, wheel, keyboard and clicker', async () => {
  const context = await device({ viewport: DESK, data });
  const page = await openApp(context);
  const prompter = await openPrompter(page);
  // This press leaves the prompter open, unlike the one at the end of the test, which closes it.
  await page.keyboard.press('Escape');

  // The wheel acts where the pointer is, so it is put over the script first.
  await page.mouse.move(600, 400);
  await page.mouse.wheel(0, 300);
  await expect.poll(async () => Math.round(await position(page))).toBe(300);
  const arrow = await page.locator('.pr-handle').boundingBox();
  const top = (): Promise<number> =>
    page
      .locator('.pr-line')
      .first()
      .evaluate(line => line.getBoundingClientRect().top);
  const before = await top();
  // Drags the handle 100 px down, with steps between as a real hand makes them. The text has to
  // stay where it is on the screen, within 1 px, while the handle moves.
  await page.mouse.move(10, arrow!.y + 23);
  await page.mouse.down();
  await page.mouse.move(10, arrow!.y + 123, { steps: 5 });
  await page.mouse.up();
  expect(Math.abs((await top()) - before)).toBeLessThan(1);

  // A clicker's Space plays, whatever was clicked before.
  await page.getByRole('button', { name: 'Faster' }).first().click();
  // A button that was clicked normally keeps the focus and takes Space as another click. Here the
  // key must reach the player instead.
  await page.keyboard.press('Space');
  await state(prompter).toBe('running');
  await expect.poll(() => prompter.getAttribute('class')).toContain('away');
  await page.keyboard.press('.');
  await state(prompter).toBe('paused');
  await page.keyboard.press('Home');
  for (const key of ['PageDown', 'PageDown', 'PageDown', 'PageUp']) await page.keyboard.press(key);
  expect(await lineNow(page)).toContain('Line 1 ');

  await page.mouse.click(600, 500, { button: 'right' });
  await page.getByRole('button', { name: 'Edit line' }).click();
  await page.getByRole('textbox', { name: 'The line' }).fill('Changed on set.');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => page.locator('.pr-line', { hasText: 'Changed on set.' }).count()).toBe(1);
  await page.keyboard.press('Escape');
  await expect.poll(() => prompter.count()).toBe(0);
});

test('a window of its own prompts on the second screen', async () => {
  const context = await device({
    viewport: DESK,
    data,
    args: ['--screen-info={0,0 1600x1200}{1600,0 1280x720}'],
  });
  const app = await openApp(context);
  const session = await context.newCDPSession(app);
  const { targetInfo } = await session.send('Target.getTargetInfo');
  const browser = await context.browser()!.newBrowserCDPSession();
  await browser.send('Browser.grantPermissions', {
    permissions: ['windowManagement'],
    browserContextId: targetInfo.browserContextId,
  });

  // Stands in for the remote: it answers the window, and keeps what the window reports.
  const opening = context.waitForEvent('page');
  // This function runs in the page and can't see the test's variables, so the script is passed in
  // as an argument.
  await app.evaluate(
    async ([script]) => {
      const channel = new BroadcastChannel('zarn-prompter');
      const told: MessageFromWindow[] = [];
      const send = (message: MessageToWindow): void => channel.postMessage(message);
      // Must listen before the window opens, or its ready message could go unanswered and no
      // script would load.
      channel.addEventListener('message', ({ data }: MessageEvent<MessageFromWindow>) => {
        told.push(data);
        if (data.t === 'ready') send({ t: 'load', script, focus: '', from: script.paras[3]?.id });
      });
      // Kept on window so that later evaluate calls can reach the same list and channel; Opener is
      // their type.
      Object.assign(window, { told, send });
      const opened = open('prompter.html', 'zarn-prompter', 'popup=yes,width=1024,height=640');
      // TypeScript's DOM types lack the window management API.
      const { screens, currentScreen } = await (
        window as unknown as {
          getScreenDetails(): Promise<{ screens: Screenful[]; currentScreen: Screenful }>;
        }
      ).getScreenDetails();
      const other = screens.find(screen => screen !== currentScreen)!;
      opened?.moveTo(other.availLeft, other.availTop);
      opened?.resizeTo(other.availWidth, other.availHeight);
    },
    [SCRIPT] as const,
  );
  const prompter = await opening;
  const cdp = await context.newCDPSession(prompter);
  const bounds = async () => (await cdp.send('Browser.getWindowForTarget')).bounds;
  await expect.poll(bounds).toMatchObject({ left: 1600, top: 0, width: 1280, height: 720 });
  await expect.poll(() => lineNow(prompter)).toContain('Line 2 ');
  // A browser grants full screen after a user's action, so a real click is used.
  await prompter.getByRole('button', { name: 'Fill this screen' }).click();
  await expect.poll(() => prompter.evaluate(() => !!document.fullscreenElement)).toBe(true);

  await prompter.keyboard.press('PageDown');
  await prompter.keyboard.press('r');
  // The argument is a change, not a new speed: 20 is sent, and the window ends at 160.
  await app.evaluate(() => (window as unknown as Opener).send({ t: 'cmd', cmd: 'wpm', arg: 20 }));
  const told = () => app.evaluate(() => (window as unknown as Opener).told);
  await expect.poll(told).toContainEqual({ t: 'key', key: 'r' });
  // Takes the last report, as earlier ones can still hold the old line or speed. paras[4] is one
  // PageDown past paras[3], where the load began. playing is still false, so r was passed on to
  // the app and didn't start the text here.
  await expect
    .poll(async () => (await told()).at(-1))
    .toMatchObject({
      t: 'state',
      s: { line: SCRIPT.paras[4]?.id, wpm: 160, playing: false, prefs: { wpm: 160 } },
    });

  // Erasing the device takes the script off the second screen.
  const closed = prompter.waitForEvent('close');
  await app.evaluate(() => localStorage.removeItem('huvo-lock'));
  await closed;
  // The report has to be sent while the window closes, and outlives it in the app's list.
  await expect.poll(told).toContainEqual({ t: 'closed' });
});

interface Screenful {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
}
interface Opener {
  told: MessageFromWindow[];
  send: (message: MessageToWindow) => void;
}
