/*
 * Renders one fixture invoice, with a few fields changed per test, as the page element, PDF blocks
 * and plain text, and checks that the three agree on figures, sections and wording. Other tests
 * send a snapshot through `readSnapshot` and compare the page before and after, or decode the QR
 * codes once their promises settle. The last group covers amounts, dates and currency codes on
 * their own.
 */
import { expect, test } from 'vitest';
import { fmtDate } from '../../core/base/dates';
import { withLatinDigits } from '../../core/base/text';
import { readCode } from '../../qr/fixtures/read-code';
import { qrSvg } from '../../qr/svg';
import { payContext } from './content';
import { INVOICE } from './fixtures/invoice';
import { fmt, fmtPrice, latinFormats } from './format';
import { pdfBlocks } from './pdf';
import { readSnapshot } from './read-snapshot';
import { renderDoc } from './render';
import type { Snapshot } from './snapshot';
import { docText } from './text';

/**
 * Matches come in document order, and an empty element gives an empty string, so a blank cell
 * keeps its place in the list.
 */
const texts = (root: Element, selector: string): string[] =>
  [...root.querySelectorAll(selector)].map(element => element.textContent);

// The figures follow from the rows: 9.5 × 45.526 is 432.497, shown as £432.50. With £1,600.00 that
// makes £2,032.50, and 20% tax of £406.50 makes £2,439.00. Taking off the £900.00 paid leaves
// £1,539.00.
test('the plain text', () => {
  expect(docText(INVOICE)).toBe(`INVOICE INV/0007 — Spring campaign
From: Northlight Films · Zoë Müller · +44 7700 900123 · zoe@northlight.example
To: Harbour Coffee, Sam Reed · Marketing · sam@harbour.example
Date: ${fmtDate('2026-11-21')} · Due: ${fmtDate('2026-12-05')}

Shoot days — Spring campaign  2 day × £800.00 = £1,600.00
Editing  9.5 hour × £45.526 = £432.50
Hero film (90 s)  1 each × £0.00 = £0.00

Subtotal: £2,032.50
VAT 20%: £406.50
Total: £2,439.00
Paid so far: £900.00 · Balance due: £1,539.00

Payment within 14 days of the invoice date.

How to pay:
Pay with PayPal: https://paypal.me/northlight/1539.00GBP
Account name: Northlight Films
IBAN / account: GB82 WEST 1234 5698 7654 32
Please quote INV/0007 as the reference.`);
});

test('the page and the PDF show the same lines and totals', () => {
  // A price of zero is blank in the table, though its amount is still £0.00. The plain text prints
  // both.
  const rows = [
    ['Shoot days — Spring campaign', '2', 'day', '£800.00', '£1,600.00'],
    ['Editing', '9.5', 'hour', '£45.526', '£432.50'],
    ['Hero film (90 s)', '1', 'each', '', '£0.00'],
  ];
  // The deposit and the payment have a row each here, while the plain text adds them up as
  // £900.00.
  const totals = [
    ['Subtotal', '£2,032.50'],
    ['VAT 20%', '£406.50'],
    ['Total', '£2,439.00'],
    ['Already paid', '-£400.00'],
    [`Paid ${fmtDate('2026-11-24')} · Bank transfer`, '-£500.00'],
    ['Balance due', '£1,539.00'],
  ];
  const page = renderDoc(INVOICE);
  expect(texts(page, 'td')).toEqual(rows.flat());
  expect(texts(page, '.money-totals .cs-kv > *')).toEqual(totals.flat());
  expect(texts(page, '.pay-ref')).toEqual([
    `Balance due £1,539.00 by ${fmtDate('2026-12-05')} · please quote INV/0007 as the reference.`,
  ]);
  const blocks = pdfBlocks(INVOICE);
  expect(blocks.find(({ type }) => type === 'table')).toMatchObject({ rows });
  expect(blocks.flatMap(block => (block.type === 'kv' ? [[block.k, block.v]] : []))).toEqual(totals);
});

