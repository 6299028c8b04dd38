/** The user types while another window moves or deletes what they are typing in. */
import type { BrowserContext, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import type { Booking, Database, Draft, TimecodeLog } from '../app/core/store/model';
import { device, goTo, openApp, PIN, stored } from './app';

const NOTES = ['First', 'Second', 'Third', 'Fourth'];
const DATA = {
  logs: ['A cam', 'B cam'].map(title => ({
    id: title,
    title,
    rate: '25',
    created: '2026-03-02T06:00:00Z',
    // The fourth note is in another group of rows.
    notes: NOTES.map((text, at) => ({ id: text, text, frames: at < 3 ? 100 * (at + 1) : 25 * 3600, upd: 1 })),
    updatedAt: 1,
  })),
  crew: ['Ana', 'Bo', 'Cy', 'Di'].map(name => ({ id: name, name, updatedAt: 1 })),
  bookings: [
    {
      id: 'b',
      title: 'Harbour film',
      date: todayISO(),
      crew: ['Ana', 'Bo'],
      shots: [{ id: 's', text: 'Wide' }],
      invoice: {
        number: 'INV-1',
        status: 'Sent',
        date: todayISO(),
        lines: [{ id: 'l', desc: 'Day', qty: 1, price: 1000 }],
        payments: [{ id: 'p', amount: 400, date: todayISO() }],
        updatedAt: 1,
      },
      updatedAt: 1,
    },
  ],
};

interface OtherWindow {
  page: Page;
  /** Changes the stored data. The callback gets the database, and the time for its timestamps. */
  elsewhere: (change: (db: Draft<Database>, now: number) => void) => Promise<void>;
}

/** Opens a window that shares the app's storage, and stores changes as another window of the app does. */
async function otherWindow(context: BrowserContext): Promise<OtherWindow> {
  const other = await context.newPage();
  await other.goto(`${inject('app')}icons/icon.svg`);
  const elsewhere: OtherWindow['elsewhere'] = async change => {
    const db = (await stored(other)) as Draft<Database>;
    change(db, Date.now());
    await other.evaluate(text => localStorage.setItem('huvo-db-v1', text), JSON.stringify(db));
  };
  return { page: other, elsewhere };
}

const logIn = (db: Draft<Database>): Draft<TimecodeLog> => db.logs.find(({ id }) => id === 'A cam')!;
const bookingIn = (db: Draft<Database>): Draft<Booking> => db.bookings.find(({ id }) => id === 'b')!;

function deleteNote(db: Draft<Database>, id: string, now: number): void {
  const log = logIn(db);
  log.notes = log.notes.filter(note => note.id !== id);
  log.dead = { ...log.dead, [id]: now };
}

function remove(db: Draft<Database>, list: 'logs' | 'crew' | 'bookings', id: string, now: number): void {
  Object.assign(db, { [list]: db[list].filter(record => record.id !== id) });
  db.deleted = { ...db.deleted, [id]: now };
}

const notesOf = async (page: Page): Promise<string[]> =>
  ((await stored(page)).logs ?? [])
    .filter(({ id }) => id === 'A cam')
    .flatMap(({ notes }) => notes.map(({ text = '' }) => text))
    .sort();

test('a sentence typed in a log deletes and opens nothing, whatever happens to its note', async () => {
  const context = await device({ data: DATA });
  const page = await openApp(context);
  const { elsewhere } = await otherWindow(context);
  await page.bringToFront();
  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: /^A cam/ }).click();
  const row = (id: string) => page.locator(`.tc-note[data-id="${id}"]`);
  const order = (): Promise<string[]> =>
    page.locator('.tc-note').evaluateAll(rows => rows.map(one => (one as HTMLElement).dataset.id ?? ''));
  await row('Second').getByRole('textbox').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' take');

  // The next note moves before this one, and then this one moves to the end.
  await elsewhere((db, now) => {
    Object.assign(logIn(db).notes[2]!, { frames: 150, upd: now });
  });
  await expect.poll(order).toEqual(['First', 'Third', 'Second', 'Fourth']);
  await page.keyboard.type(' was good');
  await elsewhere((db, now) => {
    Object.assign(
      logIn(db).notes.find(({ id }) => id === 'Second')!,
      { frames: 25 * 7200, upd: now },
    );
  });
  await expect.poll(order).toEqual(['First', 'Third', 'Fourth', 'Second']);
  await page.keyboard.type(' for us');
  expect(await row('Second').getByRole('textbox').inputValue()).toBe('Second take was good for us');

  await elsewhere((db, now) => deleteNote(db, 'Second', now));
  await row('Second').waitFor({ state: 'detached' });
  await page.keyboard.type(' and them  ', { delay: 20 });
  expect(await notesOf(page)).toEqual(['First', 'Fourth', 'Third']);
  const kept = page.getByRole('region', { name: 'Text that was not saved' });
  // Keys that arrive before the card has the focus are dropped.
  await expect
    .poll(() => kept.getByRole('textbox').inputValue())
    .toMatch(/^Second take was good for us( ?and)? them {2}$/);
  await kept.getByRole('button', { name: 'Dismiss' }).click();

  // A new note, whose log is deleted.
  await page.getByLabel('New note', { exact: true }).pressSequentially('Wind on the');
  await elsewhere((db, now) => remove(db, 'logs', 'A cam', now));
  await kept.waitFor();
  await page.keyboard.type(' lav');
  expect(await kept.getByRole('textbox').inputValue()).toBe('Wind on the lav');
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect((await stored(page)).logs?.map(({ title }) => title)).toEqual(['B cam']);

  await goTo(page, 'crew');
  expect(await kept.getByRole('textbox').inputValue()).toBe('Wind on the lav');
});

