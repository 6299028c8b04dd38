/*
 * Drives the built app on a phone-sized device to check where Back and Forward lead: out of
 * sheets, between pages, and away from something still loading. Each test opens a fresh device,
 * and its steps build up one browser history, so adding or moving a step changes where later
 * presses land. `device` leaves its window at about:blank before `openApp` loads the app there, so
 * one Back too many shows that blank page. The last two tests hold back requests to catch the app
 * in the middle of loading.
 */
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import { device, goTo, openApp, PHONE, stored, tabTo } from './app';
import { sampleData } from './sample';

test('Back closes a sheet and then returns through the pages to the month, before it leaves the app', async () => {
  const booking = { id: 'b', title: 'Film', type: 'other', status: 'Confirmed', date: todayISO() };
  const context = await device({ viewport: PHONE, data: { bookings: [booking] } });
  const page = await openApp(context);
  // The depth stored in the current history entry, or undefined if the entry has no state. From
  // the month, opening the booking and then its stripboard makes 2.
  const level = (): Promise<unknown> =>
    page.evaluate(() => (history.state as { level: number } | null)?.level);
  const sheet = page.getByRole('dialog');

  await tabTo(page, page.getByRole('link', { name: 'Skip to content' }));
  await page.keyboard.press('Enter');
  await page.locator('#page:focus').waitFor();
  await page.getByRole('button', { name: 'Film' }).tap();
  await page.getByRole('button', { name: 'Stripboard' }).tap();
  await page.locator('.back-btn', { hasText: 'Booking' }).waitFor();
  await expect.poll(level).toBe(2);
  await page.goBack();
  await page.getByRole('button', { name: 'Edit', exact: true }).tap();
  await sheet.getByLabel('Project').fill('Harbour film');
  // Back has left the stripboard's entry, so the sheet comes to 2 as well, not 3.
  await expect.poll(level).toBe(2);

  const questions: string[] = [];
  // Listen before going back, because the question comes up during that step. With a listener in
  // place, Playwright leaves the answer to it, and an unanswered dialog would block the page.
  page.once('dialog', question => {
    questions.push(question.message());
    void question.dismiss();
  });
  await page.goBack();
  await expect.poll(() => questions).toEqual(['Close this form? What you typed in it isn’t saved yet.']);
  expect(await sheet.getByLabel('Project').inputValue()).toBe('Harbour film');
  // Refusing must also restore the level, or the next Back would start from the booking's entry
  // with the sheet still open.
  await expect.poll(level).toBe(2);
  page.once('dialog', question => void question.accept());
  await page.goBack();
  await sheet.waitFor({ state: 'detached' });
  expect((await stored(page)).bookings).toMatchObject([{ title: 'Film' }]);

  await page.goBack();
  await page.getByRole('heading', { name: 'Next up' }).waitFor();

  // A sheet that was closed in the app leaves its entry behind, which must not cost a press.
  // "Edit" was in the same place, so a tap this soon would be the second half of a double tap.
  await page.getByRole('button', { name: '+ New' }).press('Enter');
  await sheet.getByRole('button', { name: 'Cancel' }).tap();
  await page.goBack();
  await expect.poll(() => page.url()).toBe('about:blank');
  await page.goForward();
  // `goTo` waits until the app has started, which also covers a fresh load with its lock screen.
  // Crew and the menu then make 2 levels, so two presses lead back to the month.
  await goTo(page, 'crew');
  await page.getByRole('button', { name: 'Menu' }).tap();
  await expect.poll(level).toBe(2);
  await page.goBack();
  await page.locator('#menuBack').waitFor({ state: 'hidden' });
  await page.goBack();
  await page.getByRole('heading', { name: 'Next up' }).waitFor();
});

