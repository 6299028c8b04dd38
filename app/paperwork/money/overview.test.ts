import { expect, test, vi } from 'vitest';
import { addDays, todayISO } from '../../core/base/dates';
import type { Booking, MoneyDocument } from '../../core/store/model';
import { docFor } from './fixtures/job';
import { invoicesCsv, moneySums, type MoneySums } from './overview';

vi.setSystemTime('2026-06-17T12:00');

const withInvoice = (invoice: MoneyDocument): Booking => ({ id: 'a', date: '2026-01-01', invoice });
const yesterday = addDays(todayISO(), -1);

test.each<[string, MoneyDocument, Partial<MoneySums>]>([
  ['an overdue invoice', { due: yesterday, deposit: 200 }, { unpaid: 1000, overdue: 1000, paid: 200 }],
  ['one due today', { due: todayISO() }, { unpaid: 1200 }],
  ['a draft', { status: 'Draft', due: yesterday }, {}],
  ['a void one', { status: 'Void', due: yesterday }, {}],
  ['an older one that was only marked paid', { status: 'Paid' }, { paid: 1200 }],
  [
    'one from last year that was paid off in this one',
    {
      status: 'Paid',
      date: '2025-12-20',
      deposit: 200,
      payments: [
        { id: 'a', date: '2025-12-31', amount: 100 },
        { id: 'b', date: '2026-01-01', amount: '400' },
      ],
      paidAt: new Date(2026, 1, 1).getTime(),
    },
    { paid: 900 },
  ],
])('the sums of %s', (_, fields, sums) => {
  expect(moneySums([withInvoice(docFor(1200, fields))], '2026')).toEqual({
    unpaid: 0,
    overdue: 0,
    quoted: 0,
    paid: 0,
    ...sums,
  });
});

test('only quotes that await an answer count, with their tax', () => {
  const bookings = ['Draft', 'Sent', 'Accepted', 'Declined'].map(status => ({
    id: status,
    date: '2026-01-01',
    quote: docFor(100, { status, taxRate: 20 }),
  }));
  expect(moneySums(bookings, '2026').quoted).toBe(120);
});

test('the spreadsheet is sorted by number, runs no formula, and keeps a negative amount a number', () => {
  const csv = invoicesCsv([
    withInvoice(docFor(10, { number: 'B' })),
    { id: 'none', date: '2026-01-01' },
    { ...withInvoice(docFor(-5, { number: '=SUM(A1)' })), title: '@"x"', client: '+1' },
  ]);
  expect(csv.split('\r\n')).toEqual([
    expect.stringMatching(/^\uFEFF"Number",.*"Paid on"$/),
    `"'=SUM(A1)","2026-06-10","","'+1","'@""x""","-5.00","0.00","-5.00","0.00","0.00","Sent",""`,
    expect.stringMatching(/^"B"/),
  ]);
});

test.each([
  ['America/Los_Angeles', 'Pacific/Auckland'],
  ['Pacific/Auckland', 'America/Los_Angeles'],
])('an invoice settled in %s was paid on the same day for a user who is now in %s', (zone, later) => {
  vi.stubEnv('TZ', zone);
  const payments = [{ id: 'a', date: '2026-01-01', amount: 10 }];
  const invoice = docFor(10, { status: 'Paid', payments, paidAt: new Date(2026, 0, 1).getTime() });
  vi.stubEnv('TZ', later);
  expect(invoicesCsv([withInvoice(invoice)])).toMatch(/"Paid","2026-01-01"\s*$/);
  vi.unstubAllEnvs();
});
