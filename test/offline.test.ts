/*
 * Checks what the app can still do once a first visit has stored it and the server is gone. Both
 * tests start a site of their own, visit it while it is up, and then change `down` or `fault` to
 * decide how it answers from then on. The first walks through the app and its separate pages
 * offline. The second checks the opposite limit: which answers must come from the server and never
 * from a stored copy.
 */
import { deflateRawSync } from 'node:zlib';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import '../app/core/ui/hooks';
import { todayISO } from '../app/core/base/dates';
import type { SectionId } from '../app/core/ui/section';
import { INVOICE } from '../app/paperwork/document/fixtures/invoice';
import { SENT_CONTACT, SENT_CREW } from '../app/sharing/documents/fixtures/sent';
import { goTo, openApp } from './app';
import { serveSite, visit } from './site';

const data = {
  bookings: [
    {
      id: 'b',
      title: 'Harbour film',
      date: todayISO(),
      invoice: { number: 'INV-7', lines: [{ id: 'l', desc: 'Filming', qty: 1, price: 600 }] },
    },
  ],
  profile: { name: 'Ana Ruiz' },
};

const SECTIONS: [SectionId, heading: string][] = [
  ['bookings', 'Bookings'],
  ['crew', 'Crew'],
  ['gear', 'Equipment'],
  ['venues', 'Venues'],
  ['insurance', 'Insurance'],
  ['me', 'Me'],
  ['field', 'Field tools'],
  ['tcnotes', 'Timecode notes'],
  ['settings', 'Settings'],
];

const press = (page: Page, name: string | RegExp): Promise<void> =>
  page.getByRole('button', { name, exact: true }).click();

test('after one visit, everything but the readers of PDFs and pictures works without the server', async () => {
  const site = await serveSite();
  const context = await visit(site, { data });
  // Set only after the visit has finished, because the visit is what fills the store that the rest
  // of the test lives on.
  site.down = true;
  const page = await openApp(context, site.app);
  for (const [id, heading] of SECTIONS) {
    await goTo(page, id);
    await page.getByRole('heading', { name: heading, level: 1 }).waitFor();
  }
  await goTo(page, 'me');
  await page.getByRole('img', { name: 'QR code' }).locator('svg').waitFor();

  await goTo(page, 'bookings');
  await page.keyboard.press('/');
  // Lower case on purpose of the check: the search has to find "INV-7" whatever the case.
  await page.locator('#searchInput').fill('inv-7');
  await page.locator('.search-row', { hasText: 'Invoice INV-7' }).click();
  await Promise.all([page.waitForEvent('download'), press(page, '📄 Save PDF')]);
  await press(page, '‹ Booking');
  await press(page, /^🎬 Stripboard & shot list/);
  await press(page, '📄 Scenes from a script');
  // A plain text script needs no PDF or picture reader, and those are not available offline.
  await page.getByLabel('Script file').setInputFiles({
    name: 'harbour.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('INT. KITCHEN - DAY\n\nAna waits.\n'),
  });
  await page.getByText('KITCHEN').first().waitFor();
  // Close the import, and start the board's tutorial.
  await page.keyboard.press('Escape');
  await page.evaluate(() => window.huvoHelp?.());
  await page.locator('.tour-card h2').waitFor();

  for (const [path, doc] of [
    ['crew.html', SENT_CREW],
    ['shared.html', SENT_CONTACT],
    ['invoice.html', INVOICE],
  ] as const) {
    // The document travels in the fragment as deflated JSON in base64url. Browsers do not send
    // fragments to a server, so the page can unpack it with no connection.
    const link = `${site.app}${path}#1.${deflateRawSync(JSON.stringify(doc)).toString('base64url')}`;
    await (await openApp(context, link)).locator('.paper').first().waitFor();
  }
  await (await openApp(context, `${site.app}terms.html`)).getByRole('heading', { level: 1 }).waitFor();
});

test('the worker keeps no copies of other files at its address, and leads lost visitors to the app', async () => {
  const site = await serveSite();
  const context = await visit(site, { data });
  let version = 0;
  // Returning true means the request was dealt with here, and false leaves it to the site.
  site.fault = (path, response) => {
    if (path === 'dav/zarn.json') response.end(`${++version}`);
    else if (path === 'newer.html') response.end('<title>Newer</title>');
    else return false;
    return true;
  };
  const page = await openApp(context, `${site.app}terms.html`);
  // The user's WebDAV server can be here, and an old copy would overwrite newer data.
  const synced = (): Promise<string> =>
    page.evaluate(() =>
      fetch('dav/zarn.json').then(
        response => response.text(),
        () => 'no connection',
      ),
    );
  // The counter rises with each request that reaches the server, so a stored answer would show up
  // as a repeated "1".
  expect([await synced(), await synced()]).toEqual(['1', '2']);
  await page.goto(`${site.app}newer.html`);
  expect(await page.title()).toBe('Newer');

  site.down = true;
  await page.goto(`${site.app}terms.html`);
  // The server has already answered this path twice, so a kept copy would return "2" here instead
  // of failing.
  expect(await synced()).toBe('no connection');
  // An unknown page beside the app shows the app at the address asked for, while one in a
  // subfolder is sent to the app's own address.
  for (const [path, leadsTo] of [
    ['newer.html', 'newer.html'],
    ['crew/lost.html', ''],
  ] as const) {
    await page.goto(site.app + path);
    expect([await page.title(), page.url()]).toEqual(['Zarn', site.app + leadsTo]);
  }

  // A connection on which no answer arrives.
  site.down = false;
  // Claiming each request without ending its response leaves the browser waiting. The app must
  // still open, and its update check must come to a result.
  site.fault = () => true;
  await page.goto(site.app);
  await goTo(page, 'settings');
  // `attached` is enough, because the message may be in the page without being visible.
  await page.getByText(/^(Up to date|Could not check)/).waitFor({ state: 'attached' });
});