// The headings are those after the sender, the recipient and the booking. The last value is the
// second emphasised total, the balance, and is undefined where there must be no such row. The void
// invoice with a deposit of 2439 covers the full total, yet must not thank the client for paying.
test.each<[string, Partial<Snapshot>, string[], string | undefined]>([
  ['a draft invoice', { status: 'Draft' }, ['Terms', 'How to pay'], '£1,539.00'],
  ['a quote', { kind: 'quote' }, ['Notes'], undefined],
  ['a void invoice', { status: 'Void' }, ['Terms'], undefined],
  ['a void invoice that was paid', { status: 'Void', deposit: 2439 }, ['Terms'], undefined],
  ['an invoice marked paid', { status: 'Paid' }, ['Terms', 'Payment'], '£0.00'],
  ['an invoice without ways to pay', { pay: undefined }, ['Terms'], '£1,539.00'],
  ['an empty invoice', { lines: [], deposit: '', payments: [], notes: '' }, [], undefined],
])('%s has the right sections in every format', (_, fields, headings, balance) => {
  const doc = { ...INVOICE, ...fields };
  const page = renderDoc(doc);
  // Pay buttons and the PayPal address must come and go with the "How to pay" heading, so one
  // expectation drives the checks on both the page and the text.
  const asksForMoney = headings.includes('How to pay');
  expect(texts(page, '.cs-sec h4')).toEqual(headings);
  expect(texts(page, '.total b')[1]).toBe(balance);
  expect(!!page.querySelector('.pay-btn')).toBe(asksForMoney);
  expect(docText(doc).includes('paypal.me')).toBe(asksForMoney);
  expect(docText(doc).includes('Paid, thank you.')).toBe(headings.includes('Payment'));
  // `pdfBlocks` starts with three headings, "From", "To" and the booking's title, which the page
  // doesn't mark up as `.cs-sec`.
  expect(
    pdfBlocks(doc)
      .flatMap(block => (block.type === 'heading' ? block.text : []))
      .slice(3),
  ).toEqual(headings);
});

test('a void invoice says so in every format, and asks for nothing', () => {
  const doc: Snapshot = { ...INVOICE, status: 'Void', notes: '' };
  for (const shown of [renderDoc(doc).textContent, docText(doc), JSON.stringify(pdfBlocks(doc))]) {
    expect(shown).toContain('This invoice is void. There is nothing to pay.');
    // The word "paid" isn't banned, because the plain text can still state what was paid on a void
    // invoice.
    expect(shown).not.toMatch(/Due|Balance|paypal|IBAN/i);
  }
});

test('the rows of a part-paid invoice add up after "Paid in full"', () => {
  const page = renderDoc({ ...INVOICE, status: 'Paid' });
  // The first two figures, subtotal and tax, are skipped. Marking the invoice as paid adds a row
  // for the £1,539.00 that no payment accounts for: 2,439 − 400 − 500 − 1,539 = 0.
  expect(texts(page, '.money-totals b').slice(2)).toEqual([
    '£2,439.00',
    '-£400.00',
    '-£500.00',
    '-£1,539.00',
    '£0.00',
  ]);
});

test('missing fields are left blank in every format', () => {
  const doc: Snapshot = { kind: 'invoice', lines: [{}], payments: [{ amount: 1 }] };
  const page = renderDoc(doc);
  expect(texts(page, '.cs-brand, .money-parties h4 + div')).toEqual(['Zarn', '—']);
  expect(page.textContent + docText(doc) + JSON.stringify(pdfBlocks(doc))).not.toMatch(/undefined|null|NaN/);
});

test.each([
  ['EUR', 'BCD\n002\n1\nSCT\n\nNorthlight Films\nGB82WEST12345698765432\nEUR1539.00\n\n\nINV/0007'],
  ['INR', 'upi://pay?pa=zoe%40bank&pn=Northlight%20Films&am=1539.00&cu=INR&tn=INV%2F0007'],
])('the code for %s is complete once `pending` settles, and another decoder reads it', async (code, text) => {
  // Both cases offer the same ways to pay, so the currency code alone decides which payload must
  // be among the codes.
  const methods = [{ type: 'upi', value: 'zoe@bank' }, ...(INVOICE.pay?.methods ?? [])];
  const pending: Promise<unknown>[] = [];
  const page = renderDoc({ ...INVOICE, code, pay: { methods } }, { qr: qrSvg, pending });
  // The boxes have no markup until these promises settle, so reading them earlier would find
  // nothing to decode.
  await Promise.all(pending);
  const codes = await Promise.all([...page.querySelectorAll('.qr-box')].map(box => readCode(box.innerHTML)));
  expect(codes.map(read => read?.text)).toContain(text);
});

