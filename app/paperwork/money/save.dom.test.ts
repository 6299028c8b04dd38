/*
 * Checks what storing, paying and deleting a quote or invoice does to its number, status, dates,
 * arithmetic and payments, and what the user is told. Tests put a job into the real store with
 * `storeJob`, act through the same functions as the app, then read the result back with `job()`,
 * `nextNumber` or `toasts()`. Steps within a test build on each other, because each save starts
 * from what the previous one stored. The last tests cover the defaults of a new document and the
 * daily reminder about overdue invoices.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { toasts } from '../../../test/dom';
import { addDays, parseISO, todayISO } from '../../core/base/dates';
import { db } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import type { Billing, MoneyDocument } from '../../core/store/model';
import { docFor, job, storeJob } from './fixtures/job';
import { totals } from './figures';
import { newDocument } from './form';
import { moneyNudge } from './nudge';
import { nextNumber } from './numbers';
import { addPayment, removePayment } from './payments';
import { deleteDoc, saveDoc, setDocStatus } from './save';

beforeEach(() => document.body.replaceChildren());

// The next number is the higher of the setting and one past the highest number in use. An unusable
// setting such as 'x' is passed over, and 'INV-12b' still counts as 12, giving 13. 'INV-2026-0005'
// and numbers with another prefix don't count. Four digits are a minimum width, so 9999 is
// followed by 10000.
test.each<[Partial<Billing>, string[], string]>([
  [{}, [], 'INV-0001'],
  [{ nextInvoice: 13 }, ['INV-0007'], 'INV-0013'],
  [{ nextInvoice: 'x' }, ['INV-12b', 'INV-PRACTICE', 'OLD-99'], 'INV-0013'],
  [{}, ['INV-2026-0005'], 'INV-0001'],
  [{}, ['INV-9999'], 'INV-10000'],
  [{ invoicePrefix: 'A-', nextInvoice: 13 }, ['INV-0050'], 'A-0013'],
])('with %j and the numbers %j, the next invoice is %s', (settings, numbers, expected) => {
  const bookings = numbers.map(number => ({ id: number, date: '2026-01-01', invoice: { number } }));
  storeJob({}, { bookings, billing: { ...settings, updatedAt: 0 } });
  // The quote number is checked in every row because invoices must not move the quote sequence.
  expect([nextNumber('invoice'), nextNumber('quote')]).toEqual([expected, 'Q-0001']);
});

// `saveDoc` marks a number as used unless the document is a draft, so a deleted draft frees 14
// while a sent or void invoice leaves 15 as the next. A number with a letter at its end, such as
// 'INV-14b', leaves no trace once its document is gone.
test.each([
  ['INV-0014', 'Draft', 'INV-0001'],
  ['INV-0014', 'Sent', 'INV-0015'],
  ['INV-0014', 'Void', 'INV-0015'],
  ['INV-14b', 'Sent', 'INV-0001'],
])('after %s is saved as %s and deleted, the next number is %s', (number, status, next) => {
  storeJob();
  saveDoc('job', 'invoice', { number, status });
  deleteDoc('job', 'invoice');
  expect([job().invoice, nextNumber('invoice')]).toEqual([undefined, next]);
});

// A sent document keeps its arithmetic even when its price changes, since the client has seen the
// totals. A draft moves to the newest only when a quantity, price, tax rate or deposit changes.
// The wording row passes '1' as text, which must compare equal to the stored amount.
test.each<[string, MoneyDocument, number | undefined]>([
  ['a sent document’s price changes', { lines: docFor(2).lines }, undefined],
  [
    'a draft’s wording changes',
    { status: 'Draft', lines: [{ id: 'a', desc: 'New', qty: '1', price: '1' }] },
    undefined,
  ],
  ['a draft’s price changes', { status: 'Draft', lines: docFor(2).lines }, 2],
  ['a draft’s tax changes', { status: 'Draft', taxRate: 5 }, 2],
])('the older arithmetic, when %s', (_, change, calc) => {
  const invoice = docFor(1, { calc: undefined });
  storeJob({ invoice });
  saveDoc('job', 'invoice', { ...invoice, ...change });
  expect(job().invoice?.calc).toBe(calc);
});

// Going from Paid back to Sent clears `paidAt` but keeps `sentAt`, and Draft clears both. The
// ticks stay throughout, because a save only ever sets them and Draft has none to set.
test('dates follow the status, and ticks are never taken back', () => {
  storeJob({ invoice: docFor(1, { status: 'Draft' }), quote: docFor(1, { sentAt: 5 }) });
  const after = (status: string) => {
    setDocStatus('job', 'invoice', status);
    return [!!job().invoice?.sentAt, !!job().invoice?.paidAt];
  };
  expect(['Sent', 'Paid', 'Sent', 'Draft'].map(after)).toEqual([
    [true, false],
    [true, true],
    [true, false],
    [false, false],
  ]);
  expect(Object.keys(job().checks ?? {})).toEqual(['delivered:final-invoice-sent', 'delivered:paid']);
  // Accepted comes first so that the stored status isn't Sent when Sent is saved. The save then
  // has to fill in `sentAt`, and must keep the existing 5 rather than take the current time.
  for (const status of ['Accepted', 'Sent']) setDocStatus('job', 'quote', status);
  expect(job().quote).toMatchObject({ sentAt: 5, acceptedAt: expect.any(Number) });
});

// `saveDoc` has to stop before it marks the number as used, or INV-0001 would be lost to an
// invoice that was never stored.
test('a save for a deleted booking spends no number and says so', () => {
  storeJob();
  remove('bookings', 'job');
  expect(saveDoc('job', 'invoice', docFor(1))).toBe(false);
  expect([db.bookings, nextNumber('invoice'), toasts()]).toEqual([
    [],
    'INV-0001',
    ['That booking has been removed'],
  ]);
});

// Zero is a real answer for the due date, meaning payment on receipt, but not for a quote's
// validity, which falls back to 30 days. Empty settings give 14 and 30. The stored terms are the
// standard sentence, so its day count is rewritten to match the due date.
test.each([
  [0, 0, 30, 'Payment on receipt of the invoice.'],
  ['', 14, 30, 'Payment within 14 days of the invoice date.'],
  [7, 7, 7, 'Payment within 7 days of the invoice date.'],
])('with %j days set, an invoice is due in %i days and a quote valid for %i', (days, due, valid, terms) => {
  const stored = { dueDays: days, validDays: days, terms: 'Payment within 30 days of the invoice date.' };
  storeJob({}, { billing: { ...stored, updatedAt: 0 } });
  const invoice = newDocument('invoice');
  expect([invoice.due, newDocument('quote').until]).toEqual(
    [due, valid].map(count => addDays(todayISO(), count)),
  );
  expect(invoice.notes).toBe(terms);
});

// Only the standard sentence follows the setting. These terms say 14 days and stay, although
// `dueDays` is 30.
test('terms that the user worded stay, whatever the due date', () => {
  const terms = 'Within 14 days, please.';
  storeJob({}, { billing: { dueDays: 30, terms, updatedAt: 0 } });
  expect(newDocument('invoice').notes).toBe(terms);
});

// Marking as paid covers the whole 1000 although only 300 was recorded. When the total rises to
// 1200, the missing 700 is entered as a payment dated today, so 200 is open instead of 900.
test('a paid invoice whose total rises asks for the difference only', () => {
  const payments = [{ id: 'p', date: '2026-06-20', amount: 300, method: 'Cash' }];
  storeJob({ invoice: docFor(1000, { payments }) });
  setDocStatus('job', 'invoice', 'Paid');
  // A save that leaves the total alone must neither reopen the invoice nor add a payment.
  saveDoc('job', 'invoice', { ...job().invoice, notes: 'Thanks' });
  expect(job().invoice).toMatchObject({ status: 'Paid', payments });
  saveDoc('job', 'invoice', { ...job().invoice, lines: docFor(1200).lines });
  expect(job().invoice).toMatchObject({
    status: 'Sent',
    paidAt: null,
    payments: [{ amount: 300 }, { amount: 700, date: todayISO() }],
  });
  expect(totals(job().invoice).balance).toBe(200);
  expect(toasts()).toContain('No longer paid in full: $200.00 is open');
});

test('the status follows the payments, to the cent', () => {
  storeJob({ invoice: docFor(1000, { status: 'Draft', deposit: 400 }) });
  const pay = (amount: number) => addPayment('job', { date: '2026-07-01', amount, method: 'Cash', note: '' });
  // Rounds to zero cents, so it is refused and the invoice stays a draft.
  pay(0.004);
  pay(100);
  expect(job().invoice).toMatchObject({ status: 'Sent', sentAt: expect.any(Number) });
  // Stored as 500. Together with the first 100 that makes 600, which is the total of 1000 less the
  // deposit of 400, so the invoice becomes Paid, dated by the payment and not by today.
  pay(499.996);
  expect(job().invoice).toMatchObject({
    status: 'Paid',
    paidAt: parseISO('2026-07-01').getTime(),
    payments: [{ amount: 100 }, { amount: 500 }],
  });
  removePayment(job(), job().invoice!.payments![0]!.id);
  expect(job().invoice).toMatchObject({ status: 'Sent', paidAt: null, payments: [{ amount: 500 }] });
  expect(toasts()).toEqual([
    'Enter the amount received',
    'Payment recorded · balance $500.00',
    'Paid in full 🎉',
    'Payment removed',
  ]);
});

// The 700 that was never recorded is entered before the 300 goes. Without that entry the balance
// would jump to 1000.
test('removing a payment of an invoice that was marked as paid in full opens no more than that payment', () => {
  const payments = [{ id: 'p', date: '2026-06-20', amount: 300, method: 'Cash' }];
  storeJob({ invoice: docFor(1000, { payments }) });
  setDocStatus('job', 'invoice', 'Paid');
  removePayment(job(), 'p');
  expect(job().invoice).toMatchObject({ status: 'Sent', payments: [{ amount: 700, date: todayISO() }] });
  expect(totals(job().invoice).balance).toBe(300);
});

test('overdue invoices are mentioned once a day, without the practice job', async ({ onTestFinished }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  localStorage.removeItem('huvo-money-nudge');
  const late = { date: '2020-01-01', invoice: docFor(625, { due: '2020-01-15' }) };
  // Three invoices are overdue, but the practice job is left out, so the reminder counts two: 2 ×
  // 625 = 1,250.
  storeJob({ ...late, practice: true }, { bookings: ['a', 'b'].map(id => ({ id, ...late })) });
  const shownAfter = async (hours: number): Promise<string[]> => {
    await vi.advanceTimersByTimeAsync(hours * 3_600_000);
    moneyNudge();
    await vi.advanceTimersByTimeAsync(3500);
    return toasts();
  };
  const reminder = ['2 invoices are overdue ($1,250.00). Bookings → Money → Send a reminder.'];
  // The calls run one after another on the same clock. The second comes 23 hours after the first
  // reminder and shows nothing; the third passes 24 hours and shows it again.
  expect([await shownAfter(0), await shownAfter(23), await shownAfter(1)]).toEqual([reminder, [], reminder]);
});
