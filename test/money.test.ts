/*
 * Drives the app in a browser from the billing settings to the CSV export and checks that the same
 * sums come out at each stop. The first test is one long chain: typed rates price the quote, the
 * quote fills the invoice, and a part payment leaves a balance that is then looked for on the
 * page, in files, in copied text and behind the client's link. Each stage builds on the state the
 * earlier ones saved, so their order matters. Two shorter tests start from a stored invoice
 * instead.
 */
import axe from 'axe-core';
import { readFileSync } from 'node:fs';
import type { Download, Locator, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { addDays, todayISO } from '../app/core/base/dates';
import { device, goTo, newWindow, openApp, PHONE, stored, tabTo } from './app';
import { pdfPages } from './pdf';
import { toasted } from './toasts';

const today = todayISO();

/**
 * The rate has three decimals on purpose of the sums below: 20 × 33.335 is 666.70, while a rate
 * rounded to 33.34 first would give 666.80. The last test reuses the booking with an invoice
 * added, but without the profile, so its amounts are in dollars.
 */
const DATA = {
  profile: { name: 'Zoe Hart', business: 'Northlight Films', email: 'zoe@northlight.example', currency: '£' },
  crew: [{ id: 'ana', name: 'Ana Lopez', role: 'Gaffer', rate: 33.335, rateUnit: 'hour' }],
  bookings: [
    {
      id: 'gala',
      title: 'Spring Gala!',
      client: 'Acme & Sons',
      date: today,
      endDate: addDays(today, 1),
      status: 'Quoted',
      crew: ['ana'],
      stakeholders: [{ name: 'Max Roe', role: 'Events', email: 'max@acme.example' }],
    },
  ],
};

/**
 * `exact` makes a string match the whole name, so "Record" does not also find "💳 Record a
 * payment". It has no effect on a regular expression.
 */
const button = (within: Page | Locator, name: string | RegExp): Locator =>
  within.getByRole('button', { name, exact: true });

const statusLine = async (page: Page): Promise<string> =>
  (await page.locator('.status-line').textContent()) ?? '';

async function download(page: Page, name: string | RegExp): Promise<Download> {
  // The wait is set up before the click, so a download that starts at once is not missed.
  const [file] = await Promise.all([page.waitForEvent('download'), button(page, name).click()]);
  return file;
}

async function expectAccessible(page: Page): Promise<void> {
  // Evaluating the library's source defines the global `axe` that the next call runs inside the
  // page.
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (globalThis as unknown as { axe: typeof axe }).axe.run('#page > *, .sheet'),
  );
  // Comparing strings instead of a count makes a failure name the broken rule and show its first
  // element.
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
  // Content wider than the window gives a positive difference, so this also fails when the page
  // scrolls sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)).toBeLessThanOrEqual(0);
}

/** Types each text and presses Tab, then waits for the re-render that a saved setting causes. */
async function typeAcross(page: Page, texts: string[]): Promise<void> {
  for (const text of texts) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
    // The timeout lets tasks that the key press has already queued run first. Only then is the
    // redraw hook asked for, and a page without the hook does not wait further.
    await page.evaluate(() => new Promise(resolve => setTimeout(resolve)).then(() => window.huvoRedrawn?.()));
  }
}

/**
 * Without an amount, the form's own suggestion stands. The first test relies on this to settle
 * exactly what is left.
 */
async function pay(page: Page, amount?: string): Promise<void> {
  await button(page, '💳 Record a payment').click();
  if (amount) await page.getByLabel('Amount (£)').fill(amount);
  await button(page, 'Record').click();
}

