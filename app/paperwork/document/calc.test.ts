/*
 * Checks the invoice arithmetic against an independent calculation in whole numbers. Random
 * documents are generated as BigInt, added up exactly, and also converted to an ordinary
 * `Snapshot` for `calc`, whose figures must agree. This is done for both kinds of arithmetic: the
 * one that rounds each amount to the cent, chosen by `calc: 2`, and the older one without that
 * mark. Tables of fixed cases then cover rounding, unreadable input, and when a document counts as
 * paid or owing.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import '../../../test/seed';
import { calc, isPaid, owing, r2 } from './calc';
import type { Snapshot } from './snapshot';

/** Documents in whole units, so that BigInt can add them exactly: hundredths of a quantity, thousandths of a price. */
const documents = fc.record({
  lines: fc.array(
    fc.record({
      // Multiples of 25 and 5 make exact half cents common.
      qty: fc.oneof(
        fc.bigInt(0n, 50_000n),
        fc.bigInt(0n, 40n).map(n => n * 25n),
      ),
      price: fc.oneof(
        fc.bigInt(-2_000_000n, 50_000_000n),
        fc.bigInt(-9_999n, 99_999n).map(n => n * 5n),
      ),
    }),
    { maxLength: 40 },
  ),
  /** Thousandths of a per cent. */
  rate: fc.oneof(fc.constantFrom(0n, 5_000n, 7_700n, 8_875n, 19_000n, 25_000n), fc.bigInt(0n, 30_000n)),
  deposit: fc.bigInt(0n, 500_000n),
  payments: fc.array(fc.bigInt(1n, 500_000n), { maxLength: 5 }),
  status: fc.constantFrom('Draft', 'Sent', 'Paid'),
});
/**
 * Derived from the generator, so a field added there reaches the helpers without a second
 * declaration.
 */
type Exact = typeof documents extends fc.Arbitrary<infer T> ? T : never;

/**
 * Converts to the units a user would type: a quantity of 250 becomes "2.5", a price of 1500
 * becomes 1.5 and a rate of 19000 becomes 19. It sets no `calc` mark, so the older arithmetic
 * applies unless the caller adds one.
 */
const snapshotOf = ({ lines, rate, deposit, payments, status }: Exact): Snapshot => ({
  kind: 'invoice',
  status,
  lines: lines.map(({ qty, price }) => ({ qty: String(Number(qty) / 100), price: Number(price) / 1000 })),
  taxRate: Number(rate) / 1000,
  deposit: Number(deposit) / 100,
  payments: payments.map(cents => ({ amount: Number(cents) / 100 })),
});

/**
 * The start value has to be `0n`, as BigInt and Number can't be added together.
 */
const sum = (values: bigint[]): bigint => values.reduce((a, b) => a + b, 0n);
const max = (a: bigint, b: bigint): bigint => (a > b ? a : b);
/** Division with halves rounded away from zero. */
const divide = (n: bigint, by: bigint): bigint => (n < 0n ? -divide(-n, by) : (2n * n + by) / (2n * by));
const money = (cents: bigint): number => Number(cents) / 100;

test('cent rounding equals exact integer arithmetic', () => {
  fc.assert(
    fc.property(documents, doc => {
      // Hundredths times thousandths give hundred-thousandths, and 1000 of those make a cent. A
      // quantity of 50 at a price of 10 is 500, exactly half a cent, and rounds up to 1.
      const amounts = doc.lines.map(({ qty, price }) => divide(qty * price, 1000n));
      // The tax is taken from the sum of the rounded lines, not line by line: 1000 cents at 19000
      // give 190 cents.
      const tax = divide(sum(amounts) * doc.rate, 100_000n);
      const total = sum(amounts) + tax;
      const recorded = doc.deposit + sum(doc.payments);
      // A document marked paid counts as paid in full even without payments, and an overpayment
      // keeps its higher figure.
      const paid = doc.status === 'Paid' ? max(total, recorded) : recorded;
      expect(calc({ ...snapshotOf(doc), calc: 2 })).toMatchObject({
        lines: amounts.map(cents => ({ amount: money(cents) })),
        subtotal: money(sum(amounts)),
        tax: money(tax),
        total: money(total),
        received: money(sum(doc.payments)),
        paid: money(paid),
        balance: money(max(0n, total - paid)),
      });
    }),
    { numRuns: 3000 },
  );
});

