/*
 * Checks the month arithmetic, the month grid and the "next up" list against fixed dates. The
 * bookings come from one small factory and go in as arguments, as does the current day, so the
 * results depend on neither the database nor the date of the run.
 */
import { expect, test } from 'vitest';
import type { Booking } from '../../core/store/model';
import { monthGrid, monthOf, nextUp } from './calendar';

const booking = (id: string, date: string, fields: Partial<Booking> = {}): Booking => ({
  id,
  date,
  status: 'Confirmed',
  ...fields,
});

// Starting from the 31st shows that the target is built from the 1st: a plain step back from 31
// March would overflow February and land in March again.
test.each([
  ['2026-03-31', 0, '2026-03-01'],
  ['2026-03-31', -1, '2026-02-01'],
  ['2026-12-05', 1, '2027-01-01'],
])('from %s, %i months on is %s', (day, later, month) => expect(monthOf(day, later)).toBe(month));

// The first cases are the two extremes: a month starting on Monday needs no blanks, one starting
// on Sunday needs (0 + 6) % 7 = 6. The last is a leap year.
test.each([
  ['2026-06-01', 0, 30],
  ['2026-03-01', 6, 31],
  ['2028-02-01', 1, 29],
])('the month of %s has %i empty places and %i days', (cursor, blanks, length) => {
  const { blanks: before, days } = monthGrid([], cursor);
  expect([before, days.length]).toEqual([blanks, length]);
});

test('every day has its bookings, by their start', () => {
  const bookings = [
    booking('over the month', '2026-03-30', { endDate: '2026-04-02', start: '09:00' }),
    booking('edited', '2026-01-05', { editDays: [{ date: '2026-04-02' }, { date: '2026-05-01' }] }),
    booking('off', '2026-04-02', { status: 'Cancelled', start: '08:00' }),
    booking('elsewhere', '2026-05-02'),
  ];
  // Days without bookings are dropped, so a booking on a wrong day shows up as an extra key.
  const filled = (cursor: string): Record<string, string[]> =>
    Object.fromEntries(
      monthGrid(bookings, cursor)
        .days.filter(day => day.bookings.length)
        .map(day => [day.day.slice(5), day.bookings.map(({ id }) => id)]),
    );
  expect(filled('2026-03-01')).toEqual({ '03-30': ['over the month'], '03-31': ['over the month'] });
  // "edited" has no start time and sorts before 08:00. Its edit day on 1 May stays out of April.
  expect(filled('2026-04-01')).toEqual({
    '04-01': ['over the month'],
    '04-02': ['edited', 'off', 'over the month'],
  });
});

test('next up is what is under way, then shoots and edit days by date and start, four at most', () => {
  const next = nextUp(
    [
      booking('later', '2026-03-20'),
      booking('tonight', '2026-03-10', { start: '19:00' }),
      booking('this morning', '2026-03-10', { start: '07:00' }),
      booking('off', '2026-03-10', { status: 'Cancelled' }),
      booking('over', '2026-03-09'),
      booking('edited', '2026-03-08', {
        endDate: '2026-03-09',
        editDays: [{ date: '2026-03-09' }, { date: '2026-03-16' }],
      }),
      booking('under way', '2026-03-09', { endDate: '2026-03-11', editDays: [{ date: '2026-03-12' }] }),
    ],
    '2026-03-10',
  );
  // Five of the seven qualify, and the limit of four cuts "later". "over" has ended without edit
  // days, and "edited" skips its past edit day of 9 March.
  expect(next.map(({ booking, day }) => [booking.id, day])).toEqual([
    ['under way', '2026-03-09'],
    ['this morning', '2026-03-10'],
    ['tonight', '2026-03-10'],
    ['edited', '2026-03-16'],
  ]);
});
