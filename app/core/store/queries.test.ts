/*
 * Checks the booking and equipment queries against a small database that is stored anew before
 * each test. Its bookings share one item and one person but differ in dates, status and shape, so
 * each expected id string shows both which bookings a query picks and their order.
 */
import { beforeEach, expect, test } from 'vitest';
import { replace } from './database';
import { blank, type Booking } from './model';
import {
  activeBookings,
  bookingsOn,
  covers,
  crewUse,
  editDaysOf,
  endOf,
  gearUse,
  gearClash,
  onDay,
  overlaps,
  qtyOf,
  totalValue,
  usedQty,
} from './queries';

const booking = (id: string, date: string, parts: Partial<Booking> = {}): Booking => ({ id, date, ...parts });
const ids = (bookings: Booking[] = []): string => bookings.map(({ id }) => id).join(' ');

const shoot = booking('shoot', '2026-03-02', {
  endDate: '2026-03-04',
  start: '09:00',
  gear: ['light'],
  gearQty: { light: 2 },
  crew: ['ann'],
});
/**
 * The cast lets wrong shapes past the type checker. The queries must skip a `crew` that is a bare
 * string, as looping over it would yield single letters as ids.
 */
const damaged = { gear: {}, crew: 'ann', editDays: {} } as unknown as Partial<Booking>;

beforeEach(() =>
  replace({
    ...blank(),
    gear: [{ id: 'light', qty: '4', value: '100' }],
    bookings: [
      shoot,
      booking('first', '2026-03-02', { gear: ['light'], crew: ['ann'] }),
      booking('last', '2026-03-04', { start: '07:00', gear: ['light'], gearQty: { light: 2 } }),
      booking('off', '2026-03-03', { status: 'Cancelled', gear: ['light'], start: '10:00' }),
      booking('edit', '2026-02-01', { editDays: [{ date: '2026-03-03' }], gear: ['light'], crew: ['ann'] }),
      booking('odd', '2026-03-03', damaged),
    ],
  }),
);

// A missing, empty, equal or earlier last day falls back to the first.
test.each([[undefined], [''], ['2026-03-02'], ['2026-02-27']])(
  'a booking with the last day %j ends on its date',
  endDate => expect(endOf(booking('a', '2026-03-02', { endDate }))).toBe('2026-03-02'),
);

test('edit days appear on their date, but are not shoot days', () => {
  const edits = [{ date: '2026-03-09' }, null, { date: 'soon' }] as Booking['editDays'];
  const edited = booking('a', '2026-03-02', { editDays: edits });
  expect(editDaysOf(edited)).toEqual([{ date: '2026-03-09' }]);
  expect([covers(edited, '2026-03-09'), onDay(edited, '2026-03-09')]).toEqual([false, true]);
  expect(overlaps(edited, booking('b', '2026-03-09'))).toBe(false);
  expect(editDaysOf(null)).toEqual([]);
});

test('a day lists its bookings by their start, cancelled ones too', () => {
  // "edit" and "odd" have no start, which sorts as "" before "09:00".
  expect(ids(bookingsOn('2026-03-03'))).toBe('edit odd shoot off');
  expect(ids(bookingsOn('2026-03-05'))).toBe('');
  expect(ids(activeBookings())).toBe('shoot first last edit odd');
  // Sorted by date, so "edit" of February leads although it is stored later.
  expect(ids(gearUse().get('light'))).toBe('edit shoot first last');
  expect(ids(crewUse().get('ann'))).toBe('edit shoot first');
});

// Fractions round down, and what isn't a number of at least 1 counts as 1.
test.each([
  ['3', 3],
  [2.9, 2],
  [0, 1],
  [-4, 1],
  ['some', 1],
  [undefined, 1],
])('%j units owned are %i', (qty, units) => expect(qtyOf({ id: 'a', qty })).toBe(units));

test('the quantity used defaults to 1', () => {
  expect([
    usedQty(shoot, 'light'),
    usedQty(shoot, 'constructor'),
    usedQty(booking('a', ''), 'light'),
  ]).toEqual([2, 1, 1]);
  expect(totalValue({ id: 'a', qty: 3, value: '100' })).toBe(300);
  expect(totalValue({ id: 'a', value: 'dear' })).toBe(0);
});

test('a clash counts what all overlapping jobs need together, on shoot days', () => {
  // 2 for "shoot", 1 by default for "first" and 2 for "last" make 5, more than the 4 owned.
  expect(ids(gearClash(shoot, 'light'))).toBe('first last');
  // Without its own quantity the need is 1 + 1 + 2 = 4, which the stock just covers.
  expect(ids(gearClash({ ...shoot, gearQty: {} }, 'light'))).toBe('');
  expect(ids(gearClash(booking('new', '2026-03-02', { gear: ['unknown'] }), 'unknown'))).toBe('');
});
