/*
 * Opens the public pages as a recipient would, with the document packed into the link's fragment,
 * and checks what is shown, saved, copied and printed. packed makes the fragment, and open loads
 * it on a phone and returns once the page has settled on either a paper or an alert. The tests
 * then read the text, parse the downloaded files or run axe on that page. Besides good links they
 * try links that are empty, cut short, of another kind or full of markup. Every test makes its own
 * device, so none depends on another.
 */
import { readFileSync } from 'node:fs';
import { deflateRawSync } from 'node:zlib';
import axe from 'axe-core';
import ICAL from 'ical.js';
import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { INVOICE } from '../app/paperwork/document/fixtures/invoice';
import { SENT_CONTACT, SENT_CREW, SENT_GEAR } from '../app/sharing/documents/fixtures/sent';
import { UNCONFIRMED_SENDER } from '../app/sharing/documents/notices';
import { device, goTo, newWindow, openApp, PHONE } from './app';

/**
 * Raw deflate has no header, and base64url has no characters that a fragment would need escaped.
 * The leading "1." stays outside the compressed part.
 */
const packed = (doc: unknown): string => `1.${deflateRawSync(JSON.stringify(doc)).toString('base64url')}`;

async function open(path: string): Promise<Page> {
  // This zone is behind UTC: a date such as 2031-06-10, read as midnight UTC, would show as 9 June
  // here, so a slip by a day makes the expected dates fail.
  const options = { viewport: PHONE, timezoneId: 'America/Los_Angeles' };
  const page = await openApp(
    await device({ ...options, permissions: ['clipboard-read', 'clipboard-write'] }),
    path,
  );
  await page.locator('.paper, [role="alert"]').waitFor();
  return page;
}

const texts = (page: Page, selector: string): Promise<string[]> => page.locator(selector).allTextContents();

async function save(page: Page, name: RegExp): Promise<{ name: string; content: ICAL.Component }> {
  // The wait for the download is set up first, so the download can't start unheard. Parsing also
  // checks the file, as broken iCalendar or vCard text makes ICAL throw.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name }).click(),
  ]);
  const content = new ICAL.Component(ICAL.parse(readFileSync(await file.path(), 'utf8')) as []);
  return { name: file.suggestedFilename(), content };
}

async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() => (globalThis as unknown as { axe: typeof axe }).axe.run());
  expect(violations.map(({ id }) => id)).toEqual([]);
}

test('a crew member reads the shoot, saves it to a calendar and prints it', async () => {
  const page = await open(`crew.html#${packed(SENT_CREW)}`);
  expect(await page.title()).toMatch(/^Spring campaign — Tue,? 10 Jun$/);
  expect((await page.locator('.general').boundingBox())?.y).toBeLessThan(600);
  expect(await texts(page, 'section:has(.schedule) :is(h3, .free)')).toEqual([
    expect.stringContaining('9 June'),
    'Pre-light',
    expect.stringContaining('10 June'),
    'Crew call',
  ]);
  // Text of neighbouring elements is joined without a space, hence "DuskVan leaves".
  expect(await texts(page, '.sb-ext-night td')).toEqual([
    '7',
    'EXT Quay — DuskVan leavesOwner, Pilot',
    '1 3/8 pg',
  ]);
  const ben = page.locator('tr', { hasText: 'Ben Okafor' });
  expect(await ben.textContent()).toContain('ask Sam');
  expect(await ben.getByRole('link').getAttribute('href')).toBe('tel:07700900201');
  expect(await page.locator('footer').innerText()).toContain(UNCONFIRMED_SENDER);
  expect(await page.locator('.btn.primary').getAttribute('href')).toBe(`index.html#add=${packed(SENT_CREW)}`);
  await expectAccessible(page);

  await page.getByRole('button', { name: 'Copy link' }).press('Enter');
  await page.getByText('Link copied.').waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(page.url());

  const { name, content } = await save(page, /Add to calendar/);
  expect(name).toBe('spring-campaign.ics');
  expect(content.getFirstSubcomponent('vevent')?.getFirstPropertyValue('description')).toContain(page.url());

  await page.emulateMedia({ media: 'print' });
  await page.getByText('Producer: Mara Lind · Lind Films · 07700 900100').waitFor();
  expect(await page.locator('#bar:visible, footer:visible').count()).toBe(0);

  // Only the fragment differs, which doesn't load a page by itself.
  await page.goto(
    `${inject('app')}crew.html#${packed({ kind: 'crew', date: '2031-06-10', schedule: [{ item: 'Go' }] })}`,
  );
  // The wait makes sure that the new fragment has been drawn. This document has no title, so the
  // heading falls back to "Shoot", and sections without content are left out.
  await page.getByRole('heading', { name: 'Shoot', exact: true }).waitFor();
  expect(await texts(page, 'h2, h3')).toEqual(['Schedule']);
});

