import { expect, test, vi } from 'vitest';
import { addDays, todayISO } from '../../core/base/dates';
import { blank, type Booking } from '../../core/store/model';
import { billedName, billTo, snapshot } from './client-copy';
import { docFor, storeJob } from './fixtures/job';
import { mailtoFor } from './mail';

vi.setSystemTime('2026-06-17T12:00');

const stakeholders = [
  { name: 'Carl', role: 'Client', email: 'carl@x.example' },
  { name: ' PIA ', role: 'Producer · Old Films', email: 'pia@x.example' },
  { name: 'Mine', phone: '123' },
];
const link = { ref: 'r', contacts: ['carl', 'pia'] };
const producer = { name: 'Pia', business: 'Pia Films' };
const sent = { client: 'Acme' };

test.each<[string, Partial<Booking>, string, string, number[]]>([
  ['the user’s own booking', {}, 'Acme', 'Acme', [0, 1, 2]],
  ['one without a client', { client: '' }, 'Carl', '', [0, 1, 2]],
  ['a link', { shared: { ...link, producer, sent } }, 'Pia Films', 'Pia Films', [1, 2]],
  [
    'a link without a business',
    { shared: { ...link, producer: { name: 'Pia' }, sent } },
    'Pia',
    'Pia',
    [1, 2],
  ],
  [
    'a link whose client was changed',
    { client: 'New', shared: { ...link, producer, sent } },
    'New',
    'New',
    [1, 2],
  ],
  ['a link without a producer', { shared: { ...link, sent } }, 'Mine', 'Mine', [2]],
  ['an older link', { shared: link }, 'Old Films', 'Old Films', [1, 2]],
  ['a link with nobody to bill', { stakeholders: [], shared: { ...link, sent } }, '—', '', []],
])('the addressee of %s', (_, fields, head, listed, contacts) => {
  const booking = storeJob({ stakeholders, ...fields });
  expect(billTo(booking)).toEqual({ head, contacts: contacts.map(index => stakeholders[index]) });
  expect(billedName(booking)).toBe(listed);
});

test('the client’s copy holds nothing private', () => {
  const doc = docFor(100, {
    due: '2026-07-01',
    until: '2026-08-01',
    sentAt: 777,
    lines: [{ id: 'secret', desc: 'Filming', qty: 1, price: 100, src: 'secret', sq: 777 }],
    payments: [{ id: 'secret', date: '2026-06-11', amount: 10, method: 'transfer', note: 'secret' }],
  });
  const booking = storeJob(
    {
      notes: 'secret',
      budget: { lines: [{ id: 'secret' }] },
      invoice: doc,
      quote: { ...doc, calc: 0 },
      stakeholders: [{ role: 'Unnamed' }, ...stakeholders, { name: 'secret' }],
    },
    {
      profile: { ...blank().profile, name: 'Zoe', business: 'Northlight', currency: '€' },
      billing: { paypalMe: 'zoe', dayRate: 777, updatedAt: 0 },
    },
  );
  const invoice = snapshot(booking, 'invoice');
  expect(JSON.stringify(invoice)).not.toMatch(/secret|777|until/);
  expect(invoice).toMatchObject({
    calc: 2,
    from: ['Northlight', 'Zoe'],
    to: ['Acme', 'Carl · Client · carl@x.example', expect.stringContaining('PIA'), 'Mine · 123'],
    payments: [{ method: 'Bank transfer' }],
    code: 'EUR',
    pay: { methods: [{ type: 'paypal', value: 'zoe' }] },
  });
  expect(JSON.stringify(snapshot(booking, 'quote'))).not.toMatch(/"calc"|"due"|paypal/);
});

const mailParts = (href: string) => Object.fromEntries(new URL(href).searchParams);

test('the e-mail keeps its characters and recipients, and a long one goes through the clipboard', () => {
  const booking = storeJob({ title: 'A+B & C', stakeholders, invoice: docFor(100, { deposit: 40 }) });
  const { href, longBody } = mailtoFor(booking, 'invoice', 'LINK');
  expect([href.split('?')[0], href.includes('+'), longBody]).toEqual([
    'mailto:carl@x.example,pia@x.example',
    false,
    undefined,
  ]);
  const { subject, body = '' } = mailParts(href);
  expect(subject).toBe('Invoice INV-0001 — A+B & C');
  expect(body).toMatch(
    /^Hi,\n\nHere is invoice INV-0001 for A\+B & C: \$100\.00 \(balance due \$60\.00\)\.\n\nView it and pay here:\nLINK\n\nINVOICE [^]*\n\nThanks,\nZarn$/,
  );

  const longLink = 'x'.repeat(1700);
  const long = mailtoFor(booking, 'invoice', longLink);
  expect(long.href.length).toBeLessThan(1700);
  expect(long.longBody).toBe(body.replace('LINK', longLink));
});

test('the e-mail for a void invoice says so, and asks for nothing', () => {
  const terms = 'Payment within 14 days of the invoice date.';
  const invoice = docFor(100, { status: 'Void', deposit: 40, due: '2026-07-01', notes: terms });
  const { body } = mailParts(mailtoFor(storeJob({ invoice }), 'invoice', 'LINK').href);
  expect(body).toMatch(
    /^Hi,\n\nInvoice INV-0001 for Wedding is void\. There is nothing to pay\.\n\nView it here:\nLINK/,
  );
  expect(body).not.toMatch(/due|balance|within/i);
  const replaced = storeJob({ invoice: { ...invoice, notes: 'Replaced by INV-0002' } });
  expect(snapshot(replaced, 'invoice').notes).toBe('Replaced by INV-0002');
});

test.each([
  [addDays(todayISO(), -1), /\(\$100\.00\) was due on .+\. The balance of \$60\.00 is still open\./],
  [todayISO(), /\) is due on /],
  ['', /\) is due\. The balance/],
])('the reminder for an invoice due on "%s"', (due, wording) => {
  const booking = storeJob({ invoice: docFor(100, { deposit: 40, due }) });
  expect(mailParts(mailtoFor(booking, 'invoice', 'LINK', 'remind').href).body).toMatch(wording);
});
