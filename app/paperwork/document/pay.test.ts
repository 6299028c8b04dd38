/*
 * Checks how stored payment methods become pay links, buttons, plain instructions and
 * bank-transfer text. Tables of inputs run through the link builder, and an empty string is the
 * expected result wherever no link may be made. Later tests take whole payment records, both the
 * list form and the older single fields, and check the order and wording of what comes out. The
 * tests share two constants and a context that none of them changes, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { epcPayload, isIban } from './bank-transfer';
import { knownCode } from './currencies';
import { amountStr, hasPay, linkFor, payLinks } from './pay-links';
import { methodsOf, payTexts, summaryOf } from './pay-methods';
import { typeOf } from './pay-types';

/**
 * There is no `code`, so each service is asked for the amount in its own currency. The reference
 * holds `$&`, which `String.replace` would expand to the matched placeholder if it were inserted
 * unencoded.
 */
const context = { amount: 1250, reference: 'INV 7/$&', payee: 'Ana & Co' };
const REFERENCE = 'INV%207%2F%24%26';
const IBAN = 'DE89370400440532013000';

// Rows that expect "" cover values with no usable username or web address. "constructor" would be
// found on a plain object, but not in the Maps that hold the services and labels.
test.each([
  ['paypal', 'ana', 'https://paypal.me/ana/1250.00USD'],
  ['venmo', '@ana', `https://venmo.com/ana?txn=pay&amount=1250.00&note=${REFERENCE}`],
  ['cashapp', ' $ana ', 'https://cash.app/$ana/1250.00'],
  ['revolut', 'ana', 'https://revolut.me/ana'],
  ['monzo', 'ana', `https://monzo.me/ana/1250.00?d=${REFERENCE}`],
  ['upi', 'ana@bank', `upi://pay?pa=ana%40bank&pn=Ana%20%26%20Co&am=1250.00&cu=INR&tn=${REFERENCE}`],
  ['stripe', 'https://buy.stripe.com/x?y=1', 'https://buy.stripe.com/x?y=1'],
  [
    'link',
    'HTTP://a.example/{AMOUNT}/{amount}?r={Reference}',
    `HTTP://a.example/1250.00/1250.00?r=${REFERENCE}`,
  ],
  ['link', 'javascript:alert(1)//https://', ''],
  ['wise', 'wise.com/pay/me/ana', ''],
  ['paypal', 'https://paypal.me/', ''],
  ['paypal', 'https://www.paypal.com/checkoutnow?token=5O1', ''],
  ['paypal', 'paypal.com/invoice/p/#ABC', ''],
  ['paypal', 'ana@example.com', ''],
  ['paypal', 'https://monzo.me/ana', ''],
  ['cashapp', 'https://cash.app/app/ABC', ''],
  ['venmo', 'https://venmo.com/code?user_id=2290&created=1', ''],
  ['revolut', 'https://revolut.me/p/AbC', ''],
  ['link', 'https://paypal.com@a.example/', 'https://a.example/'],
  ['link', 'https://', ''],
  ['upi', '  ', ''],
  ['zelle', 'ana@example.com', ''],
  ['constructor', 'https://a.example', ''],
])('%s with %j links to %j', (type, value, href) => expect(linkFor({ type, value }, context)).toBe(href));

test.each([
  ['paypal', 'ana.b'],
  ['paypal', 'ana.b/'],
  ['paypal', 'paypal.me/ana.b'],
  ['paypal', 'HTTPS://PayPal.me/ana.b/25EUR/'],
  ['paypal', 'https://www.paypal.com/paypalme/ana.b?country.x=GB&locale.x=en_GB'],
  ['paypal', 'paypalme/ana.b'],
  ['venmo', 'account.venmo.com/u/ana.b'],
  ['cashapp', 'https://cash.app/$ana.b#top'],
  ['revolut', 'revolut.me/@ana.b'],
  ['monzo', 'https://monzo.me/ana.b/12.50?d=Lunch'],
])('the %s username is found in %j', (type, value) => {
  expect(linkFor({ type, value }, { amount: 5 })).toBe(linkFor({ type, value: 'ana.b' }, { amount: 5 }));
  // Two empty links would also be equal, so this makes sure that a link was built at all.
  expect(linkFor({ type, value })).toMatch(/^https:\/\/[a-z.]+\/\$?ana\.b\b/);
});

