import { expect, test } from 'vitest';
import { blank, type Database } from './model';
import { normalise } from './shape';
import { newestIn, newestOf, onePast, outrank, SEAT, SEATS, stamps, stampValue } from './stamps';

const copy = (): Database =>
  normalise({
    updatedAt: 50,
    bookings: [
      {
        id: 'b',
        date: '2026-03-02',
        updatedAt: 10,
        board: { updatedAt: 11 },
        quote: { updatedAt: '12' },
        invoiceGoneAt: 13,
      },
    ],
    crew: [{ id: 'c' }],
    logs: [
      {
        id: 'l',
        updatedAt: 20,
        scriptAt: 21,
        notes: [
          { id: 'n', at: new Date(22).toISOString() },
          { id: 'm', at: new Date(1).toISOString(), upd: 23 },
        ],
        dead: { n: 24 },
      },
    ],
    deleted: { c: Date.now() },
    billing: { updatedAt: 30 },
  });

test('stamps lists every timestamp with its name and thing', () => {
  const listed = [...stamps(copy())].map(stamp => [stamp.name, stamp.thing, stampValue(stamp)]);
  expect(listed).toEqual([
    ['bookings/b', 'b', 10],
    ['b/board', 'b/board', 11],
    ['b/quote', 'b/quote', 12],
    ['b/invoiceGoneAt', 'b/invoice', 13],
    ['crew/c', 'c', 0],
    ['logs/l', 'l', 20],
    ['l/script', 'l/script', 21],
    ['l/note/n', 'n', 22],
    ['l/note/m', 'm', 23],
    ['l/dead/n', 'n', 24],
    ['deleted/c', 'c', expect.any(Number)],
    ['profile', 'profile', 0],
    ['billing', 'billing', 30],
    ['priceList', 'priceList', 0],
    ['templates', 'templates', 0],
    ['calSync', 'calSync', 0],
  ]);
  expect(newestOf(copy()).get('n')).toBe(24);
  expect(newestOf(copy()).has('profile')).toBe(false);
  expect(newestIn({ ...copy(), deleted: {} })).toBe(50);
});

test('onePast returns the next timestamp on the seat', () => {
  expect([100, 260, 261].map(at => onePast(at, 5))).toEqual([261, 261, 517]);
  for (let at = 1000; at < 1600; at++) {
    const next = onePast(at);
    expect(next % SEATS).toBe(SEAT);
    expect(next - at).toBeGreaterThan(0);
    expect(next - at).toBeLessThanOrEqual(SEATS);
  }
});

const CLOCK = 1_000_000;
test.each([
  ['just ahead', CLOCK, CLOCK + 100, CLOCK + 101],
  ['at the same time', CLOCK, CLOCK, CLOCK + 1],
  ['far ahead', CLOCK, CLOCK + 300, onePast(CLOCK + 300)],
  ['a seat ahead', CLOCK, CLOCK + 256, onePast(CLOCK + 256)],
  ['passed already', CLOCK + 400, CLOCK + 300, CLOCK + 400],
  ['unknown before', CLOCK, 0, CLOCK],
  ['never stamped', 0, CLOCK + 300, 0],
])('a change to a thing whose newest time is %s', (_, stamped, held, after) => {
  const changed: Database = {
    ...blank(),
    crew: [
      { id: 'a', updatedAt: stamped },
      { id: 'b', updatedAt: 7 },
    ],
  };
  const high = outrank(
    changed,
    new Map([
      ['a', held],
      ['b', held],
    ]),
    name => name === 'crew/a',
    CLOCK,
  );
  expect(changed.crew).toEqual([
    { id: 'a', updatedAt: after },
    { id: 'b', updatedAt: 7 },
  ]);
  expect(high).toBe(after);
});
