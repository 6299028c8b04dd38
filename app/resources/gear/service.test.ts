/*
 * Checks the service and warranty calculations against a clock fixed at 28 March 2026. The cases
 * cover month arithmetic first, then the due date built on it, and finally the alerts built on
 * that, so a failure in an early table can explain failures in later ones. Many sit on either side
 * of a limit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fmtDate, fmtShort } from '../../core/base/dates';
import type { GearItem } from '../../core/store/model';
import { lastService, monthsLater, serviceDue, serviceState } from './service';

// Months count from 0, so 2 is March. At half an hour before midnight, a calculation based on
// hours or on UTC could land on the wrong day.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 28, 23, 30) }));
afterEach(() => void vi.useRealTimers());

const item = (fields: Partial<GearItem>): GearItem => ({ id: 'cam', ...fields });
const done = (kind: string, date?: string): { id: string; kind: string; date?: string } => ({
  id: kind,
  kind,
  date,
});

// Short months end on their last day, 29 February in the leap year 2024. Fractions are dropped, so
// 12.9 counts as 12, and negative months go back across the year.
test.each([
  ['2024-01-31', 1, '2024-02-29'],
  ['2026-08-31', 6, '2027-02-28'],
  ['2026-03-15', 12.9, '2027-03-15'],
  ['2026-01-31', -2, '2025-11-30'],
])('%s and %d months is %s', (day, months, later) => expect(monthsLater(day, months)).toBe(later));

// In the second case the clean of 1 February is the newest entry that restarts the interval, so
// six months lead to 1 August. The repair in March is passed over.
test.each<[string, Partial<GearItem>, string]>([
  ['from the purchase', { purchased: '2024-01-31', serviceEvery: 1 }, '2024-02-29'],
  [
    'from the newest service, not from a later repair',
    {
      purchased: '2020-01-01',
      serviceEvery: '6',
      log: [done('clean', '2026-02-01'), done('service', '2026-01-01'), done('repair', '2026-03-01')],
    },
    '2026-08-01',
  ],
  ['never, without an interval', { purchased: '2020-01-01', serviceEvery: '' }, ''],
  ['never, for less than a month', { purchased: '2026-03-28', serviceEvery: 0.5 }, ''],
  ['never, without a day to count from', { serviceEvery: 6, log: [done('repair', '2026-01-01')] }, ''],
  ['never, from words in place of a date', { serviceEvery: 6, purchased: 'last spring' }, ''],
])('a service is due %s', (_, fields, due) => expect(serviceDue(item(fields))).toBe(due));

// Dates are compared as text and letters sort after digits, so `unknown` would beat every real
// date if it weren't filtered out.
test('a log entry with an invalid date does not hide a valid service', () => {
  const log = [done('service', '2026-01-01'), done('check', 'unknown'), done('check')];
  expect(lastService(item({ log }))).toBe('2026-01-01');
});

const monthly = (lastDay: string): Partial<GearItem> => ({
  serviceEvery: 1,
  log: [done('service', lastDay)],
});

// A service due today already counts as overdue. One due on 27 April is 30 days away and gets an
// alert; 28 April is 31 and doesn't. Warranties are reported from 60 days before the end, 27 May,
// until 30 days after it, 26 February.
test.each<[Partial<GearItem>, string[]]>([
  [monthly('2026-02-27'), ['due: Service overdue (was due 2026-03-27)']],
  [monthly('2026-02-28'), ['due: Service overdue (was due 2026-03-28)']],
  [monthly('2026-03-27'), ['soon: Service due 2026-04-27']],
  [monthly('2026-03-28'), []],
  [{ warranty: '2026-02-26' }, ['soon: Warranty ended 2026-02-26']],
  [{ warranty: '2026-02-25' }, []],
  [{ warranty: '2026-03-28' }, ['soon: Warranty ends 2026-03-28']],
  [{ warranty: '2026-05-27' }, ['soon: Warranty ends 2026-05-27']],
  [{ warranty: '2026-05-28' }, []],
  [
    { ...monthly('2026-01-01'), warranty: '2026-04-01' },
    ['due: Service overdue (was due 2026-02-01)', 'soon: Warranty ends 2026-04-01'],
  ],
])('on 28 March, %o has the alerts %o', (fields, wanted) => {
  // The table holds ISO dates for readability. They are converted here with the app's own
  // formatter, so its format isn't repeated.
  const words = wanted.map(state => state.replace(/\d{4}-\d{2}-\d{2}/, day => fmtShort(day)));
  expect(serviceState(item(fields)).map(({ level, text }) => `${level}: ${text}`)).toEqual(words);
});

test('a due date in another year includes the year', () => {
  const [overdue] = serviceState(item(monthly('2024-05-12')));
  expect(overdue?.text).toBe(`Service overdue (was due ${fmtDate('2024-06-12')})`);
});
