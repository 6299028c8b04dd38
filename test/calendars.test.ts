/** Bookings reach calendars from the built app: as a file, as a feed, and both ways with Google, Outlook and the phone. */
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { readIcs } from '../app/calendars/fixtures/read-ics';
import { addDays, todayISO } from '../app/core/base/dates';
import { device, goTo, openApp, PHONE, stored, setHidden, tabTo } from './app';
import { Google, GOOGLE_CLIENT } from './stand-ins/google';
import { Microsoft, MICROSOFT_CLIENT } from './stand-ins/microsoft';
import { Network } from './stand-ins/network';
import { PhoneCalendars } from './stand-ins/phone-calendar';
import { routeThrough } from './stand-ins/playwright';
import { toasted } from './toasts';

const date = addDays(todayISO(), 2);
const data = { bookings: [{ id: 'b', title: 'Harbour film', date, status: 'Confirmed', updatedAt: 1 }] };

/**
 * `exact` affects plain strings only. A regular expression decides by itself how much of the name
 * must match.
 */
const button = (page: Page, name: string | RegExp): Locator =>
  page.getByRole('button', { name, exact: true });
const titleIn = async (page: Page): Promise<unknown> => (await stored(page)).bookings?.[0]?.title;

/**
 * Returns all of localStorage as one text, to check which words can be read there without a key.
 */
const plainText = (page: Page): Promise<string> => page.evaluate(() => JSON.stringify(localStorage));

async function withAccounts() {
  const [google, microsoft] = [new Google(), new Microsoft()];
  const network = new Network(google, microsoft);
  const context = await device({ viewport: PHONE, data });
  // Init scripts run inside the page on each load and can't see variables of this file, so the id
  // is passed as an argument.
  await context.addInitScript(id => localStorage.setItem('huvo-own-microsoft', id), MICROSOFT_CLIENT);
  await context.addInitScript(id => localStorage.setItem('huvo-own-google', id), GOOGLE_CLIENT);
  await routeThrough(context, network);
  return { context, google, microsoft, network };
}

/**
 * The second click leads away to the sign-in page, where the answer is a link that leads back.
 * `control` can thus be any button that starts a sign-in, such as Sync now on a paused link.
 */
async function signIn(page: Page, control: string | RegExp, answer: 'Allow' | 'Cancel'): Promise<void> {
  await button(page, /Calendar & email/).click();
  await button(page, control).click();
  await page.getByRole('link', { name: answer }).click();
}

/**
 * The anchored pattern accepts "Edit" with or without the pencil and rejects longer names. Waiting
 * for the heading makes sure that the new title is in effect before the test goes on.
 */
async function rename(page: Page, title: string): Promise<void> {
  await button(page, /^(✎ )?Edit$/)
    .first()
    .click();
  await page
    .getByRole('dialog')
    .getByLabel(/^Project/)
    .first()
    .fill(title);
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: title }).waitFor();
}

/** Skips the screen reader's live region, which repeats the status a moment after Sync now. */
const panelSays = (page: Page, text: string | RegExp): Promise<void> =>
  page.getByText(text).and(page.locator(':not(#sr-live)')).waitFor();

test('a booking is saved as a file, and the feed follows its changes after a restart', async () => {
  const { context, microsoft } = await withAccounts();
  const first = await openApp(context);
  await goTo(first, 'settings');
  await first.getByRole('heading', { name: 'Storage, sync & backups' }).click();
  await first.getByText('More ways to keep a copy', { exact: true }).click();
  // OneDrive has to be connected first, since the feed is published to it.
  await button(first, 'Connect OneDrive').click();
  await first.getByRole('link', { name: 'Allow' }).click();
  await first.getByRole('heading', { name: 'Calendar & email' }).click();
  await first.getByLabel('Publish the feed to OneDrive').click();
  await button(first, 'Get the subscription link').click();
  await button(first, 'Copy subscription link').waitFor();
  await goTo(first, 'bookings');
  // Closing the page drops everything the app had in memory. The update below therefore depends on
  // what the app stored about the feed.
  await first.close();

  const page = await openApp(context);
  await button(page, /^Harbour film/).click();
  await rename(page, 'Quay film');
  // The upload follows the edit without a visible sign, so the test polls the stored file. While
  // there is none, an empty text takes its place.
  await expect
    .poll(() => readIcs(microsoft.files.get('zarn-bookings.ics') ?? ''))
    .toMatchObject([{ summary: 'Quay film', start: date }]);

  await button(page, '📆 Add to calendar').click();
  const downloading = page.waitForEvent('download');
  await button(page, 'Apple Calendar / other (.ics file)').click();
  const file = await downloading;
  await toasted(page, 'Calendar file saved');
  // The name comes from the new title, with the space turned into an underscore.
  expect(file.suggestedFilename()).toBe('Quay_film.ics');
  expect(readIcs(readFileSync(await file.path(), 'utf8'))).toMatchObject([{ summary: 'Quay film' }]);
});