test('from the first rate to the accountant’s spreadsheet, every format shows the same sums', async () => {
  const context = await device({
    viewport: PHONE,
    data: DATA,
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  const page = await openApp(context);
  const clipboard = (): Promise<string> => page.evaluate(() => navigator.clipboard.readText());

  // Billing settings. What is typed after a Tab must replace the next input's value, although a save re-rendered it.
  await goTo(page, 'settings');
  await page.locator('[data-s="Quotes & invoices"] > summary').click();
  await page.getByLabel('Day rate (£)').click();
  // The entries follow the tab order of the inputs, so a setting added between them shifts the
  // values after it. The stored object checked below shows where each number has to land.
  await typeAcross(page, ['649.99', '55', '', '', 'GST', '17.5', '', '', '', '41', '45']);
  await button(page, '+ Add a way to pay').click();
  await button(page, /^PayPal/).click();
  await page.getByLabel('PayPal.Me username').fill('paypal.me/northlight');
  await button(page, 'Add').click();
  await toasted(page, 'PayPal added');
  expect((await stored(page)).billing).toMatchObject({
    dayRate: 649.99,
    hourRate: 55,
    taxRate: 17.5,
    nextInvoice: 41,
    validDays: 45,
  });
  await expectAccessible(page);

  // The quote: 2 × 649.99 + 20 × 33.335 - 50 = 1,916.68, and 335.42 of tax.
  await goTo(page, 'bookings');
  // Several buttons can carry the booking's title, and Playwright refuses to click a locator that
  // matches more than one.
  await button(page, /Spring Gala!/)
    .last()
    .click();
  await page.locator('#bk-work > summary').click();
  await page.locator('#bk-money').getByRole('button').first().click();
  await button(page, /From the booking/).click();
  await button(page.getByRole('dialog'), '+ Add').click();
  // The discount is a line with a negative price, so it lowers the taxed amount: 17.5% of 1,916.68
  // is 335.419, which rounds to 335.42.
  await typeAcross(page, ['Discount', '1', '', '-50']);
  expect(await page.locator('.form-summary').textContent()).toBe('Total £2,252.10');
  await expectAccessible(page);
  await button(page, 'Save').click();
  await toasted(page, 'Quote saved');
  // The button that opened the form is gone, so its counterpart has the focus.
  await expect.poll(() => page.locator(':focus').allTextContents()).toEqual(['＋ Lines from the booking']);

  // The quote is sent by keyboard alone. The button disappears when pressed, and the poll below
  // expects the focus on the new status instead of lost.
  await tabTo(page, button(page, 'Mark as sent'));
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator(':focus').textContent()).toMatch(/^Sent .* · £2,252\.10$/);
  await button(page, '✅ Accepted').click();
  await toasted(page, 'Quote marked accepted');

  // The invoice. A double tap must not reach "Paid in full", which takes the button's place.
  await page.getByRole('tab', { name: 'Invoice' }).click();
  await button(page, /From the quote/).click();
  await button(page, 'Save').click();
  // The lines came over with the quote, so asking for the booking's lines again must not bill them
  // twice.
  await button(page, /Lines from the booking/).click();
  await toasted(page, 'Nothing new to add');
  await button(page, 'Mark as sent').dblclick({ delay: 30 });
  // 2,252.10 - 1,000.05 leaves 1,252.05, the balance that the remaining formats have to repeat.
  await pay(page, '1000.05');
  await toasted(page, 'Payment recorded · balance £1,252.05');
  expect(await statusLine(page)).toMatch(/^Sent .* · part paid · £2,252\.10 · balance £1,252\.05$/);
  await expectAccessible(page);

  // Net, tax, total, paid and balance, in that order. `[^]*` also crosses line breaks, so one
  // pattern fits the page, the PDF's text, the HTML and the clipboard.
  const SUMS = /£1,916\.68[^]*£335\.42[^]*£2,252\.10[^]*£1,000\.05[^]*£1,252\.05/;
  expect(await page.locator('.money-totals').textContent()).toMatch(SUMS);
  const pdf = await download(page, '📄 Save PDF');
  // The name joins the number, 41 padded to four digits, with the booking's title in lower case
  // and without its exclamation mark.
  expect(pdf.suggestedFilename()).toBe('invoice-inv-0041-spring-gala.pdf');
  expect(pdfPages(readFileSync(await pdf.path()))[0]).toMatch(SUMS);
  const webPage = await download(page, '💾 Web page');
  expect(webPage.suggestedFilename()).toBe('invoice-inv-0041.html');
  const html = readFileSync(await webPage.path(), 'utf8');
  expect(html).toMatch(SUMS);
  // On the smallest phone, the saved page shows every amount without scrolling, and the parties stack.
  const saved = await newWindow(await device({ viewport: { width: 320, height: 568 } }));
  await saved.setContent(html);
  expect(await saved.evaluate(() => document.documentElement.scrollWidth)).toBe(320);
  // Side by side in a window of 320 pixels, two equal parties could have at most 160 each.
  expect((await saved.locator('.money-parties > :last-child').boundingBox())?.width).toBeGreaterThan(280);
  await button(page, 'Copy text').click();
  // The clipboard is written asynchronously, so it is polled until the sums appear.
  await expect.poll(clipboard).toMatch(SUMS);

  // The client opens the link on a device that has never seen the app.
  await button(page, '🔗 Link for the client').click();
  await page.locator('.link-code svg').waitFor();
  await expectAccessible(page);
  await button(page, '📋 Copy link').click();
  await toasted(page, 'Link copied');
  const link = await clipboard();
  await page.keyboard.press('Escape');
  // This device has none of the sender's data, so the sums can come only from the link. The app's
  // address is cut off to leave the path that is opened.
  const client = await openApp(await device({ agreed: false }), link.replace(inject('app'), ''));
  expect(await client.locator('.money-totals').textContent()).toMatch(SUMS);
  // The link asks for the balance and not the total, without a thousands separator, and with the
  // currency sign turned into its code. The username typed as "paypal.me/northlight" has lost its
  // prefix.
  expect(await client.locator('.pay-btn').getAttribute('href')).toBe(
    'https://paypal.me/northlight/1252.05GBP',
  );

  // Starts from an open invoice, goes back through two levels to the list, and opens the money
  // sheet. The texts come in page order: four figures, then a pill for each document.
  const overview = async (): Promise<string[]> => {
    await button(page, /Booking$/).click();
    for (let level = 0; level < 2; level++) await page.locator('.back-btn').click();
    await button(page, /Money/).click();
    await page.locator('.money-overview').waitFor();
    return page.locator('.money-overview :is(.stats b, .pill)').allTextContents();
  };
  expect(await overview()).toEqual([
    '£1,252.05',
    '£0.00',
    '£0.00',
    '£1,000.05',
    'Q Accepted £2,252.10',
    'Inv Sent (part paid) £2,252.10',
  ]);
  await expectAccessible(page);

  await button(page.getByRole('dialog'), /Spring Gala!/).click();
  await page.getByRole('tab', { name: 'Invoice ✓' }).click();
  await pay(page);
  await toasted(page, 'Paid in full 🎉');
  // Once the balance is zero, recording a payment and sending a reminder make no sense, so a
  // single action is left.
  expect(await page.locator('.pay-actions > *').allTextContents()).toEqual(['🔗 Link for the client']);
  expect((await overview()).slice(0, 4)).toEqual(['£0.00', '£0.00', '£0.00', '£2,252.10']);

  const csv = await download(page, /Invoices \(CSV\)/);
  expect(csv.suggestedFilename()).toBe(`zarn-invoices-${today}.csv`);
  // Index 1 skips the header row. Amounts have no currency sign or thousands separator here, and
  // the due date is 14 days after the invoice's.
  expect(readFileSync(await csv.path(), 'utf8').split('\r\n')[1]).toBe(
    `"INV-0041","${today}","${addDays(today, 14)}","Acme & Sons","Spring Gala!","1916.68","335.42","2252.10","2252.10","0.00","Paid","${today}"`,
  );
  const { billing, bookings } = await stored(page);
  expect(billing).toMatchObject({ nextQuote: 2, nextInvoice: 42 });
  // Sending the quote, sending the invoice and paying it ticked these checks. Keys keep their
  // insertion order, so the sequence is tested too.
  expect(Object.keys(bookings?.[0]?.checks ?? {})).toEqual([
    'quoted:quote-estimate-sent',
    'delivered:final-invoice-sent',
    'delivered:paid',
  ]);
});

test('on an Arabic device, a PDF of Latin text has no missing characters', async () => {
  const invoice = { number: 'INV-1', date: '2026-11-21', lines: [{ qty: 1, price: 1090 }] };
  const bookings = [{ id: 'gala', title: 'Spring Gala!', date: '2026-11-02', invoice }];
  const page = await openApp(await device({ locale: 'ar-EG', data: { bookings } }));
  await button(page, /Money/).click();
  await button(page.getByRole('dialog'), /Spring Gala!/).click();
  const pdf = await download(page, '📄 Save PDF');
  // `[^?]*` allows no question mark between the first date and the amount, so a character replaced
  // by one fails the test. The pattern also demands Latin digits and English months despite the
  // device's locale.
  expect(pdfPages(readFileSync(await pdf.path()))[0]).toMatch(/21 Nov 2026[^?]*\b2 Nov 2026[^?]*\$1,090\.00/);
});

test('an overdue invoice is mentioned at the start, and its reminder opens the mail app', async () => {
  const invoice = {
    number: 'INV-1',
    status: 'Sent',
    due: addDays(today, -1),
    lines: [{ qty: 1, price: 90 }],
  };
  const page = await openApp(await device({ data: { bookings: [{ ...DATA.bookings[0], invoice }] } }));
  await toasted(page, '1 invoice is overdue ($90.00). Bookings → Money → Send a reminder.');
  await button(page, /Money/).click();
  await button(page.getByRole('dialog'), /Spring Gala!/).click();
  const [mail] = await Promise.all([
    page.waitForRequest(request => request.url().startsWith('mailto:')),
    button(page, '⏰ Send a reminder').click(),
  ]);
  // The address is decoded so that the pattern can be written as plain text. The recipient is the
  // booking's stakeholder, and the body has to end up containing a link that carries the invoice
  // after `#1.`.
  expect(decodeURIComponent(mail.url())).toMatch(
    /^mailto:max@acme\.example\?subject=Reminder: invoice INV-1 — \$90\.00 due [^]*was due on[^]*invoice\.html#1\./,
  );
});
