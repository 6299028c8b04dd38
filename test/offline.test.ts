import { deflateRawSync } from 'node:zlib';
import type { Page } from 'playwright';
import { test } from 'vitest';
import { todayISO } from '../app/core/base/dates';
import type { SectionId } from '../app/core/ui/section';
import { INVOICE } from '../app/paperwork/document/fixtures/invoice';
import { SENT_CONTACT, SENT_CREW } from '../app/sharing/documents/fixtures/sent';
import { goTo, openApp } from './app';
import { serveSite, visit } from './site';

const data = {
  bookings: [{ id: 'b', title: 'Harbour film', date: todayISO() }],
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
  site.down = true;
  const page = await openApp(context, site.app);
  for (const [id, heading] of SECTIONS) {
    await goTo(page, id);
    await page.getByRole('heading', { name: heading, level: 1 }).waitFor();
  }
  await goTo(page, 'me');
  await page.getByRole('img', { name: 'QR code' }).locator('svg').waitFor();

  await goTo(page, 'bookings');
  await press(page, /^Harbour film/);
  await press(page, /^🎬 Stripboard & shot list/);
  await press(page, '📄 Scenes from a script');
  await page.getByLabel('Script file').setInputFiles({
    name: 'harbour.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('INT. KITCHEN - DAY\n\nAna waits.\n'),
  });
  await page.getByText('KITCHEN').first().waitFor();

  for (const [path, doc] of [
    ['crew.html', SENT_CREW],
    ['shared.html', SENT_CONTACT],
    ['invoice.html', INVOICE],
  ] as const) {
    const link = `${site.app}${path}#1.${deflateRawSync(JSON.stringify(doc)).toString('base64url')}`;
    await (await openApp(context, link)).locator('.paper').first().waitFor();
  }
  await (await openApp(context, `${site.app}terms.html`)).getByRole('heading', { level: 1 }).waitFor();
});
