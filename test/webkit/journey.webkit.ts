/** What an iPhone user does first, in WebKit. The screenshots in .cache/webkit/ are for a person to look at. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, inject, onTestFinished, test } from 'vitest';
import { readIcs } from '../../app/calendars/fixtures/read-ics';
import '../../app/core/ui/hooks';
import { pack } from '../../app/formats/packed-link';
import { SENT_CREW } from '../../app/sharing/documents/fixtures/sent';
import { turnCards } from '../turn-cards';
import { launchWebKit } from './driver';
import { PIN } from './new-user';

/**
 * Resolved from this file's folder, so the place doesn't depend on where the tests are started.
 */
const SHOTS = resolve(import.meta.dirname, '../../.cache/webkit');

/**
 * Matches part of the text, on buttons and on the summaries of folds. Anything inside an inert
 * element is passed over, such as a page behind an open dialog. The words go between double
 * quotes, so they can't contain one.
 */
const button = (words: string): string =>
  `//*[self::button or self::summary][contains(., "${words}")][not(ancestor::*[@inert])]`;
const NEXT_CARD = '//*[contains(@class, "tour-card")]//button[@type="submit"]';
const heading = (words: string): string => `//h1[contains(., "${words}")]`;

// One long journey on one set of stored data, so the order of the steps matters. The booking made
// first is used for the calendar link, the call sheet and the invoice, and the note written in the
// log is what the search finds later.
test('a new user agrees, sets a PIN, saves a booking and finds it after a reload', async () => {
  mkdirSync(SHOTS, { recursive: true });
  const browser = await launchWebKit();
  onTestFinished(() => browser.close());
  // Takes a picture once the page is still, then fails if the page has recorded an error. The
  // picture's name is the message, so a failure tells which step it belongs to.
  const shoot = async (name: string): Promise<void> => {
    await browser.run(async () => {
      // An endless animation never finishes, and waiting for it would hang the test.
      const finite = document
        .getAnimations()
        .filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
      // A cancelled animation rejects its promise. `allSettled` accepts that, where `Promise.all`
      // would fail the picture.
      await Promise.allSettled(finite.map(({ finished }) => finished));
    });
    writeFileSync(resolve(SHOTS, `${name}.png`), await browser.screenshot());
    expect(await browser.run(() => window.__zarnErrors), name).toEqual([]);
  };
  const unlock = async (): Promise<void> => {
    for (const digit of PIN) await browser.click(`//*[@data-entry="${digit}"]`);
  };

  await browser.resize({ width: 430, height: 930 });
  await browser.open(inject('app'));
  await browser.click('//input[@type="checkbox"]');
  await shoot('terms');
  await browser.click('//*[contains(@class, "terms-gate")]//button[contains(@class, "primary")]');
  // The PIN is asked for twice. XPath counts from 1, and the parentheses make it count through the
  // whole page and not within each parent.
  for (const place of [1, 2]) await browser.type(`(//*[contains(@class, "lock")]//input)[${place}]`, PIN);
  await shoot('pin-setup');
  await browser.click(button('Save the PIN and continue'));

  // The set-up cards in the order they must appear. Each title is awaited before the next tap, so
  // a missing or moved card stops the test.
  const cards = [
    'Welcome to Zarn',
    'Your PIN',
    'The Rolodex',
    'What is in the deck',
    'You',
    'How clients reach you',
    'Your website',
    'Where they live',
    'Your calendar',
    'Two sample people',
    'Removing someone',
  ];
  const inSetUp = (words: string): string => `//*[@class="tour"]//button[contains(., "${words}")]`;
  // Compares the whole title, because a partial match for "You" would also accept "Your PIN".
  const isOn = (title: string): Promise<unknown> => browser.waitFor(`//*[@id="tourTitle"][. = "${title}"]`);
  for (const [place, title] of cards.entries()) {
    await isOn(title);
    if (title === 'You') await browser.type('//*[@class="tour"]//input', 'Mara Voss');
    // Places count from 0 and pictures from 1: the first card gives `set-up-1` and the eleventh
    // `set-up-11`. The card after the samples are removed becomes `set-up-12`.
    await shoot(`set-up-${place + 1}`);
    await browser.click(inSetUp('Next'));
  }
  await isOn('Keep the samples?');
  // Goes one card back and forward again, to see that the walkthrough keeps its place.
  await browser.click(inSetUp('Back'));
  await isOn('Removing someone');
  await browser.click(inSetUp('Next'));
  await browser.click(inSetUp('Remove the samples'));
  await browser.waitFor('//p[. = "The samples have been removed."]');
  await shoot('set-up-12');
  await browser.click(inSetUp('Done'));
  await browser.run(() => window.huvoGo?.('bookings'));

  await browser.click(button('+ New'));
  // The curly apostrophe takes a character outside ASCII through the form, the headings and the
  // stored data.
  await browser.type('//*[@role="dialog"]//input[@data-key="title"]', 'Mara’s film');
  await shoot('booking-form');
  await browser.click('//*[@role="dialog"]//button[. = "Save"]');
  await browser.waitFor(heading('Mara’s film'));
  await shoot('booking');
  await browser.click(button('Add to calendar'));
  // The check stops at "Mara", so it doesn't depend on how the link encodes the apostrophe and the
  // space.
  await browser.waitFor('//a[. = "Google Calendar"][contains(@href, "text=Mara")]');
  await shoot('add-to-calendar');
  await browser.click('//*[@role="dialog"]//button[@aria-label="Close"]');

  await browser.click(button('Call sheet'));
  await browser.click(button('Edit sheet'));
  await browser.click(button('Add line'));
  await browser.type('//input[@placeholder="What happens"]', 'First shot');
  await shoot('call-sheet-editor');
  await browser.click(button('Done'));
  await browser.waitFor('//td[. = "First shot"]');
  await shoot('call-sheet');
  await browser.click('//*[contains(@class, "back-btn")]');

  await browser.click(button('Workflow, budget, quote & invoice'));
  await browser.waitFor('//*[@id="bk-money"]');
  await shoot('work-fold');
  // The parentheses pick the second button of the whole section. Without them, `[2]` would mean
  // the second button within its own parent.
  await browser.click('(//*[@id="bk-money"]//button)[2]');
  await browser.click(button('From the booking'));
  await browser.type('//*[@role="dialog"]//input[starts-with(@aria-label, "Price")]', '649.99');
  await shoot('invoice-form');
  await browser.click('//*[@role="dialog"]//button[. = "Save"]');
  await browser.waitFor('//*[contains(@class, "status-line")][contains(., "649.99")]');
  await shoot('invoice');
  await browser.click(button('Link for the client'));
  await browser.waitFor('//textarea[@class="link-box"]');
  // The client's link is read from the box and opened in the same browser, which leaves the app.
  await browser.open(
    await browser.run(() => document.querySelector<HTMLTextAreaElement>('.link-box')!.value),
  );
  await browser.waitFor('//*[@class="tag"][contains(., "649.99 due")]');
  // Written directly and not through `shoot`, so the app's error list isn't consulted on the
  // client's page.
  writeFileSync(resolve(SHOTS, 'client-invoice.png'), await browser.screenshot());

  // Loading the app anew must bring up the lock. The booking's button after the PIN then shows
  // that it was stored and can be read again.
  await browser.open(inject('app'));
  await browser.waitFor('//*[@data-entry="1"]');
  await shoot('lock');
  await unlock();
  await browser.waitFor(button('Mara’s film'));

  await browser.run(() => window.huvoGo?.('gear'));
  await browser.click(button('Import…'));
  await browser.type('//*[@role="dialog"]//textarea', '2x Aputure 600d');
  await browser.click(button('Use the pasted list'));
  // The pasted line asks for two of the same thing, yet it counts as 1 item.
  await browser.waitFor(button('Add 1 item'));
  await shoot('import');
  await browser.click(button('Add 1 item'));
  await browser.waitFor(button('Undo'));
  await shoot('imported');
  await browser.click(button('Undo'));
  // This button offers the first item, so its return shows that undoing emptied the list.
  await browser.waitFor(button('Add first item'));

  await browser.click(button('Add from a link'));
  await browser.waitFor('//*[@role="dialog"]//textarea');
  // `pack` runs in Node and its result is passed in as an argument, since the page can't see this
  // module. The link is set in one go and not typed key by key.
  await browser.run(
    link => void (document.querySelector<HTMLTextAreaElement>('.sheet textarea')!.value = link),
    await pack(SENT_CREW),
  );
  await browser.click(button('Show what it holds'));
  await browser.waitFor(button('Add to my Bookings'));
  await shoot('link-preview');
  await browser.click(button('Add to my Bookings'));
  await browser.waitFor(heading(SENT_CREW.title));

  await browser.run(() => window.huvoGo?.('tcnotes'));
  await browser.click(button('New log'));
  await browser.type('//*[@role="dialog"]//input[@data-key="title"]', 'Mara’s film, A cam');
  await browser.click('//*[@role="dialog"]//button[. = "Save"]');
  await browser.click(button('Sync'));
  await browser.type('//input[@aria-label="Timecode shown on the camera"]', '10203004');
  await shoot('timecode-sync');
  await browser.click('//*[contains(@class, "row-edit")]//button[. = "Sync"]');
  await browser.type('//textarea[@aria-label="New note"]', 'That one, with the light through the window');
  await browser.click(button('Add note'));
  await browser.waitFor('//*[@role="listitem"]//textarea');
  await shoot('timecode-log');

  await browser.click('//*[@id="menuBtn"]');
  await browser.click(button('Tutorial for this page'));
  await browser.click(NEXT_CARD);
  await shoot('tutorial');
  // `turnCards` runs inside the page and returns what it saw of the tutorial. One of the cards
  // must have this title and have been placed.
  expect(await browser.run(turnCards)).toContainEqual({ title: 'Take a note', placed: true });

  // Leaves the log first, so that the search has to lead back to it. "window" is a word in the
  // note written above.
  await browser.run(() => window.huvoGo?.('bookings'));
  await browser.click('//*[@id="searchBtn"]');
  await browser.type('//*[@id="searchInput"]', 'window');
  await browser.waitFor('//*[contains(@class, "search-row")]//mark');
  await shoot('search');
  await browser.click('//*[contains(@class, "search-row")]');
  await browser.waitFor('//*[@role="listitem"]//textarea');

  await browser.run(async () => {
    // Answers yes to any question the page asks through `confirm`. A native dialog would hold up
    // the driver's next commands.
    window.confirm = () => true;
    await window.huvoGo?.('settings');
  });
  await browser.click(button('Storage, sync & backups'));
  await browser.click(button('Load sample data'));

  // WebDriver can't route requests, so a WebDAV folder in memory answers them.
  await browser.run(() => {
    // Maps each address to the last body sent there. A GET for an address that was never written
    // gives 404, and after a write it gives 200 with that body. Any other method counts as a
    // write. The map belongs to this page load, so opening the app again would lose both the files
    // and the replaced `fetch`.
    const files = new Map<unknown, BodyInit | null | undefined>();
    const realFetch = fetch;
    window.fetch = async (url, request) => {
      if (typeof url !== 'string' || !url.startsWith('https://dav.example/')) return realFetch(url, request);
      if (request?.method !== 'GET') files.set(url, request?.body);
      return new Response(files.get(url), { status: files.has(url) ? 200 : 404 });
    };
  });
  await browser.click(button('More ways to keep a copy'));
  await browser.type('//label[contains(., "Folder address")]//input', 'dav.example/Zarn');
  await browser.type('//input[@placeholder="Username"]', 'mara');
  await shoot('storage-choices');
  await browser.click('//*[@data-fk="connect:webdav"]');
  await browser.waitFor('//*[@id="menuBtn"][@data-state="synced"]');
  await shoot('storage-linked');

  await browser.click('//*[@data-s="Calendar & email"]/summary');
  await browser.click('//label[contains(., "Publish the feed")]');
  // Reads the published file back through the replaced `fetch`. The method must be spelled out: a
  // call without one would count as a write and overwrite the feed with nothing.
  const feed = (): Promise<string> =>
    browser.run(async () =>
      (await fetch('https://dav.example/Zarn/zarn-bookings.ics', { method: 'GET' })).text(),
    );
  // The feed is written some time after the box is ticked, so it's read again until a sample
  // booking turns up in it.
  await expect
    .poll(async () => readIcs(await feed()).map(({ summary }) => summary))
    .toContainEqual(expect.stringMatching(/^Bakehouse brand film/));
  await shoot('calendars');

  const sections = await browser.run(() => document.querySelectorAll('#rolodex [role=tab]').length);
  // With no tabs found, the loop below would do nothing and the test would still pass.
  expect(sections).toBeGreaterThan(0);
  // Visits the sections by number, from the last down to 0, and names each picture after the page
  // the app reports.
  for (let place = sections - 1; place >= 0; place--) {
    await browser.run(target => window.huvoGo?.(target), place);
    await browser.waitFor('//*[@id="page"]//h1');
    await shoot(`section-${await browser.run(() => window.huvoPage?.())}`);
  }
});
