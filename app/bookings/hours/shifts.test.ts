/*
 * Checks the arithmetic of hours: breaks, the joining of overlapping shifts, totals per day,
 * periods and text formats. Small builders turn clock texts into shifts in local time, and a fixed
 * `now` keeps the results for running shifts stable. Settings come from a stubbed localStorage
 * backed by `kept`, which is emptied after each test so that one test's standard day can't change
 * another's overtime. While it is empty, a day is 10 hours and a break 30 minutes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Shift } from '../../core/store/model';
import { allowanceFor, defaultBreak, standardDay } from './settings';
import {
  breakLabel,
  breakMs,
  fmtClock,
  fmtHm,
  HOUR,
  inRange,
  joinOverlapping,
  kindOf,
  MINUTE,
  RANGES,
  stats,
  TYPED,
  workedMs,
} from './shifts';

const kept = new Map<string, string>();
beforeEach(() => vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null }));
afterEach(() => {
  kept.clear();
  vi.unstubAllGlobals();
});

const at = (time: string, date = '2026-03-02'): number => new Date(`${date}T${time}`).getTime();
/**
 * The id is the start time, so shifts that start together share it unless a case overrides it.
 * Start, finish and breaks lie on one date, so a night shift must override `end`.
 */
const shift = (
  date: string,
  start: string,
  end: string | null,
  ...breaks: [string, string | null][]
): Shift => ({
  id: start,
  date,
  start: at(start, date),
  end: end === null ? null : at(end, date),
  breaks: breaks.map(([from, to]) => ({ start: at(from, date), end: to === null ? null : at(to, date) })),
});

test('breaks are subtracted from worked time, and an open break counts up to now', () => {
  const day = shift('2026-03-02', '08:00', null, ['12:00', '12:30'], ['15:00', null]);
  const now = at('15:10');
  expect([breakMs(day, now), workedMs(day, now)]).toEqual([40 * MINUTE, 6.5 * HOUR]);

  // This shift stopped at 16:00, so its open break lasts until then, although `now` is only 15:10.
  const left = shift('2026-03-02', '08:00', '16:00', ['15:00', null]);
  expect([breakMs(left, now), workedMs(left, now)]).toEqual([HOUR, 7 * HOUR]);
  const long = shift('2026-03-02', '08:00', '08:20', ['08:00', '09:00']);
  expect(workedMs(long)).toBe(0);
});

const day = '2026-03-02';
const work = shift(day, '08:00', '18:00');
const lunch: [string, string] = ['12:00', '12:30'];
/**
 * Lies at the start of `work`, like a stored typed total. After joining, typed(61) replaces the
 * hour that the other device clocked at 12:00, so 07:59 to 18:00 less 61 minutes leaves 9 hours.
 */
const typed = (minutes: number): Shift['breaks'] => [
  { id: TYPED, start: work.start, end: work.start + minutes * MINUTE },
];
const next = '2026-03-03';

// Each case counts the hours until 20:00.
test.each<[string, Shift[], hours: number, breaks: number, days: number]>([
  ['one after the other', [shift(day, '06:00', '08:00'), work], 12, 0, 1],
  ['the same hours', [work, { ...work, id: 'other' }], 10, 0, 1],
  ['partly the same', [work, shift(day, '10:00', '11:00'), shift(day, '17:00', '19:00')], 11, 0, 1],
  ['of two jobs', [work, { ...work, bookingId: 'other' }], 20, 0, 1],
  ['shooting and editing', [work, { ...work, kind: 'edit' }], 20, 0, 1],
  ['still running on one device', [work, shift(day, '08:01', null)], 12, 0, 1],
  [
    'breaks at the same time, and one that a single device noted',
    [
      shift(day, '08:00', '18:00', lunch),
      shift(day, '08:01', '18:00', ['12:10', '12:40'], ['15:00', '15:20']),
    ],
    9,
    1,
    1,
  ],
  [
    'a break left open on the device that stopped',
    [shift(day, '08:00', '18:00', ['17:00', null]), shift(day, '08:01', null)],
    11,
    1,
    1,
  ],
  [
    'breaks corrected on one device',
    [shift(day, '07:59', '18:00', ['12:00', '13:00']), { ...work, breaks: typed(61) }],
    9,
    61 / 60,
    1,
  ],
  [
    'breaks corrected on both devices, and one taken after that',
    [
      { ...work, breaks: [...typed(40), { start: at('15:00'), end: at('15:20') }] },
      {
        ...shift(day, '07:00', '18:00'),
        breaks: [
          { id: TYPED, start: at('07:00'), end: at('07:30') },
          { start: at('15:00'), end: at('15:20') },
        ],
      },
    ],
    10,
    1,
    1,
  ],
  [
    'an evening typed from a little too early, with a break',
    [
      shift(day, '08:00', '18:03', ['12:00', '13:00']),
      {
        ...shift(day, '18:00', '20:00'),
        breaks: [{ id: TYPED, start: at('18:00'), end: at('18:30') }],
      },
    ],
    10.5,
    1.5,
    1,
  ],
  [
    'a night that one device logged from after midnight',
    [
      { ...shift(day, '20:00', null), end: at('04:00', next) },
      { ...shift(next, '00:30', '04:00'), id: 'other' },
    ],
    8,
    0,
    1,
  ],
  [
    'a clock forgotten the day before',
    [{ ...shift(day, '08:00', null), end: at('18:00', next) }, shift(next, '08:00', '18:00')],
    44,
    0,
    2,
  ],
])('shifts that overlap count once: %s', (_, shifts, hours, breaks, days) => {
  // The order in which the shifts arrive must not matter, even when two start at the same moment.
  for (const list of [shifts, [...shifts].reverse()]) {
    const joined = joinOverlapping(list);
    // In the last case, the second shift starts 24 hours after the first, beyond the 16-hour limit
    // for joining. Both stay separate: 34 + 10 = 44 hours on 2 dates.
    expect(stats(joined, at('20:00'))).toMatchObject({ worked: hours * HOUR, breaks: breaks * HOUR, days });
    // Joining a list that is already joined must change nothing.
    expect(joinOverlapping(joined)).toEqual(joined);
  }
});