test('a workmate reads an equipment list', async () => {
  // v comes after the spread, so it wins over a v in the fixture and makes the page report a newer
  // version.
  const page = await open(`shared.html#${packed({ ...SENT_GEAR, v: 2 })}`);
  expect(await texts(page, '.sub, h2, .name, .val, .more, .notes')).toEqual([
    '4 items · worth £301.50 · from Mara Lind · Lind Films',
    'Lighting',
    'Panel × 3',
    '£100.50 each',
    'Serial number P-1 · Kept: Van · Bought 1 January 2030 · Warranty until 1 January 2032 · Service every 1 month · Firmware 4.1',
    'Dented',
    'Other',
    'Sandbag',
    'Kit',
    'Panel × 2, Sandbag',
    'Red case',
  ]);
  expect(await page.locator('.note').last().textContent()).toContain('newer version of Zarn');
  await expectAccessible(page);
});

test('the card on the Me page reaches another phone’s contacts', async () => {
  // Takes out the two fields that belong to the sent document, so the rest can serve as a stored
  // profile.
  const { v: _v, kind: _kind, ...profile } = SENT_CONTACT;
  const me = await openApp(await device({ viewport: PHONE, data: { profile } }));
  await goTo(me, 'me');
  await me.getByRole('img', { name: 'QR code that opens the contact card of Mara Lind' }).waitFor();
  const own = await save(me, /Share contact/);
  await me.getByRole('button', { name: /My card’s link/ }).press('Enter');
  const link = await me.locator('textarea:focus').inputValue();

  const page = await open(link.replace(inject('app'), ''));
  expect(await texts(page, '.avatar, .sub, dd a')).toEqual([
    'ML',
    'Director · Lind Films',
    '07700 900100',
    'mara@a.example',
    'lind.example',
  ]);
  await expectAccessible(page);
  // The owner's file and the one made from the link must agree in name and phone number.
  for (const { name, content } of [own, await save(page, /Save to my contacts/)])
    expect([name, content.getFirstPropertyValue('tel')]).toEqual(['Mara_Lind.vcf', '07700 900100']);

  await me.keyboard.press('Escape');
  await me.getByRole('button', { name: /Edit in Settings/ }).click();
  await me.locator('details[data-s="Profile"][open]').waitFor();
});

test.each([
  ['crew.html', SENT_CREW],
  ['shared.html', SENT_CONTACT],
  ['shared.html', SENT_GEAR],
])('markup stays text, and long words stay on the page: %s %#', async (path, doc) => {
  // Has no space in it, so it can't wrap between words: with its 80 letters it would widen a page
  // that doesn't break long words.
  const hostile = `<img/src=x/onerror=alert(1)>${'w'.repeat(80)}`;
  // Swaps each string at any depth, except kind, which decides what is shown, and date, which has
  // to stay a date. Numbers are kept.
  const json = JSON.stringify(doc, (key, value: unknown) =>
    typeof value === 'string' && key !== 'kind' && key !== 'date' ? hostile : value,
  );
  const page = await open(`${path}#${packed(JSON.parse(json))}`);
  expect(await texts(page, 'h1')).toEqual([hostile]);
  expect(await page.locator('img').count()).toBe(0);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(PHONE.width);
});

test.each(['crew.html', 'shared.html', 'invoice.html'])(
  'without JavaScript, %s shows only why it is empty',
  async path => {
    const page = await newWindow(await device({ javaScriptEnabled: false }));
    await page.goto(inject('app') + path);
    // The pattern allows no line break, so nothing else may be on the page.
    expect(await page.locator('body').innerText()).toMatch(/^This page needs JavaScript\.[^\n]*$/);
  },
);

test.each([
  ['crew.html', SENT_CONTACT, 'shared.html'],
  ['shared.html', SENT_CREW, 'crew.html'],
  ['crew.html', INVOICE, 'invoice.html'],
])('%s passes another kind of link on, without a history entry %#', async (from, doc, to) => {
  const page = await open(`${from}#${packed(doc)}`);
  expect(page.url()).toBe(`${inject('app')}${to}#${packed(doc)}`);
  // The page before the first one is blank. Had the redirect added an entry, going back would land
  // on the first page instead.
  await page.goBack();
  expect(page.url()).toBe('about:blank');
});

test.each([
  ['crew.html', /no shoot info in it.*Ask the producer/],
  [`crew.html#${packed(SENT_CREW).slice(0, 60)}`, /It is incomplete or damaged.*Ask the producer/],
  ['shared.html', /There is nothing in it/],
  [`shared.html#${packed({ kind: 'venue' })}`, /does not know/],
])('%s ends in a sentence', async (path, message) => {
  const page = await open(path);
  expect(await page.getByRole('alert').textContent()).toMatch(message);
  // A link without a readable document offers no buttons.
  expect(await page.locator('#bar').innerHTML()).toBe('');
});