test('a code that fails is left out, and the instructions stay', async () => {
  const pending: Promise<unknown>[] = [];
  const page = renderDoc(INVOICE, { qr: () => Promise.reject(new Error('offline')), pending });
  await Promise.all(pending);
  // Comparing with a page rendered without `qr` proves that neither an empty box nor its caption
  // is left behind.
  expect(page.outerHTML).toBe(renderDoc(INVOICE).outerHTML);
  expect(page.textContent).toContain('GB82 WEST');
});

// Before version 2 the sign outweighs the stored code: "CA$" gives CAD although the link says USD,
// and "₪" gives an empty code. Version 2 keeps the stored code.
test.each([
  [1, 'CA$', 'CAD'],
  [undefined, '₪', ''],
  [1, undefined, 'USD'],
  [2, '₪', 'USD'],
])('a version %s link in %s that says USD pays in %j', (v, currency, code) => {
  expect(payContext({ kind: 'invoice', v, currency, code: 'USD' }).code).toBe(code);
});

test('amounts', () => {
  // Text that isn't a number counts as zero, and an amount that rounds to zero must lose its minus
  // sign.
  expect([fmt(-1234.5, '£'), fmt('x'), fmt(-0.001)]).toEqual(['-£1,234.50', '$0.00', '$0.00']);
  // A unit price keeps a third decimal when it has one, but not the rounding noise of 0.1 + 0.2.
  expect([fmtPrice(-0.725), fmtPrice(1800), fmtPrice(0.1 + 0.2)]).toEqual(['-$0.725', '$1,800.00', '$0.30']);
});

// The first three locales normally write their own digits, so their PDF formats must switch to
// Latin ones. German already uses Latin digits and keeps its own separators and date style.
test.each([
  ['ar-EG', '$1,234.50', '21 Nov 2026'],
  ['fa-IR', '$1,234.50', '21 Nov 2026'],
  ['bn-BD', '$1,234.50', '21 Nov 2026'],
  ['de-DE', '$1.234,50', '21. Nov. 2026'],
])('a PDF made in %s writes %s and %s', (locale, amount, date) => {
  const formats = latinFormats(locale);
  expect([formats.amount(1234.5), formats.date('2026-11-21')]).toEqual([amount, date]);
  expect(withLatinDigits(`Day ${(1234567890).toLocaleString(locale, { useGrouping: false })}`)).toBe(
    'Day 1234567890',
  );
});

test.each<[string, Snapshot]>([
  ['a current link', INVOICE],
  ['an older link', { ...INVOICE, v: undefined, calc: undefined, pay: { venmo: 'zoe', iban: '123' } }],
])('%s renders exactly what the sender saw', (_, doc) => {
  // The trip through JSON drops undefined fields, as a link would, so the reader has to cope with
  // their absence.
  const received = readSnapshot(JSON.parse(JSON.stringify(doc)));
  expect(renderDoc(received).outerHTML).toBe(renderDoc(doc).outerHTML);
});

test('a link can’t disguise a name or an address with direction characters', () => {
  // The samples hold invisible direction controls, and the title ends in half of a surrogate pair.
  // Each must be removed without touching the text around it, so the title keeps its trailing
  // space.
  const pay = { methods: [{ type: 'link', label: 'Pay \u202eLAPYAP', value: 'https://a.example/\u2066x' }] };
  const received = readSnapshot({ ...INVOICE, from: ['Ana\u202e ziuR\u202c'], title: 'Half \ud83c', pay });
  expect(received).toMatchObject({ from: ['Ana ziuR'], title: 'Half ' });
  expect(renderDoc(received).outerHTML).not.toMatch(/[\p{Bidi_Control}\p{Surrogate}]/u);
});
