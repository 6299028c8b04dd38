/*
 * Runs `tidyBooking` on small bookings and checks the fields that it leaves behind. Each case goes
 * through `tidied`, which fills in an id and a start date, lets the rules change the draft in
 * place and returns that same draft. The tables cover the end date, the call sheet's schedule, the
 * edit days and the address, and single tests cover the break length and the quantities. Passing a
 * previous booking matters: without one, the schedule is not moved and no earlier venue's address
 * can be recognised.
 */
import { expect, test } from 'vitest';
import { draftOf, type Booking, type EditDay } from '../../core/store/model';
import { tidyBooking } from './save-rules';

/**
 * The first address ends in a space, so the address cases also show that it is copied as stored
 * but compared trimmed. The last venue has no address, which counts as an empty one.
 */
const VENUES = [
  { id: 'pier', address: 'Pier 4\nHarwich ' },
  { id: 'mill', address: '22 Mill Lane' },
  { id: 'field' },
];
const tidied = (fields: Partial<Booking>, before?: Partial<Booking>): Booking => {
  const booking = draftOf<Booking>({ id: 'b', date: '2026-03-10', ...fields });
  // `before` has to stay undefined when it is not given, because that is how `tidyBooking` tells a
  // new booking from a changed one.
  tidyBooking(booking, before && { id: 'b', date: '2026-03-10', ...before }, VENUES);
  return booking;
};

// The start is 10 March, so an end on the same day or earlier says nothing and is removed. ISO
// dates sort as text, so the rule can compare the strings directly.
test.each([
  ['', undefined],
  ['2026-03-10', undefined],
  ['2026-03-09', undefined],
  ['2026-03-11', '2026-03-11'],
])('an end date of %j is stored as %j', (endDate, stored) =>
  expect(tidied({ endDate }).endDate).toBe(stored),
);

test('an empty break length is removed, but zero is kept', () => {
  expect(tidied({ breakMinutes: '' })).not.toHaveProperty('breakMinutes');
  expect(tidied({ breakMinutes: 0 }).breakMinutes).toBe(0);
});

// The columns are the stored booking, the edited one, and the schedule's dates before and after
// saving. In the first case the start moves from the 10th to the 12th, so each dated line moves
// two days and the empty one stays empty. Where clocks change on 29 March, the second case spans a
// day of 23 hours and must still count two whole days. Text such as "Day 2" survives only while
// the start stays put on a shoot of several days.
test.each<[string, Partial<Booking>, Partial<Booking>, string[], string[]]>([
  [
    'moves with the shoot',
    { date: '2026-03-10' },
    { date: '2026-03-12', endDate: '2026-03-13' },
    ['2026-03-10', '', '2026-03-11'],
    ['2026-03-12', '', '2026-03-13'],
  ],
  [
    'moves by whole days over a night when the clocks change',
    { date: '2026-03-28' },
    { date: '2026-03-30', endDate: '2026-03-31' },
    ['2026-03-28', '2026-03-29'],
    ['2026-03-30', '2026-03-31'],
  ],
  [
    'stays while the start does',
    { date: '2026-03-10' },
    { date: '2026-03-10', endDate: '2026-03-15' },
    ['2026-03-10', 'Day 2'],
    ['2026-03-10', 'Day 2'],
  ],
  [
    'drops an invalid date when it moves',
    { date: '2026-03-10' },
    { date: '2026-03-11', endDate: '2026-03-12' },
    ['Day 2', '2026-03-10'],
    ['', '2026-03-11'],
  ],
  [
    'loses its dates on a shoot of one day',
    { date: '2026-03-10', endDate: '2026-03-11' },
    { date: '2026-03-10' },
    ['2026-03-10', ''],
    ['', ''],
  ],
])("the call sheet's schedule %s", (_how, before, after, dates, expected) => {
  // Both bookings get the same call sheet, so any difference comes from the dates. `wrap` is there
  // to show that the other fields survive when the schedule is replaced.
  const callSheet = {
    wrap: '18:00',
    schedule: dates.map((date, at) => ({ id: `${at}`, date, item: 'Take' })),
  };
  const saved = tidied({ ...after, callSheet }, { ...before, callSheet });
  expect(saved.callSheet).toEqual({
    wrap: '18:00',
    schedule: expected.map((date, at) => ({ id: `${at}`, date, item: 'Take' })),
  });
});

test.each<[string, Partial<EditDay>[], EditDay[] | undefined]>([
  ['an empty list is removed', [], undefined],
  ['a row without a date is dropped', [{ start: '09:00' }, { date: '20 March' }], undefined],
  [
    'they are sorted, and lose their empty fields',
    [
      { date: '2026-03-21', start: '', end: '17:00' },
      { date: '2026-03-20', start: '09:00', end: '' },
    ],
    [
      { date: '2026-03-20', start: '09:00' },
      { date: '2026-03-21', end: '17:00' },
    ],
  ],
  [
    'of two rows for a day, the one with times stays',
    [{ date: '2026-03-20' }, { date: '2026-03-20', start: '09:00', end: '13:00' }],
    [{ date: '2026-03-20', start: '09:00', end: '13:00' }],
  ],
  [
    'of two rows with times, the first stays',
    [
      { date: '2026-03-20', start: '14:00' },
      { date: '2026-03-20', start: '09:00' },
    ],
    [{ date: '2026-03-20', start: '14:00' }],
  ],
])('edit days: %s', (_what, editDays, expected) =>
  expect(tidied({ editDays: editDays as EditDay[] }).editDays).toEqual(expected),
);

test.each<[string, Partial<Booking>, Partial<Booking> | undefined, string | undefined]>([
  ["a new booking takes the venue's", { venueId: 'pier', address: '' }, undefined, 'Pier 4\nHarwich '],
  [
    'a typed one stays',
    { venueId: 'mill', address: 'Back gate' },
    { venueId: 'pier', address: 'Pier 4\nHarwich' },
    'Back gate',
  ],
  [
    "a new venue's address replaces the previous venue's",
    { venueId: 'mill', address: ' Pier 4\nHarwich' },
    { venueId: 'pier' },
    '22 Mill Lane',
  ],
  [
    "a venue without an address clears the previous venue's",
    { venueId: 'field', address: 'Pier 4\nHarwich' },
    { venueId: 'pier' },
    '',
  ],
  [
    'without a venue, it stays as it is',
    { venueId: '', address: 'Pier 4\nHarwich' },
    { venueId: 'pier' },
    'Pier 4\nHarwich',
  ],
])('address: %s', (_what, fields, before, address) => {
  const saved = tidied(fields, before);
  expect(saved.address).toBe(address);
  // An empty venue id is deleted from the booking, not stored as an empty string.
  expect(saved.venueId).toBe(fields.venueId || undefined);
});

test('only ticked equipment has a quantity', () => {
  expect(tidied({ gear: ['light'], gearQty: { light: 2, camera: 3 } }).gearQty).toEqual({ light: 2 });
  expect(tidied({}).gearQty).toEqual({});
});