test('the return from Microsoft’s sign-in page links Outlook, and resumes a paused link', async () => {
  const { context, microsoft } = await withAccounts();
  const calendar = microsoft.calendar.account;
  const titles = (): string[] => calendar.events.map(({ title }) => title);
  const page = await openApp(context);
  await signIn(page, 'Connect Outlook / Microsoft 365', 'Cancel');
  await toasted(page, /^Microsoft sign-in was cancelled/);
  // Folds two cases into one: no link data at all, or link data without a provider. A cancelled
  // sign-in may leave either.
  expect((await stored(page)).calSync?.provider ?? null).toBeNull();
  await signIn(page, 'Connect Outlook / Microsoft 365', 'Allow');
  await toasted(page, 'Connected to Outlook');
  // The hash shows that the app has recorded its link to the event. From then on, a list with
  // exactly one title means that the booking was sent once.
  await expect.poll(async () => (await stored(page)).calSync?.events.b?.hash).toBeTruthy();
  expect(titles()).toEqual(['Harbour film']);

  // Microsoft's sign-in expires after a day. An edit made in Outlook meanwhile is pulled after the next sign-in.
  microsoft.revoke();
  calendar.edit(calendar.only('b'), { title: 'Harbour film 2' });
  // The reload makes the app start with the revoked sign-in. It should pause the link and not drop
  // it.
  await page.reload();
  await toasted(page, /^Microsoft 365 \/ Outlook is paused until you sign in again/);
  await signIn(page, /^Sync now/, 'Allow');
  await expect.poll(() => titleIn(page)).toBe('Harbour film 2');
  // One event and one calendar: the second sign-in took up the old link. A new link would have
  // left a second calendar or a duplicate event.
  expect([titles(), calendar.calendars.size]).toEqual([['Harbour film 2'], 1]);
});