test('what is typed on a booking confirms nobody, opens nobody and pays nothing back', async () => {
  const context = await device({ data: DATA });
  const page = await openApp(context);
  const { elsewhere } = await otherWindow(context);
  await page.bringToFront();
  await page
    .getByRole('button', { name: /Harbour film/ })
    .last()
    .click();

  await page.getByLabel('Ana call time').focus();
  await page.keyboard.type('07');
  await elsewhere((db, now) => Object.assign(bookingIn(db), { crew: ['Bo'], updatedAt: now }));
  await page.getByLabel('Ana call time').waitFor({ state: 'detached' });
  await page.keyboard.type('30 ');
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await page.keyboard.press('Tab');
  const booking = bookingIn((await stored(page)) as Draft<Database>);
  expect([booking.crewStatus ?? {}, booking.crewCall ?? {}]).toEqual([{}, {}]);
  expect(await page.evaluate(() => window.huvoPage?.())).toBe('bookings');

  // The payment that settles the invoice takes away the button that opened its form.
  await page.locator('#bk-work > summary').click();
  await page.locator('#bk-money').getByRole('button').first().click();
  await page.getByRole('tab', { name: /Invoice/ }).click();
  await page.getByRole('button', { name: '💳 Record a payment' }).focus();
  await page.keyboard.press('Enter');
  await page.getByLabel('Reference / note').pressSequentially('Rest');
  const asked: string[] = [];
  page.on('dialog', dialog => {
    asked.push(dialog.message());
    void dialog.dismiss();
  });
  await page.keyboard.press('Enter');
  await page.locator('.status-line', { hasText: 'Paid' }).and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Enter');
  expect([asked, await page.getByRole('dialog').count()]).toEqual([[], 0]);

  // A search box that is no longer needed.
  await goTo(page, 'crew');
  await page.getByLabel('Search crew').pressSequentially('a');
  await elsewhere((db, now) => remove(db, 'crew', 'Di', now));
  await page.getByLabel('Search crew').waitFor({ state: 'detached' });
  await page.keyboard.type('na bell');
  await page.keyboard.press('Enter');
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect((await stored(page)).crew?.map(({ name }) => name)).toEqual(['Ana', 'Bo', 'Cy']);

  // A shot that was typed but not added, on a booking that is deleted.
  await goTo(page, 'bookings');
  await page.locator('.back-btn').click();
  await page.getByLabel('New shot', { exact: true }).pressSequentially('Gulls at');
  await elsewhere((db, now) => remove(db, 'bookings', 'b', now));
  const kept = page.getByRole('region', { name: 'Text that was not saved' });
  await kept.waitFor();
  await page.keyboard.type(' dawn');
  expect(await kept.getByLabel('New shot', { exact: true }).inputValue()).toBe('Gulls at dawn');
});

test('a sentence enters no digit of the PIN when another window locks the app', async () => {
  const context = await device({ data: DATA, autoUnlock: false });
  const page = await openApp(context);
  const typePin = async (): Promise<void> => {
    await page.getByRole('button', { name: '1', exact: true }).waitFor();
    await page.keyboard.type(PIN);
    await page.locator('.lock').waitFor({ state: 'detached' });
  };
  await typePin();
  const { page: other, elsewhere } = await otherWindow(context);
  await page.bringToFront();
  await goTo(page, 'tcnotes');
  await page.getByRole('button', { name: /^B cam/ }).click();
  await page.getByLabel('New note', { exact: true }).pressSequentially('Boom in shot');
  await elsewhere((db, now) => remove(db, 'logs', 'B cam', now));
  const kept = page.getByRole('region', { name: 'Text that was not saved' });
  await kept.getByLabel('New note', { exact: true }).and(page.locator(':focus')).waitFor();

  await page.keyboard.type(' twice');
  await other.evaluate(() => localStorage.setItem('huvo-locked', 'by the other window'));
  await page.locator('.lock').waitFor();
  await page.keyboard.type(' 12 times ');
  const digits = page.locator('.lock-dots');
  expect(await digits.getAttribute('aria-label')).toBe('0 of 4 digits entered');
  expect(await kept.isVisible()).toBe(false);
  // The next word comes after a pause.
  await page.waitForTimeout(1100);
  await page.keyboard.press('Space');
  expect(await digits.getAttribute('aria-label')).toBe('0 of 4 digits entered');
  await page.waitForTimeout(1100);
  await typePin();
  expect(await kept.getByLabel('New note', { exact: true }).inputValue()).toBe('Boom in shot twice');
});