// An empty code means an unknown currency, unlike an omitted one. Venmo and Cash App then keep the
// link but lose the amount, while PayPal keeps the amount without a code. "eur/../x" must not
// reach the path, as only three capitals are appended.
test.each([
  ['paypal', '', 'https://paypal.me/ana/5.00'],
  ['paypal', 'eur/../x', 'https://paypal.me/ana/5.00'],
  ['paypal', 'EUR', 'https://paypal.me/ana/5.00EUR'],
  ['paypal', 'INR', 'https://paypal.me/ana'],
  ['venmo', 'GBP', ''],
  ['venmo', '', 'https://venmo.com/ana?txn=pay&note='],
  ['cashapp', 'USD', 'https://cash.app/$ana/5.00'],
  ['cashapp', 'CAD', ''],
  ['cashapp', '', 'https://cash.app/$ana'],
  ['monzo', 'GBP', 'https://monzo.me/ana/5.00?d='],
  ['monzo', 'EUR', ''],
  ['upi', 'INR', 'upi://pay?pa=ana&pn=Payee&am=5.00&cu=INR&tn='],
  ['upi', 'GBP', ''],
  ['upi', '', 'upi://pay?pa=ana&pn=Payee&cu=INR&tn='],
])(
  '%s is asked for an amount in %j only if it can take it, and left out if it can’t pay it at all',
  (type, code, href) => {
    expect(linkFor({ type, value: 'ana' }, { amount: 5, code })).toBe(href);
  },
);

test.each([
  ['Pay with PayPal', 'https://paypal.com@evil.example/', 'Pay online', 'evil.example'],
  ['Pay with PayPal', 'https://paypal.com.evil.example', 'Pay online', 'paypal.com.evil.example'],
  ['Pay with PayPal', 'https://www.paypal.com/ncp/payment/1', 'Pay with PayPal', ''],
  ['Card or PayPal', 'https://buy.stripe.com/1', 'Pay online', 'buy.stripe.com'],
  ['Otherwise by card', 'https://buy.stripe.com/1', 'Otherwise by card', 'buy.stripe.com'],
  ['', 'https://wise.com/pay/me/ana', 'Pay with Wise', ''],
  ['', 'https://evil.example/wise.com', 'Pay online', 'evil.example'],
])('a button labelled %j that leads to %s', (label, value, shown, host) => {
  // The type "wise" passes a typed link through, so any host can be tried. It also supplies "Pay
  // with Wise" for an empty label, and that default is checked against the host too.
  expect(payLinks({ methods: [{ type: 'wise', value, label }] }, {})).toMatchObject([{ label: shown, host }]);
});

test('amounts for payment services have two decimals and no grouping', () => {
  expect([1234567.5, 1.005, '12', 'x'].map(amountStr)).toEqual(['1234567.50', '1.01', '12.00', '0.00']);
});

test('each method gives a button, plain lines or nothing, in order', () => {
  const pay = {
    methods: [
      { type: 'bank', accountName: ' Ana ', iban: '', bic: '12-34-56' },
      { type: 'stripe', value: 'https://a.example', label: ' Visa ' },
      { type: 'zelle', value: '' },
      { type: 'interac', value: 'ana@example.com' },
      { type: 'upi', value: 'ana@bank' },
      { type: 'link', value: 'https://b.example' },
      { type: 'other', value: 'Cheque\nor cash' },
      { type: 'future', value: 'x' },
    ],
    payment: ' Thank you ',
  };
  // The reference ends in half a surrogate pair, on which a bare `encodeURIComponent` throws. The
  // array match also checks the length, so the other five methods must give no button.
  expect(payLinks(pay, { reference: 'cut \ud83c' })).toMatchObject([
    { id: 'stripe', label: 'Visa', qr: '' },
    { label: 'Pay with UPI', qr: 'Scan with any UPI app', href: expect.stringContaining('&pn=Payee&') },
    { label: 'Pay online' },
  ]);
  // The blank IBAN and the blank Zelle value leave no line, and the free text comes last.
  expect(payTexts(pay)).toEqual([
    'Account name: Ana',
    'BIC / SWIFT / sort code: 12-34-56',
    'Interac e-Transfer to ana@example.com',
    'Cheque\nor cash',
    'Thank you',
  ]);
  expect(pay.methods.slice(0, 2).map(summaryOf)).toEqual(['Ana · 12-34-56', 'Visa · https://a.example']);
  expect(typeOf('future').name).toBe('Other instructions');
});