test('Outlook stays in step with two windows and a bad connection', async () => {
  const { context, microsoft, network } = await withAccounts();
  const calendar = microsoft.calendar.account;
  const titles = (): string[] => calendar.events.map(({ title }) => title);
  const page = await openApp(context);
  await signIn(page, 'Connect Outlook / Microsoft 365', 'Allow');
  await toasted(page, 'Connected to Outlook');
  await expect.poll(titles).toEqual(['Harbour film']);

  // A run that failed is repeated when the connection returns.
  network.fault = () => 'request lost';
  await button(page, /^Harbour film/).click();
  await rename(page, 'Quay film');
  await goTo(page, 'settings');
  await page.getByRole('heading', { name: 'Calendar & email' }).click();
  await panelSays(page, /Could not update \(Microsoft 365 could not be reached/);
  network.fault = () => {};
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await panelSays(page, /Outlook — Up to date/);
  expect(titles()).toEqual(['Quay film']);

  // Both windows want to create the missing event. The first is held up until the second waits for the lock.
  await goTo(page, 'bookings');
  const other = await openApp(context);
  await button(other, /^Quay film/).click();
  // `pending` lists requests that wait for a lock, not the one that holds it. A match means that
  // one window is syncing and another is queued behind it.
  const waitsForLock = (): Promise<boolean> =>
    other.evaluate(
      async () =>
        !!(await navigator.locks.query()).pending?.some(({ name }) => name === 'zarn-calendar-sync'),
    );
  // The function passed to `new Promise` runs at once, so `release` is already the real resolver
  // when the next line is reached.
  let release = (): void => {};
  const held = new Promise<void>(resolve => (release = resolve));
  // Holds back just the requests that create something; reads still pass. The window that has the
  // lock thus stops right before it creates the event.
  network.fault = ({ method }) => (method === 'POST' ? held : undefined);
  // Empties the list in place, so that the count at the end starts here and leaves out the
  // requests of the first link.
  network.calls.length = 0;
  calendar.remove(calendar.only('b'));
  await rename(other, 'Dock film');
  await expect.poll(waitsForLock).toBe(true);
  release();
  await expect.poll(titles).toEqual(['Dock film']);
  // A request for the same lock is granted after those queued before it. When it returns, the
  // waiting window has had its turn, and a duplicate event would already be in the count.
  await other.evaluate(() => navigator.locks.request('zarn-calendar-sync', () => {}));
  expect([network.calls.filter(({ method }) => method === 'POST').length, network.unknown]).toEqual([1, []]);
});

test('Google is linked by keyboard, a Wi-Fi login page changes nothing, and a double tap disconnects once', async () => {
  const { context, google, network } = await withAccounts();
  const page = await openApp(context);
  await button(page, /Calendar & email/).click();
  // Waits for Google's sign-in script, which defines this global.
  await page.waitForFunction(() => 'google' in window);
  await tabTo(page, button(page, 'Connect Google Calendar'));
  await page.keyboard.press('Enter');
  await panelSays(page, 'Google Calendar — Up to date');
  const { bookings } = await stored(page);

  // The focus has moved on to "Sync now".
  google.answer = () => ({ status: 200, body: '<h1>Hotel Wi-Fi</h1>' });
  await page.keyboard.press('Enter');
  await panelSays(page, 'Google Calendar sent an answer that Zarn could not read');
  await panelSays(page, 'Tap Sync now to try again');
  expect((await stored(page)).bookings).toEqual(bookings);

  // After Disconnect, Outlook's "Connect" button appears in the same place. The second click must not press it.
  await page.evaluate(() =>
    addEventListener(
      'click',
      ({ target }) => (document.body.dataset.clicked = (target as Node).textContent ?? ''),
    ),
  );
  await button(page, /^Disconnect/).dblclick();
  expect(await page.locator('body').getAttribute('data-clicked')).not.toBe('Connect');
  await button(page, 'Connect Google Calendar').waitFor();
  expect([google.calendar.account.only('b').title, network.unknown]).toEqual(['Harbour film', []]);
});

test('the phone’s calendar is read on coming back, is sealed with the data, and survives an erase', async () => {
  const { account: calendar, service } = new PhoneCalendars();
  // Does nothing at first. The test replaces it later to hold up one listing at a chosen moment,
  // and the function given to the page picks up the new version because it reads the variable on
  // each call.
  let beforeListing = async (): Promise<void> => {};
  const context = await device({ viewport: PHONE, data });
  // Connects the page to the calendar service, which lives in the Node process. Calls arrive by
  // name with one argument.
  await context.exposeFunction('askPhone', async (name: keyof typeof service, argument: never) => {
    if (name === 'events') await beforeListing();
    return service[name](argument);
  });
  await context.addInitScript(() => {
    const ask = (window as unknown as { askPhone: (...call: unknown[]) => unknown }).askPhone;
    // The proxy answers any property with a function that passes on the name and the argument, so
    // the methods of the service need no list here.
    const Calendar = new Proxy({}, { get: (_, name) => (argument: unknown) => ask(name, argument) });
    Object.assign(window, {
      zarnPhone: { isNative: () => true, platform: () => 'ios', services: { Calendar } },
    });
  });
  const page = await openApp(context);
  await button(page, /Calendar & email/).click();
  await button(page, 'Connect This phone’s calendar').click();
  await panelSays(page, /calendar — Up to date/);

  await setHidden(page, true);
  // The data is sealed some time after the page is hidden, so the test polls until the title can
  // no longer be read.
  await expect.poll(() => plainText(page)).not.toContain('Harbour film');
  // Edited while the app is hidden, so that the new title can reach the booking only through the
  // sync on coming back.
  calendar.edit(calendar.only('b'), { title: 'Quay film' });
  await setHidden(page, false);
  await expect.poll(() => titleIn(page)).toBe('Quay film');
  await panelSays(page, /calendar — Up to date/);

  // Delay the list of events until after the erase. The sync must not delete the event for lack of a booking.
  beforeListing = async () => {
    await page.waitForFunction(() => !localStorage.getItem('huvo-lock'), undefined, { polling: 10 });
  };
  // This sync starts and stays held in the listing, while the following steps go through the menu
  // and erase the device.
  await button(page, /^Sync now/).click();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Menu/ }).click();
  await page.locator('#cloudBtn').click();
  await button(page, 'Erase all data on this device…').click();
  await button(page, 'Yes, erase everything').click();
  await page.getByLabel('New PIN', { exact: true }).waitFor();
  expect(calendar.only('b').title).toBe('Quay film');
  // The link to the phone's calendar must go with the rest of the data. If the held sync wrote its
  // state back after the erase, the key would show up here.
  expect(await plainText(page)).not.toContain('huvo-cal-phone');
});
