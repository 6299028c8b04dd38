/*
 * Takes the practice course against a real store, without its pages, and checks what ends up in
 * the job. Each test starts from a blank store and an empty page, and start can swap in other
 * billing settings. takeCourse must keep its order: the quote is saved onto the job, the invoice
 * copies the quote's lines, and the half payment is worked out from the invoice.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { press, toasts } from '../../../test/dom';
import { nodes } from '../../core/base/element';
import { addDays, todayISO } from '../../core/base/dates';
import { byId, changePart, changeRecord, db, replace } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type Billing, type Booking } from '../../core/store/model';
import { nextNumber } from '../../paperwork/money/numbers';
import {
  ensurePracticeInvoice,
  ensurePracticeQuote,
  makePracticeJob,
  PRACTICE,
  practiceRemover,
  quoteState,
  recordHalf,
} from './practice-job';

const job = (): Booking | undefined => byId('bookings', PRACTICE);

const start = (billing: Partial<Billing> = {}): void =>
  replace({ ...blank(), billing: { updatedAt: 0, ...billing } });

async function takeCourse(): Promise<void> {
  makePracticeJob();
  await ensurePracticeQuote();
  await quoteState('Sent');
  await quoteState('Accepted');
  await ensurePracticeInvoice();
  await recordHalf();
}

beforeEach(() => {
  document.body.replaceChildren();
  start();
});

test('the course makes one job, quote, invoice and half payment, however often it is taken', async () => {
  // A label of one space is trimmed to nothing and becomes “Tax”, and the rate typed as text is
  // stored as the number 20.
  start({ taxLabel: ' ', taxRate: '20' });
  await takeCourse();
  const { quote, invoice } = job() ?? {};
  const lines = [
    { desc: 'Shoot day — Practice job (delete when done)', qty: 1, price: 600 },
    { desc: 'Main film, 16:9 (90 s)', qty: 1, price: 120 },
  ];
  const today = todayISO();
  expect(quote).toMatchObject({
    number: 'Q-PRACTICE',
    status: 'Accepted',
    taxLabel: 'Tax',
    taxRate: 20,
    lines,
  });
  expect(quote?.until).toBe(addDays(today, 30));
  expect(invoice).toMatchObject({ number: 'INV-PRACTICE', status: 'Sent', taxLabel: 'Tax', lines });
  // 600 + 120 is 720, and 20% tax makes it 864, so half is 432.
  expect(invoice?.payments).toMatchObject([{ date: today, amount: 432, note: 'Practice payment' }]);
  expect(invoice?.lines?.[0]?.id).not.toBe(quote?.lines?.[0]?.id);

  const { sentAt } = quote ?? {};
  // The second round finds the quote, invoice and payment in place. It only moves the quote to
  // Sent and back to Accepted, which must keep the first sentAt.
  await takeCourse();
  expect(db.bookings).toHaveLength(1);
  expect(job()).toMatchObject({ quote: { sentAt, lines }, invoice: { lines, payments: [{ amount: 432 }] } });
  expect(job()?.invoice?.payments).toHaveLength(1);
});

test('prices and numbers of the user: the first is used, the second untouched', async () => {
  start({ dayRate: 800, nextQuote: 7, quotePrefix: 'Q-', invoicePrefix: 'INV-' });
  const before = structuredClone(db.billing);
  await takeCourse();
  expect(job()?.quote?.lines?.map(({ price }) => price)).toEqual([800, 120]);
  // The practice numbers have no digits, so the counters still offer 7 and 1.
  expect([nextNumber('quote'), nextNumber('invoice')]).toEqual(['Q-0007', 'INV-0001']);
  expect(db.billing).toEqual(before);
});

test('half a cent goes up, and an invoice of nothing is not paid', async () => {
  // Half of 100.01 is 50.005, which r2 rounds to 50.01. Half of 0 is 0, and payHalfOfInvoice
  // records no payment of zero or less.
  for (const [price, paid] of [
    [100.01, [50.01]],
    [0, []],
  ] as const) {
    start();
    makePracticeJob();
    await ensurePracticeQuote();
    changePart(PRACTICE, 'quote', quote => ({ ...quote, lines: [{ id: 'l', desc: 'All', qty: 1, price }] }));
    await ensurePracticeInvoice();
    await recordHalf();
    expect(job()?.invoice?.payments?.map(({ amount }) => amount)).toEqual(paid);
  }
});

test('a job deleted in the middle of the course is not brought back, and the next course makes a new one', async () => {
  await takeCourse();
  remove('bookings', PRACTICE);
  // Clears the page so that toasts() finds only what the steps below show. With no job stored,
  // each of them must do nothing, silently.
  document.body.replaceChildren();
  await ensurePracticeQuote();
  await quoteState('Sent');
  await ensurePracticeInvoice();
  await recordHalf();
  expect([db.bookings, toasts()]).toEqual([[], []]);
  makePracticeJob();
  expect(job()?.quote).toBeUndefined();
});

test('the last card removes the job, and asks first if it was renamed', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
  const card = document.body.appendChild(document.createElement('div'));
  const refresh = (): void => {
    card.replaceChildren(...nodes(practiceRemover({ refresh, next: vi.fn(), stop: vi.fn(), index: 0 })));
  };
  makePracticeJob();
  changeRecord('bookings', PRACTICE, record => void (record.title = 'Smith wedding'));
  refresh();
  await press('🗑 Remove the practice job');
  await expect.poll(() => confirm.mock.lastCall?.[0]).toContain('“Smith wedding”');
  expect(job()).toBeDefined();
  // The card isn't redrawn here. Its button still works because it looks up the job when pressed,
  // and the new job has the original title, so nothing is asked.
  remove('bookings', PRACTICE);
  makePracticeJob();
  confirm.mockClear();
  await press('🗑 Remove the practice job');
  await expect.poll(() => card.textContent).toBe('The practice job has been removed.');
  expect(job()).toBeUndefined();
  expect(confirm).not.toHaveBeenCalled();
});
