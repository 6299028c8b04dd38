/*
 * Checks what a call sheet shows for a booking: the order of its schedule, its days and call
 * times, and the PDF and text written from it. Before each test the store is filled again with the
 * sample shoots, so nothing a test puts there reaches the next. The tests mostly spread ONE_DAY
 * and override a few fields, while the last one sends a raw record through normalise first.
 */
import { beforeEach, expect, test } from 'vitest';
import { pdfPages } from '../../../test/pdf';
import { replace } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { normalise } from '../../core/store/shape';
import { makePdf } from '../../formats/pdf/make';
import { callSheetData } from './data';
import { callSheetPdf } from './pdf';
import { ONE_DAY, scene, shoots } from './fixtures/shoots';
import { needsDayLabel, sceneDays } from './scenes';
import { callSheetText } from './text';

beforeEach(() => replace(shoots()));

/**
 * Entries b and c have no usable date and count as 2031-06-10. Entry f has neither time nor item,
 * so it is left out, and its date adds no day.
 */
const schedule = [
  { id: 'a', date: '2031-06-12', time: '09:00', item: 'third day' },
  { id: 'b', date: 'soon', time: '09:00', item: 'first at nine' },
  { id: 'c', time: '09:00', item: 'second at nine' },
  { id: 'd', date: '2031-06-09', time: '19:00', item: 'evening before' },
  { id: 'e', date: '2031-06-10', item: 'untimed' },
  { id: 'f', date: '2031-06-11', time: '', item: '' },
];

// Without an end date the entries' own dates are ignored: "third day" comes among the nine o'clock
// entries in list order, and "evening before" goes last by its 19:00.
test.each([
  [
    'several days',
    '2031-06-12',
    ['evening before', 'untimed', 'first at nine', 'second at nine', 'third day'],
    ['2031-06-09', '2031-06-10', '2031-06-12'],
  ],
  [
    'one day, with dates left from when it was longer',
    undefined,
    ['untimed', 'third day', 'first at nine', 'second at nine', 'evening before'],
    ['2031-06-10'],
  ],
])('the schedule of %s is sorted by day and time', (_, endDate, items, days) => {
  const data = callSheetData({ ...ONE_DAY, endDate, callSheet: { schedule } });
  expect([data.schedule.map(({ item }) => item), data.days]).toEqual([items, days]);
});

// With the call at 18:00, 09:00 still comes before it, but 06:30 counts as the next morning and
// goes last.
test.each([
  ['20:00', ['18:30', '20:00', '23:15', '00:30', '04:30']],
  ['07:00', ['00:30', '04:30', '18:30', '20:00', '23:15']],
  ['18:00', ['09:00', '18:00', '22:00', '06:30']],
])('a one-day schedule with the call at %s is in the order of the shoot', (generalCall, order) => {
  const schedule = [...order].sort().map(time => ({ id: time, time }));
  const data = callSheetData({ ...ONE_DAY, callSheet: { generalCall, schedule } });
  expect(data.schedule.map(({ time }) => time)).toEqual(order);
});

// The date alone can't settle the order: "11 00:30" comes after "11 20:00" in the first list and
// before it in the second.
test.each([
  [
    'under the evening before',
    ['10 20:00', '10 23:30', '10 00:30', '10 04:30', '11 20:00', '11 00:30', '12 20:00', '12 04:30'],
  ],
  [
    'under its own date',
    ['10 20:00', '10 23:30', '11 00:30', '11 04:30', '11 20:00', '12 04:30', '12 20:00', '13 04:30'],
  ],
])('three nights keep their order when what follows midnight is listed %s', (_, order) => {
  // Sorting a copy feeds the entries in by clock time and leaves the expected order untouched. The
  // id "10 20:00" gives the date 2031-06-10 and the time 20:00.
  const schedule = [...order]
    .sort()
    .map(id => ({ id, date: `2031-06-${id.slice(0, 2)}`, time: id.slice(3) }));
  const callSheet = { generalCall: '20:00', schedule };
  const data = callSheetData({ ...ONE_DAY, endDate: '2031-06-12', callSheet });
  expect(data.schedule.map(({ id }) => id)).toEqual(order);
});

test.each([0, 2])('a one-day sheet with every section is one page, also with %i more lines', more => {
  const booking = { ...ONE_DAY, notes: 'Invoice goes to head office.\n'.repeat(more + 1).trim() };
  replace(shoots(booking));
  const pages = pdfPages(makePdf(callSheetPdf(booking)));
  // The array has one element, so a second page fails the test. The pattern runs from the title to
  // the closing notice.
  expect(pages).toEqual([expect.stringMatching(/Spring campaign[^]*Radio channel 4[^]*Confirm with/)]);
});

test('without a general call, people are called at the start of the booking', () => {
  // The empty object replaces the sample's whole call sheet, so none of the times below can come
  // from there.
  const { crew } = callSheetData({ ...ONE_DAY, callSheet: {} });
  expect(crew.map(({ id, call }) => `${id} ${call}`)).toEqual(['ana 07:00', 'ben 08:00', 'cleo 08:00']);
});

test('scenes need a day label unless they are those of a one-day shoot’s first day', () => {
  // Each id given adds a break ahead of scene 1, which moves the scene to a later day.
  const daysAfter = (...breaks: string[]): ReturnType<typeof sceneDays>['days'] =>
    sceneDays({
      ...ONE_DAY,
      board: {
        list: [
          ...breaks.map(id => ({ id, type: 'break' as const })),
          scene('1'),
          { id: 'end', type: 'break' },
        ],
      },
    }).days;
  expect(needsDayLabel(daysAfter(), false)).toBe(false);
  expect(needsDayLabel(daysAfter(), true)).toBe(true);
  expect(needsDayLabel(daysAfter('empty day'), false)).toBe(true);
});

test('damaged fields are left out, and the rest of the sheet is still written', () => {
  const callSheet = {
    lunch: 1230,
    notes: {},
    version: 'x',
    include: 'x',
    schedule: [null, { time: [], item: 7 }],
  };
  const odd = { id: 'b', date: '2031-06-10', crew: ['ana'], crewCall: { ana: {} }, callSheet };
  const [booking] = normalise({ bookings: [odd] }).bookings;
  const text = callSheetText(booking as Booking);
  expect(text).toContain('Lunch: 1230\n\nLOCATION\n\nSCHEDULE\n—  7\n');
  // These would show a bad value written as text, an empty notes section, or a version printed
  // from "x".
  expect(text).not.toMatch(/undefined|object|NOTES| {2}v/);
});
