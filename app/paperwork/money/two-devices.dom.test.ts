import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ymd } from '../../core/base/dates';
import { db, replace } from '../../core/store/database';
import { mergeDb, sameCopy } from '../../core/store/merge';
import type { Database } from '../../core/store/model';
import { replaceAll } from '../../core/store/restore';
import { docFor, job, storeJob } from './fixtures/job';
import { plug } from '../plug';
import { totals } from './figures';
import { addPayment, removePayment } from './payments';
import { deleteDoc, saveDoc, setDocStatus } from './save';

type Step = () => unknown;

const pay =
  (amount: number, method = '') =>
  () =>
    addPayment('job', { date: '2026-07-01', amount, method, note: '' });
const edit = () => saveDoc('job', 'invoice', { ...job().invoice, notes: 'Edited' });
const renumber = (number: string) => () => saveDoc('job', 'invoice', { ...job().invoice, number });
const raisePrice = () => saveDoc('job', 'invoice', { ...job().invoice, lines: docFor(2000).lines });
const addTravel = () =>
  saveDoc('job', 'invoice', {
    ...job().invoice,
    lines: [...(job().invoice?.lines ?? []), { id: 'travel', desc: 'Travel', qty: 1, price: 50 }],
  });
const markPaid = () => setDocStatus('job', 'invoice', 'Paid');
const discard = () => deleteDoc('job', 'invoice');
const removeLast = () => removePayment(job(), job().invoice!.payments!.at(-1)!.id);
const startOver = () => {
  discard();
  saveDoc('job', 'invoice', docFor(5, { number: 'INV-0002' }));
};

/** Runs the steps a minute apart on a device that holds `copy`, and returns what it holds afterwards. */
function on(copy: Database, ...steps: Step[]): Database {
  replace(structuredClone(copy));
  for (const step of steps) {
    vi.setSystemTime(Date.now() + 60_000);
    step();
  }
  return structuredClone(db);
}

const amounts = ({ bookings }: Database) =>
  (bookings[0]?.invoice?.payments ?? []).map(({ amount }) => amount);

let synced: Database;
beforeAll(plug);
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  storeJob({ invoice: docFor(1000) });
  synced = on(db, pay(100));
});
afterEach(() => void vi.useRealTimers());

test.each<[string, Step[], Step[], number[]]>([
  ['a payment survives a later edit', [pay(300)], [edit], [100, 300]],
  ['a payment survives a corrected number', [pay(300)], [renumber('A-7'), renumber('A-8'), edit], [100, 300]],
  ['a payment under a corrected number survives', [renumber('A-7'), pay(300)], [edit], [100, 300]],
  ['two payments both count', [pay(300)], [pay(200)], [100, 200, 300]],
  ['a payment entered on both counts once', [pay(300)], [pay(300)], [100, 300]],
  ['the same sum paid in two ways counts twice', [pay(300, 'Cash')], [pay(300, 'Card')], [100, 300, 300]],
  ['a second payment of the same amount is kept', [pay(100)], [edit], [100, 100]],
  ['two equal payments against one stay two', [pay(300), pay(300)], [pay(300)], [100, 300, 300]],
  ['a removed payment stays removed', [edit], [removeLast], []],
  ['a removed payment doesn’t return with a later edit', [removeLast], [edit], []],
  ['a corrected payment is the only one', [removeLast, pay(150)], [edit], [150]],
  ['a payment taken back at once never arrives', [pay(300), removeLast], [edit], [100]],
  ['a new invoice doesn’t inherit payments', [pay(300)], [startOver], []],
  ['a new invoice outlives a later payment of the old one', [startOver], [pay(300)], []],
])('on two offline devices, %s', (_, first, later, expected) => {
  const [phone, laptop] = [on(synced, ...first), on(synced, ...later)];
  const merged = mergeDb(phone, laptop);
  expect(amounts(merged)).toEqual(expected);
  for (const again of [mergeDb(laptop, phone), mergeDb(phone, merged), mergeDb(merged, laptop)])
    expect(sameCopy(again, merged)).toBe(true);
});

