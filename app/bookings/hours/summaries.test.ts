/*
 * Checks what the charts and the CSV export make of a list of shifts: totals per week, the axis,
 * bars per project and the exported text. Each test passes its own shifts and, where the clock
 * matters, its own `now`.
 */
import { expect, test } from 'vitest';
import type { Booking, Shift } from '../../core/store/model';
import { hoursCsv } from './hours-csv';
import { HOUR, MINUTE } from './shifts';
import { hoursByProject, lastWeeks, hoursAxis, type Week } from './summaries';

const shift = (date: string, hours: number, fields: Partial<Shift> = {}): Shift => {
  const start = new Date(`${date}T08:00`).getTime();
  return { id: date, date, start, end: start + hours * HOUR, breaks: [], ...fields };
};

test('shifts are grouped into twelve weeks by Monday, across a daylight-saving change', () => {
  // March 29 is a Sunday and belongs to the week of March 23, with 8 - 1 + 1 = 8 hours. January 11
  // and April 6 lie one day outside the twelve weeks. The break can start at 0 because only its
  // length counts.
  const shifts = [
    shift('2026-03-29', 8, { breaks: [{ start: 0, end: HOUR }] }),
    shift('2026-03-29', 1),
    shift('2026-03-30', 5),
    shift('2026-01-11', 7),
    shift('2026-04-06', 7),
  ];
  const weeks = lastWeeks(shifts, 12, new Date(2026, 3, 2));
  expect(weeks.map(({ monday }) => monday)).toEqual([
    '2026-01-12',
    '2026-01-19',
    '2026-01-26',
    '2026-02-02',
    '2026-02-09',
    '2026-02-16',
    '2026-02-23',
    '2026-03-02',
    '2026-03-09',
    '2026-03-16',
    '2026-03-23',
    '2026-03-30',
  ]);
  expect(weeks.filter(({ worked }) => worked)).toEqual([
    { monday: '2026-03-23', worked: 8 * HOUR, breaks: HOUR, days: 1 },
    { monday: '2026-03-30', worked: 5 * HOUR, breaks: 0, days: 1 },
  ]);
});

// The axis covers at least one hour, so an empty chart still gets a top of 2. For 61 hours the
// step is 20, and the top is the next multiple, 80.
test.each([
  [0, 2, 2],
  [10, 10, 2],
  [10.01, 15, 5],
  [25, 25, 5],
  [42, 50, 10],
  [61, 80, 20],
])('a chart of %f hours goes up to %i by %i', (hours, top, step) =>
  expect(hoursAxis([{ worked: hours * HOUR } as Week])).toEqual({ top, step }),
);

test('with nine projects, the two smallest are merged into "Other"', () => {
  // The projects have 1 to 9 hours. Seven keep their bars, and "Other" gets 1 + 2 = 3.
  const shifts = Array.from({ length: 9 }, (_, at) =>
    shift('2026-03-02', at + 1, { bookingId: `p${at + 1}` }),
  );
  const bars = hoursByProject(shifts, ({ bookingId }) => bookingId ?? '');
  expect(bars.map(({ name, worked }) => `${name} ${worked / HOUR}`)).toEqual([
    'p9 9',
    'p8 8',
    'p7 7',
    'p6 6',
    'p5 5',
    'p4 4',
    'p3 3',
    'Other 3',
  ]);
  // Eight projects still fit without merging. They stay separate under one name because they are
  // grouped by booking id.
  expect(hoursByProject(shifts.slice(1), () => '')).toHaveLength(8);
});

test('the CSV lists each shift and escapes cells that could start a formula', () => {
  const bookings = new Map<unknown, Booking>([
    ['b', { id: 'b', date: '', title: 'Say "cheese"', client: '@acme, Ltd' }],
  ]);
  // Breaks are rounded only for their own column: 8 hours less 29.6 minutes gives 7.51, whereas 30
  // minutes would give 7.5.
  const half = shift('2026-03-02', 8, {
    bookingId: 'b',
    note: '=1+1',
    breaks: [{ start: 0, end: 29.6 * MINUTE }],
  });
  const running = shift('2026-03-01', 0, { bookingId: 'gone', kind: 'edit', end: null });
  const text = hoursCsv(
    [half, running],
    ({ bookingId }) => bookings.get(bookingId),
    running.start + 20 * MINUTE,
  );
  // The time format depends on the locale, so AM or PM may follow.
  const time = /(\d\d:\d\d( [AP]M)?)/.source;
  expect(text).toMatch(
    new RegExp(
      [
        '^\uFEFFDate,Project,Client,Kind,Start,Finish,Breaks \\(min\\),Worked \\(h\\),Note',
        `2026-03-02,"Say ""cheese""","'@acme, Ltd",shoot,${time},${time},30,7.51,"'=1\\+1"`,
        `2026-03-01,"","",edit,${time},,0,0.33,""\n$`,
      ].join('\n'),
    ),
  );
});