test('whoever returns to a page finds the one they left, scrolled to where it was', async () => {
  const page = await openApp(await device({ viewport: PHONE, data: sampleData() }));
  // The match is exact because "Venue" would otherwise find "Venues" too.
  const heading = (name: string): Locator => page.getByRole('heading', { name, exact: true });
  const press = (name: string): Promise<void> => page.getByRole('button', { name }).first().tap();
  /** Scrolls a heading to the middle of the screen, and returns a check that it is there again. */
  const scrollTo = async (name: string): Promise<() => Promise<void>> => {
    await heading(name).evaluate(element => element.scrollIntoView({ block: 'center' }));
    const top = (): Promise<number> => heading(name).evaluate(element => element.getBoundingClientRect().top);
    const before = await top();
    // Allows for rounding: a heading that was at 400 px passes at 401.5, but not at 402.
    return () => expect.poll(async () => Math.abs((await top()) - before)).toBeLessThan(2);
  };
  const atTop = (): Promise<void> => expect.poll(() => page.evaluate(() => scrollY)).toBe(0);

  const nextUp = await scrollTo('Next up');
  await page.locator('.bk-month .list').getByRole('button', { name: 'Bakehouse brand film' }).first().tap();
  await heading('Stripboard & shot list').waitFor();
  await atTop();

  // The stripboard's code loads late, and its page is left by the button at the top.
  const shots = await scrollTo('Stripboard & shot list');
  await press('Open the board');
  await page.locator('.sb-page .sb-board').waitFor();
  await atTop();
  await press('Booking');
  await shots();
  // The keyboard goes on from the button that was pressed there.
  await page.locator(':focus', { hasText: 'Open the board' }).waitFor();

  const venue = await scrollTo('Venue');
  await press('Rules & details');
  await heading('Access & logistics').waitFor();
  // The button at the top leads up to the list, and is no page to come back to.
  await press('Venues');
  await page.getByRole('heading', { name: 'Venues', exact: true }).waitFor();
  await page.goBack();
  await venue();
  await page.goBack();
  await nextUp();
  await page.goForward();
  await venue();

  // A section that the drum only passes is no page to come back to.
  await page.evaluate(() => {
    // Four turns lead from Bookings to Insurance, past three other sections. A single Back must
    // skip those three.
    for (let turns = 0; turns < 4; turns++) document.querySelector<HTMLElement>('.drum-btn.down')?.click();
  });
  await heading('Insurance').waitFor();
  await page.goBack();
  await venue();
});

test('Back gives up what is still loading, and stays in the app', async () => {
  const page = await openApp(await device({ viewport: PHONE }));
  let load = (): void => {};
  await page.route(/\/overview-sheet-/, async route => {
    // Holds the request until the test calls `load`, which does nothing before a request has
    // arrived.
    await new Promise<void>(resolve => (load = resolve));
    await route.continue();
  });
  await page.getByRole('button', { name: 'Money' }).tap();
  const loading = page.getByText('Opening the money overview…');
  await loading.waitFor();
  // Wait for the app's own history entry, or Back could leave for about:blank.
  await expect.poll(() => page.evaluate(() => (history.state as object | null) !== null)).toBe(true);
  await page.goBack();
  await loading.waitFor({ state: 'detached' });
  // Start waiting before the request is released, or the response could slip by unnoticed.
  const loaded = page.waitForResponse(/\/overview-sheet-/);
  load();
  await (await loaded).finished();

  // It opens at the next tap.
  expect(await page.getByRole('dialog').count()).toBe(0);
  // The route still holds new requests and nobody calls `load` again, so the sheet has to open
  // from the code that has already arrived.
  await page.getByRole('button', { name: 'Money' }).tap();
  await page.getByRole('dialog', { name: 'Money' }).waitFor();
});

test('Back gives up a section that is still loading, and stays on the page', async () => {
  const page = await openApp(await device({ viewport: PHONE, data: sampleData() }));
  await page.getByRole('button', { name: 'Bakehouse brand film' }).first().tap();
  const shots = page.getByRole('heading', { name: 'Stripboard & shot list' });
  await shots.scrollIntoViewIfNeeded();
  const top = await page.evaluate(() => scrollY);

  // This handler never answers, so the section stays loading for the rest of the test.
  await page.route(/\/assets\/section-/, () => {});
  // `void` drops the promise. Returning it, as `goTo` does, would make the test wait for a section
  // that can't render.
  await page.evaluate(() => void window.huvoGo?.('insurance'));
  await page.getByText('Opening Insurance…').waitFor();
  await page.goBack();
  await expect.poll(() => page.evaluate(() => window.huvoPage?.())).toBe('bookings');
  expect([await shots.isVisible(), await page.evaluate(() => scrollY)]).toEqual([true, top]);
  // The abandoned section must leave no entry behind: this one press leads from the booking to the
  // month.
  await page.goBack();
  await page.getByRole('heading', { name: 'Next up' }).waitFor();
});