test('the older single fields count only until a list is stored', () => {
  const older = { bic: 'X', upi: 'a@b', payLink: 'https://a.example', payLinkLabel: 'Card', venmo: ' ' };
  // A null list counts as never stored. The order is fixed by `methodsOf`, not by the record, and
  // the blank Venmo name is skipped.
  expect(methodsOf({ ...older, paypalMe: 'ana', payMethods: null })).toMatchObject([
    { type: 'paypal', value: 'ana' },
    { type: 'link', label: 'Card' },
    { type: 'upi' },
    { type: 'bank', bic: 'X' },
  ]);
  // An empty list does count as stored, so the older fields stay ignored.
  expect([hasPay(older), hasPay({ ...older, payMethods: [] })]).toEqual([true, false]);
  expect([hasPay({ upi: 'a@b' }, 'INR'), hasPay({ upi: 'a@b' }, 'GBP')]).toEqual([true, false]);
});

// "r" finds nothing because signs are matched in their exact case and "R" is not a currency code.
test.each([
  ['kr', 'SEK'],
  [' eur ', 'EUR'],
  ['ca$', 'CAD'],
  ['zł ', 'PLN'],
  ['r', ''],
  ['kr.', ''],
  ['₪', ''],
  ['constructor', ''],
])('the sign %j means %j', (sign, code) => expect(knownCode(sign)).toBe(code));

// The fourth row is the first with its last two digits swapped, which the IBAN check digits
// reveal.
test.each([
  ['gb82 west 1234 5698 7654 32', true],
  ['NO9386011117947', true],
  ['LC55HEMM000100010012001200023015', true],
  ['GB82WEST12345698765423', false],
  ['12345678', false],
])('%s is an IBAN: %s', (text, valid) => expect(isIban(text)).toBe(valid));

// The expected texts are the output of Python's segno (`helpers._make_epc_qr_data`, UTF-8) for the same transfers.
test.each([
  [
    { accountName: 'Zoë Müller Filme', iban: 'de89 3704 0044 0532 0130 00', bic: 'coba de ff xxx' },
    { amount: 1250.75, reference: 'INV-0007' },
    'BCD\n002\n1\nSCT\nCOBADEFFXXX\nZoë Müller Filme\nDE89370400440532013000\nEUR1250.75\n\n\nINV-0007',
  ],
  [
    { iban: 'FR1420041010050500013M02606', bic: '123456789' },
    { amount: 0.01, reference: ' 2026/12 ' },
    'BCD\n002\n1\nSCT\n\nPayee\nFR1420041010050500013M02606\nEUR0.01\n\n\n2026/12',
  ],
])('the bank-transfer text matches another writer of the format', (bank, transfer, text) => {
  // The same account must give the same text from a list and, below, from the older fields.
  expect(epcPayload({ methods: [{ type: 'bank', ...bank }] }, { ...transfer, code: 'EUR' })).toBe(text);
  expect(epcPayload(bank, { ...transfer, code: 'EUR' })).toBe(text);
});

test('the bank-transfer text keeps its lines in place, and has no amount in other currencies', () => {
  // The line break must become a space, or the number after it would move to the account's line.
  // The text before the emoji is 69 UTF-16 units long, so a plain cut at 70 would split the emoji.
  const accountName = `Ana\r\nGB82WEST12345698765432${'x'.repeat(43)}🎬`;
  const lines = epcPayload(
    { accountName, iban: IBAN },
    { amount: 5, code: 'GBP', reference: 'r'.repeat(200) },
  );
  // The first five lines, up to the BIC, are skipped. The amount's line stays, though empty,
  // because readers find each field by its position.
  expect(lines.split('\n').slice(5)).toEqual([
    `Ana GB82WEST12345698765432${'x'.repeat(43)}`,
    IBAN,
    '',
    '',
    '',
    'r'.repeat(140),
  ]);
  expect(epcPayload({ iban: '12345678' }, context)).toBe('');
});