test('the older arithmetic rounds nothing but the balance', () => {
  // One cent in the unit of `total`. A line's hundred-thousandths times the rate's
  // hundred-thousandths give 1e-10 of a currency unit, so a cent is 1e8 of them.
  const CENT = 100_000_000n;
  fc.assert(
    fc.property(documents, doc => {
      const total = sum(doc.lines.map(({ qty, price }) => qty * price)) * (100_000n + doc.rate);
      const open = doc.status === 'Paid' ? 0n : max(0n, total - (doc.deposit + sum(doc.payments)) * CENT);
      const figures = calc(snapshotOf(doc));
      // The total is an unrounded floating-point number, so it can only be compared approximately.
      // The balance is rounded and has to match exactly.
      expect(figures.total).toBeCloseTo(Number(total) / 1e10, 5);
      // At half a cent this arithmetic follows its floating-point error, and has to keep doing so.
      fc.pre(Math.abs(Number((open % CENT) - CENT / 2n)) > 1000);
      expect(figures.balance).toBe(money(divide(open, CENT)));
    }),
    { numRuns: 3000 },
  );
});

// 1.005 is stored as slightly less than that, so plain rounding of 100 times the value would give
// 1. `toBe` tells 0 from -0, so -0.001 has to become a positive zero.
test.each([
  [1.005, 1.01],
  [-1.005, -1.01],
  [2.675, 2.68],
  [-0.001, 0],
  [Infinity, 0],
  [NaN, 0],
])('%d rounds to %d', (value, rounded) => expect(r2(value)).toBe(rounded));

// By the newer arithmetic the line rounds to 100 first, and 20 tax makes 120. By the older one
// 99.995 × 1.2 = 119.994, which rounds only at the end, to 119.99.
test.each([
  [2, 120],
  ['2', 120],
  [3, 120],
  [1, 119.99],
  [undefined, 119.99],
])('the mark %j picks the arithmetic', (mark, balance) => {
  const doc = { kind: 'invoice', calc: mark, lines: [{ qty: 1, price: 99.995 }], taxRate: 20 } as const;
  expect(calc(doc).balance).toBe(balance);
});

// Only the last line has two readable figures, 3 × 1.5 = 4.5, and it makes up the whole total.
test('empty and unreadable figures count as 0 and are kept as typed', () => {
  const lines = [{ qty: 2, price: '' }, { qty: 'two', price: 5 }, {}, { qty: '3', price: '1.5' }];
  expect(calc({ kind: 'quote', calc: 2, lines, taxRate: '', deposit: 'x' })).toMatchObject({
    lines: [{ qty: 2, amount: 0 }, { qty: 'two', amount: 0 }, { amount: 0 }, { amount: 4.5 }],
    total: 4.5,
    paid: 0,
  });
});

// The columns after the fields are `isPaid` and `owing`. They are not opposites: a void document,
// an empty one, a credit note and a quote are neither.
test.each<[string, Partial<Snapshot>, boolean, boolean]>([
  ['a draft', { status: 'Draft' }, false, true],
  ['one cent short', { deposit: 50, payments: [{ amount: 49.99 }] }, false, true],
  ['settled by payments', { deposit: 50, payments: [{ amount: 50 }] }, true, false],
  ['marked paid', { status: 'Paid' }, true, false],
  ['void', { status: 'Void' }, false, false],
  ['empty', { lines: [] }, false, false],
  ['empty and marked paid', { lines: [], status: 'Paid' }, true, false],
  ['a credit note', { lines: [{ qty: 1, price: -100 }] }, false, false],
  ['a quote', { kind: 'quote', status: 'Paid' }, false, false],
])('%s', (_, fields, paid, owes) => {
  // The row's fields come last, so they replace the single line of 100. With 50 as deposit, a
  // payment of 49.99 leaves one cent open.
  const doc: Snapshot = { kind: 'invoice', calc: 2, lines: [{ qty: 1, price: 100 }], ...fields };
  expect([isPaid(doc), owing(doc)]).toEqual([paid, owes]);
});
