import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ymd } from '../../core/base/dates';
import { db, replace } from '../../core/store/database';
import { mergeDb, sameCopy } from '../../core/store/merge';
import type { Database } from '../../core/store/model';
import { replaceAll } from '../../core/store/restore';
import { docFor, job, storeJob } from './fixtures/job';
import { plug } from '../plug';
import { addPayment, removePayment } from './payments';
import { deleteDoc, saveDoc } from './save';

type Step = () => unknown;

const pay =
  (amount: number, method = '') =>
  () =>
    addPayment('job', { date: '2026-07-01', amount, method, note: '' });
const edit = () => saveDoc('job', 'invoice', { ...job().invoice, notes: 'Edited' });
const renumber = (number: string) => () => saveDoc('job', 'invoice', { ...job().invoice, number });
const raisePrice = () => saveDoc('job', 'invoice', { ...job().invoice, lines: docFor(2000).lines });
const removeLast = () => removePayment(job(), job().invoice!.payments!.at(-1)!.id);
const startOver = () => {
  deleteDoc('job', 'invoice');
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
  ['a payment taken back at once never arrives', [pay(300), removeLast], [edit], [100]],
  ['a new invoice doesn’t inherit payments', [pay(300)], [startOver], []],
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
])('a payment from the other device %s', (_, first, later, status) => {
  const [phone, laptop] = [on(synced, ...first), on(synced, ...later)];
  const merged = mergeDb(phone, laptop);
  expect(merged.bookings[0]?.invoice).toMatchObject({ status });
  const paidAt = merged.bookings[0]?.invoice?.paidAt;
  expect(paidAt && ymd(paidAt)).toBe(status === 'Paid' ? '2026-07-01' : paidAt);
  expect(sameCopy(mergeDb(laptop, phone), merged)).toBe(true);
});

test('a payment that a restore took away doesn’t come back with the next sync', () => {
  const paid = on(synced, pay(300));
  const restored = on(paid, () => replaceAll(structuredClone(synced)));
  expect(amounts(mergeDb(restored, paid))).toEqual([100]);
});
