/** Keys that are pressed once more, or held: they must not remove or press what the user didn't choose. */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { DESK, device, goTo, openApp } from './app';

/**
 * Four rows are enough for one removal by click and two by key, with one row left to show that a
 * further press does nothing.
 */
const NAMES = ['One', 'Two', 'Three', 'Four'];
const DATA = {
  bookings: [
    {
      id: 'b',
      title: 'Harbour film',
      date: todayISO(),
      stakeholders: NAMES.map(name => ({ name })),
      shots: NAMES.map(text => ({ id: `shot ${text}`, text })),
      media: NAMES.map(label => ({ id: `card ${label}`, label, d1: true, d2: true })),
      callSheet: { schedule: NAMES.map(item => ({ id: `line ${item}`, item })) },
      invoice: {
        number: 'INV-1',
        status: 'Sent',
        date: todayISO(),
        lines: [{ id: 'l', desc: 'Day', qty: 1, price: 1000 }],
        payments: NAMES.map(name => ({ id: `payment ${name}`, amount: 10, date: todayISO() })),
        updatedAt: 1,
      },
      updatedAt: 1,
    },
  ],
  logs: [
    {
      id: 'log',
      title: 'A cam',
      rate: '25',
      notes: NAMES.map((text, at) => ({ id: text, text, frames: 100 * at, upd: 1 })),
      updatedAt: 1,
    },
  ],
};

/**
 * Takes the match that comes last in the document when several buttons share the name.
 */
const button = (page: Page, name: string | RegExp): Locator => page.getByRole('button', { name }).last();

/** The start of the names of each list's ✕ buttons, and the way there from the list before. */
const LISTS: [name: string, open?: (page: Page) => Promise<void>][] = [
  ['Remove shot', page => button(page, /Harbour film/).click()],
  ['Remove, '],
  ['Remove row', page => page.getByRole('button', { name: 'Edit', exact: true }).click()],
  [
    'Remove payment',
    async page => {
      // Escape leaves the editing form that the list before opened. The invoice is then reached
      // through the booking's own sections.
      await page.keyboard.press('Escape');
      await page.locator('#bk-work > summary').click();
      await page.locator('#bk-money button').first().click();
      await page.getByRole('tab', { name: 'Invoice' }).click();
    },
  ],
  [
    'Remove line',
    async page => {
      await page.locator('.back-btn').click();
      await page.locator('.bk-tools').getByRole('button', { name: 'Call sheet' }).click();
      await button(page, 'Edit sheet').click();
    },
  ],
  [
    'Delete note',
    async page => {
      await goTo(page, 'tcnotes');
      await button(page, /^A cam/).click();
    },
  ],
];

test('one more press after a ✕ removes nothing after a click, and after a key only the next row, which is announced', async () => {
  const page = await openApp(await device({ data: DATA, viewport: { ...DESK, height: 400 } }));
  // Accepts any confirmation, so that a removal which asks first goes through, and a wrong one
  // isn't stopped by the question either.
  page.on('dialog', dialog => void dialog.accept());
  // The lists are visited on one page and in this order, because each way there starts where the
  // list before ended. An entry without one is already on the screen.
  for (const [name, open] of LISTS) {
    await open?.(page);
    const icons = page.getByRole('button', { name: new RegExp(`^${name}`) });
    await icons.last().waitFor();
    // Counts the ✕ buttons of the whole page less the four of this list. That number must stay the
    // same throughout, or a press has removed something from another list.
    const others = (await page.locator('[data-removes]').count()) - NAMES.length;
    /** Counts the rows of this list, and of the others on the page. */
    const rows = async (): Promise<number[]> => {
      // The redraw is asked for before counting, so that the numbers don't come from rows that are
      // about to change.
      await page.evaluate(() => window.huvoRedrawn?.());
      const own = await icons.count();
      return [own, (await page.locator('[data-removes]').count()) - own];
    };

    const expectToHear = async (row: string): Promise<void> => {
      // Screen readers announce the payment's toast.
      if (name === 'Remove payment') return;
      await expect
        .poll(() => page.locator('#sr-live').textContent(), { message: name })
        .toMatch(new RegExp(`^Removed, .*${row}$`));
    };

    // The click removes Four, the last row, so no row follows it that could take over the focus.
    await icons.last().click();
    await expect.poll(rows, { message: name }).toEqual([3, others]);
    await expectToHear('Four');
    // Neither key may remove anything after a click. The count is 3 before and after, so it is
    // read once, after the redraw, instead of being polled for a change.
    for (const key of ['Space', 'Enter']) await page.keyboard.press(key);
    expect(await rows(), name).toEqual([3, others]);

    // Starts on Two with One, Two and Three left. The first Enter removes Two and the second
    // removes Three, the row that followed it. The third has no next row, and One, which stands
    // before them, must stay.
    await icons.nth(1).focus();
    for (const left of [2, 1, 1]) {
      await page.keyboard.press('Enter');
      await expect.poll(rows, { message: name }).toEqual([left, others]);
    }
    await expectToHear('Three');
  }
});

test('a held key goes on stepping, and Space scrolls after a button is gone', async () => {
  const page = await openApp(await device({ data: DATA }));
  /** Holds Enter on a button until it has repeated twice. */
  const hold = async (name: string): Promise<void> => {
    await button(page, name).focus();
    // Pressing a key down again without letting it go makes Playwright send it as a repeat. Three
    // times down is therefore one press and two repeats, which make three steps.
    for (let times = 0; times < 3; times++) await page.keyboard.down('Enter');
    await page.keyboard.up('Enter');
  };
  const months = new Intl.DateTimeFormat('en-GB', { month: 'long' });
  // The three steps lead three months on. Date carries a month beyond December into the next year,
  // so November plus three gives February.
  const now = new Date();
  await hold('Next month');
  await page
    .getByRole('heading', { name: months.format(new Date(now.getFullYear(), now.getMonth() + 3)) })
    .waitFor();
  await hold('Next section');
  expect(await page.evaluate(() => window.huvoPage?.())).toBe('venues');

  await goTo(page, 'tcnotes');
  await button(page, /^A cam/).click();
  await page.getByRole('tab', { name: 'Prompter' }).click();
  await button(page, 'Add script').click();
  await page.getByLabel('Pasted script text').fill('Good evening.');
  await button(page, 'Use this script').click();
  await button(page, 'Open the prompter').waitFor();
  // The button pressed last is gone together with its form. Space must then reach the page and
  // scroll it, not press a button that the focus was moved to.
  await page.keyboard.press('Space');
  await page.waitForFunction(() => scrollY > 0);

  await button(page, 'Open the prompter').click();
  await page.locator('.pr-speed', { hasText: '140 wpm' }).waitFor();
  // Three steps of 5 take the speed from 140 to 155.
  await hold('Faster');
  await page.locator('.pr-speed', { hasText: '155 wpm' }).waitFor();
});