// The position of a typed total doesn't tell when the break was taken, so typed and clocked breaks
// are summed separately. This gives 60 + 30 minutes; merging the overlap would leave 60.
test('a typed break counts whole, even if a clocked one lies at the same time', () => {
  const corrected = { ...work, breaks: [...typed(60), { start: at('08:30'), end: at('09:00') }] };
  expect(breakMs(corrected)).toBe(1.5 * HOUR);
});

test('overtime and the longest day add up all shifts of a date', () => {
  // The first date has 6 + 7 = 13 hours, the second 9 - 1 = 8. Overtime is 3 hours, because a
  // short day isn't set off against a long one.
  const days = [
    shift('2026-03-02', '06:00', '12:00'),
    shift('2026-03-02', '14:00', '21:00'),
    shift('2026-03-03', '08:00', '17:00', ['12:00', '13:00']),
  ];
  expect(stats(days)).toEqual({
    worked: 21 * HOUR,
    breaks: HOUR,
    days: 2,
    avg: 10.5 * HOUR,
    overtime: 3 * HOUR,
    longest: 13 * HOUR,
  });
  // Without their guards, the average would be NaN and the longest day -Infinity.
  expect(stats([])).toEqual({ worked: 0, breaks: 0, days: 0, avg: 0, overtime: 0, longest: 0 });
});

// Both settings get the same text but have different limits: 25 is too long for a day, which falls
// back to 10, yet it is a valid break.
test.each([
  ['0', 10, 30],
  ['25', 10, 25],
  ['seven', 10, 30],
  ['', 10, 30],
  ['7.5', 7.5, 7.5],
  ['24', 24, 24],
])('a setting of %j is a day of %f hours, or a break of %f minutes', (text, hours, minutes) => {
  kept.set('huvo-stdday', text).set('huvo-breakdefault', text);
  expect([standardDay(), defaultBreak()]).toEqual([hours, minutes]);
});

test('a booking uses the default break unless it sets its own, which may be zero', () => {
  expect([undefined, {}, { breakMinutes: '' as const }, { breakMinutes: 0 }].map(allowanceFor)).toEqual([
    30, 30, 30, 0,
  ]);
});

test('periods begin on Monday, on the first, and ninety days ago, and have no end', () => {
  // This is a Wednesday. Its week began on March 2, so Sunday, March 1 is in the month but not in
  // the week. December 5 is less than 90 days back, December 4 slightly more.
  const now = new Date(2026, 2, 4, 15);
  const inside = (date: string): string[] =>
    RANGES.filter(([range]) => inRange(shift(date, '08:00', '09:00'), range, now)).map(([range]) => range);
  expect(
    ['2026-03-09', '2026-03-02', '2026-03-01', '2026-02-28', '2025-12-05', '2025-12-04'].map(inside),
  ).toEqual([
    ['week', 'month', '90', 'all'],
    ['week', 'month', '90', 'all'],
    ['month', '90', 'all'],
    ['90', 'all'],
    ['90', 'all'],
    ['all'],
  ]);
});

test('durations are formatted as hours and minutes, or as a clock', () => {
  // Minutes are rounded before they are split into hours, so 59.5 gives "1h 00m" and not "0h 60m".
  expect([0, 59.5 * MINUTE, 425 * MINUTE, 26.5 * HOUR].map(fmtHm)).toEqual([
    '0h 00m',
    '1h 00m',
    '7h 05m',
    '26h 30m',
  ]);
  expect([-1, HOUR - 1, 17 * HOUR + 2 * MINUTE].map(fmtClock)).toEqual(['0:00:00', '0:59:59', '17:02:00']);
  expect([15, 60, 20, 125].map(breakLabel)).toEqual(['15 min', '1 hour', '20 min', '125 min']);
});

test('a shift that is not marked as editing counts as a shoot', () => {
  const kinds = ['edit', 'shoot', undefined, 'other'].map(kind => ({ kind }) as Shift);
  expect(kinds.map(kindOf)).toEqual(['edit', 'shoot', 'shoot', 'shoot']);
});