test.each<[string, Step[], Step[], string]>([
  ['settles an invoice that was edited later', [pay(900)], [edit], 'Paid'],
  ['settles it together with one made there', [pay(500)], [pay(400)], 'Paid'],
  ['leaves a balance', [pay(500)], [edit], 'Sent'],
  ['is too small after a line was added', [pay(900)], [raisePrice], 'Sent'],
  ['is too small for a line added before', [addTravel], [pay(900)], 'Sent'],
])('a payment from the other device %s', (_, first, later, status) => {
  const [phone, laptop] = [on(synced, ...first), on(synced, ...later)];
  const merged = mergeDb(phone, laptop);
  expect(merged.bookings[0]?.invoice).toMatchObject({ status });
  const paidAt = merged.bookings[0]?.invoice?.paidAt;
  expect(paidAt && ymd(paidAt)).toBe(status === 'Paid' ? '2026-07-01' : paidAt);
  expect(sameCopy(mergeDb(laptop, phone), merged)).toBe(true);
});

test('a line added on one device and a payment recorded on the other both count', () => {
  for (const [first, later] of [
    [pay(300), addTravel],
    [addTravel, pay(300)],
  ] as const) {
    const merged = mergeDb(on(synced, first), on(synced, later));
    expect(totals(merged.bookings[0]?.invoice)).toMatchObject({ total: 1050, received: 400, balance: 650 });
  }
});

test('an invoice marked as paid reopens for a line that the other device added', () => {
  const [phone, laptop] = [on(synced, markPaid), on(synced, addTravel)];
  const merged = mergeDb(phone, laptop);
  expect(totals(merged.bookings[0]?.invoice)).toMatchObject({ total: 1050, received: 1000, balance: 50 });
  expect(sameCopy(mergeDb(laptop, phone), merged)).toBe(true);
  expect(sameCopy(mergeDb(merged, phone), merged)).toBe(true);
});

test('a deletion on both devices leaves the new invoice that one of them started', () => {
  const merged = mergeDb(on(synced, startOver), on(synced, edit, edit, edit, discard));
  expect(merged.bookings[0]?.invoice).toMatchObject({ number: 'INV-0002' });
  expect(mergeDb(on(synced, edit), on(synced, edit, discard)).bookings[0]?.invoice).toBeUndefined();
});

test('an invoice that was sent and paid outlives a draft that another device started', () => {
  storeJob();
  const empty = structuredClone(db);
  const start = () => saveDoc('job', 'invoice', docFor(3000, { status: 'Draft' }));
  const send = () => setDocStatus('job', 'invoice', 'Sent');
  const laptop = on(empty, start, send, pay(1500));
  const phone = on(empty, start);
  const merged = mergeDb(phone, laptop);
  expect(merged.bookings[0]?.invoice).toMatchObject({ status: 'Sent', payments: [{ amount: 1500 }] });
  for (const again of [mergeDb(laptop, phone), mergeDb(phone, merged), mergeDb(merged, laptop)])
    expect(sameCopy(again, merged)).toBe(true);
});

test.each([
  ['before', true],
  ['after', false],
])('a quote that another device raised %s the client accepted it keeps what was accepted', (_, isBefore) => {
  storeJob({ quote: docFor(3000) });
  const quote = structuredClone(db);
  const raise = () => saveDoc('job', 'quote', { ...job().quote, lines: docFor(3600).lines });
  const accept = () => setDocStatus('job', 'quote', 'Accepted');
  const [first, later] = [on(quote, isBefore ? raise : accept), on(quote, isBefore ? accept : raise)];
  const merged = mergeDb(first, later);
  expect(merged.bookings[0]?.quote).toMatchObject({ status: 'Accepted', lines: [{ price: 3000 }] });
  for (const again of [mergeDb(later, first), mergeDb(first, merged), mergeDb(merged, later)])
    expect(sameCopy(again, merged)).toBe(true);
  // Once both know, the user may still change it.
  const raised = on(merged, raise);
  expect(mergeDb(raised, merged).bookings[0]?.quote).toMatchObject({ lines: [{ price: 3600 }] });
});

test('a payment that a restore took away doesn’t come back with the next sync', () => {
  const paid = on(synced, pay(300));
  const restored = on(paid, () => replaceAll(structuredClone(synced)));
  expect(amounts(mergeDb(restored, paid))).toEqual([100]);
});
