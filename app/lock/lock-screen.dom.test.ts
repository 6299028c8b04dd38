/*
 * Drives the lock screen by keys, pastes and pointer events, and reads back what it shows, speaks
 * and stores. Each test stores a lock first and only then opens its windows, which ask for that
 * PIN. The first group covers entering digits and the wait after wrong PINs, which windows share
 * through the stored counts. The second covers what the lock makes unreachable and what comes back
 * after the unlock.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { until } from '../../test/dom';
import {
  newDevice,
  openUnlocked,
  openWindow,
  storedLock,
  stopClock,
  storeLock,
  toastsOf,
  type AppWindow,
} from './fixtures/windows';

afterEach(newDevice);

const dots = (app: AppWindow): string | null | undefined => app.find('.lock-dots')?.ariaLabel;
const message = (app: AppWindow): string | undefined => app.find('.lock-message')?.textContent;
const spoken = (app: AppWindow): string | undefined => app.find('.lock .sr-only')?.textContent;

function paste({ win }: AppWindow, text: string): void {
  const clipboardData = new win.DataTransfer();
  clipboardData.setData('text/plain', text);
  win.document.activeElement?.dispatchEvent(
    new win.ClipboardEvent('paste', { clipboardData, bubbles: true }),
  );
}

describe('entering the PIN', () => {
  // Up to ten dots fit in one row. Eleven are split into 6 and 5, and twenty into two rows of 10.
  test.each([
    [10, '10'],
    [11, '6'],
    [20, '10'],
  ])('%i digits are shown in rows of %s dots', async (len, columns) => {
    await storeLock({ len });
    const shown = (await openWindow()).find('.lock-dots');
    expect([shown?.childElementCount, shown?.style.getPropertyValue('--columns')]).toEqual([len, columns]);
  });

  test('only counts are spoken, and Enter never sends a short PIN', async () => {
    await storeLock({}, '987987');
    const app = await openWindow();
    // The x is ignored and Backspace removes one digit, which leaves 9879. Enter then records no
    // attempt, so `attempts` stays undefined.
    app.type(['9', '8', 'x', '7', '9', '9', 'Backspace', 'Enter']);
    await expect.poll(() => spoken(app)).toBe('4 of 6');
    expect([dots(app), message(app), storedLock().attempts]).toEqual([
      '4 of 6 digits entered',
      '',
      undefined,
    ]);
    // Delete also removes a single digit: 9879 becomes 987, the 9 is typed again, and 87 completes
    // 987987.
    app.press('Delete');
    app.press('9');
    await app.unlock('87');
  });

  test('a paste is taken whole or not at all', async () => {
    await storeLock({}, '123456');
    const app = await openWindow();
    // The last text consists of Arabic-Indic digits, which `\d` does not match. Valid digits in a
    // refused text, such as the 12 of 12a, must not be kept either.
    for (const text of ['1234567', '12a', '', '١٢٣']) {
      paste(app, text);
      expect([dots(app), message(app)]).toEqual([
        '0 of 6 digits entered',
        'Not pasted: that is longer than your PIN, or not all digits.',
      ]);
    }
    paste(app, ' 123 456\n');
    await app.started;
  });

  test('digits count when their keys go down, also from two thumbs or a screen reader', async () => {
    await storeLock();
    const app = await openWindow();
    const send = (type: string, digit: string): boolean | undefined =>
      app.find(`[data-entry="${digit}"]`)?.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    // The click on 2 follows its own pointerdown and must not count twice. The click on 3 has no
    // pointerdown, as from a screen reader, and must count.
    for (const [type, digit] of [
      ['pointerdown', '1'],
      ['pointerdown', '2'],
      ['click', '2'],
      ['click', '3'],
    ] as const)
      send(type, digit);
    expect(dots(app)).toBe('3 of 4 digits entered');
  });

  test('five wrong PINs start a wait in both windows, which takes no input', async () => {
    stopClock();
    await storeLock({ wipe: true, attempts: 3 });
    const [here, there] = [await openWindow(), await openWindow()];
    // The digits after the fourth arrive during the check.
    here.type('00001111');
    // Six tries left, not five, shows that the second 0000 was dropped while `checking` was true.
    await expect.poll(() => message(here)).toBe('Wrong PIN. 6 tries left before this device is erased.');
    // This window repaints because the stored counts changed. It made no attempt itself, so its
    // message lacks "Wrong PIN."
    await expect.poll(() => message(there)).toBe('6 tries left before this device is erased.');
    here.type('0000');
    for (const app of [here, there]) {
      await expect.poll(() => message(app)).toMatch(/^Wrong PIN\. Try again in 30 s\. 5 tries left/);
      await expect.poll(() => spoken(app)).toMatch(/^Wrong PIN\. Wait 30 seconds\. 5 tries left/);
      app.type('24');
      paste(app, '24');
      // The visible countdown is not a live region, or each change could be read aloud. The wait
      // is spoken through the separate text checked above.
      expect([dots(app), app.find('.lock-message')?.ariaLive]).toEqual(['0 of 4 digits entered', 'off']);
    }
    there.wait(30_000);
    await expect
      .poll(() => message(there))
      .toBe('You can try again. 5 tries left before this device is erased.');
    await there.unlock();
    await expect.poll(() => message(here)).toBe('');
    expect(storedLock()).toMatchObject({ attempts: 0, until: 0 });
  });
});

describe('the cover', () => {
  // Inertness applies to all descendants, so ancestors are checked too. A missing element counts
  // as unreachable.
  const isReachable = (element: Element | null): boolean => !!element && !element.closest('[inert]');

  test('gives sheets, inertness and the focus back exactly, also for what opened under it', async () => {
    await storeLock();
    const app = await openUnlocked();
    const doc = app.win.document;
    const add = (className: string): HTMLElement =>
      doc.body.appendChild(Object.assign(doc.createElement('div'), { className }));
    const alreadyInert = Object.assign(add('other'), { inert: true });
    const field = doc.createElement('input');
    const { el: open } = app.sheet('Open', [field]);
    field.focus();

    app.lockNow();
    // Added straight to the body without `underCover`, so only the observer in `coverPage` can
    // make it inert.
    const prompter = add('prompter');
    const late = app.sheet('Late', 'text');
    // Mutation observers report in a microtask, which has to run before the check.
    await Promise.resolve();
    app.type(['Escape']);
    expect([open, late.el, prompter, app.find('#page')].filter(isReachable)).toEqual([]);
    expect([late.el.isConnected, doc.querySelectorAll('.behind-lock').length]).toEqual([true, 2]);
    late.close();

    await app.unlock();
    // The page root stays unreachable because the first sheet is still open.
    expect([open, prompter, alreadyInert, app.find('#page')].map(isReachable)).toEqual([
      true,
      true,
      false,
      false,
    ]);
    expect([doc.activeElement, app.find('.behind-lock, [data-covered], #app[aria-hidden]')]).toEqual([
      field,
      null,
    ]);
  });

  test('keeps the page covered when a screen below the lock closes first', async () => {
    await storeLock();
    const app = await openUnlocked();
    const doc = app.win.document;
    const other = doc.body.appendChild(doc.createElement('div'));
    const below = doc.body.appendChild(app.fullScreen({}, doc.createElement('form')));
    const undo = app.coverAll(below);
    app.lockNow();
    expect(below.inert).toBe(true);
    below.remove();
    // The lock is still among the open screens, so this must not restore the page.
    undo();
    expect([other, app.find('#page'), app.find('.lock')].map(isReachable)).toEqual([false, false, true]);
    await app.unlock();
    expect([isReachable(other), doc.activeElement?.id]).toEqual([true, 'page']);
  });

  test('holds back a reminder and a question until the unlock', async () => {
    await storeLock();
    const app = await openUnlocked();
    app.lockNow();
    const asked: (string | undefined)[] = [];
    // `push` returns the new length, so the question is recorded and answered with yes.
    app.win.confirm = question => asked.push(question) > 0;
    const answer = app.ask('Replace your data?');
    app.remind('2 invoices are overdue', 0);
    // Gives the reminder and the question a turn to appear, so that empty lists prove they were
    // held back.
    await new Promise(resolve => app.win.setTimeout(resolve));
    expect([toastsOf(app), asked]).toEqual([[], []]);
    await app.unlock();
    expect([await answer, asked]).toEqual([true, ['Replace your data?']]);
    await until(() => toastsOf(app).includes('2 invoices are overdue'));
  });
});
