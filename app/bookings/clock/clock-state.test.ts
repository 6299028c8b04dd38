/*
 * Checks the clock's state through the texts it produces. Small builders make shifts and breaks
 * relative to one fixed morning, `stateFor` turns them into a state for a given moment, and the
 * two status lines are compared as a pair. The moment is passed in, so no case depends on the real
 * time.
 */
import { expect, test } from 'vitest';
import type { Booking, Break, Shift } from '../../core/store/model';
import { HOUR, MINUTE } from '../hours/shifts';
import { breakSummary, seemsForgotten, stateFor, subLine, timeIsUp } from './clock-state';

/**
 * The 30 minutes are the allowance that the expected break lines count against.
 */
const booking: Booking = { id: 'b', date: '2026-03-02', breakMinutes: 30 };
/**
 * 08:00 on 2 March, as months count from zero. It is local time, so the date agrees with the
 * shifts' `date` in any time zone.
 */
const start = new Date(2026, 2, 2, 8).getTime();
const shift = (fields: Partial<Shift> = {}): Shift => ({
  id: 's',
  bookingId: 'b',
  date: '2026-03-02',
  start,
  end: null,
  breaks: [],
  ...fields,
});
/**
 * An open break that began the given number of minutes before noon. `since(15, 15)` starts at
 * 11:45 and is planned to end at noon exactly, so nothing is left and it already counts as over.
 */
const since = (minutes: number, planned?: number): Break => ({
  start: start + 4 * HOUR - minutes * MINUTE,
  end: null,
  planned,
});
/**
 * A finished break from 09:00 to 09:10.
 */
const lunch: Break = { start: start + HOUR, end: start + HOUR + 10 * MINUTE };

// Each case checks the clock's text at noon, four hours into the shift.
test.each<[string, Shift[], string, string]>([
  ['nothing yet', [], 'not started', ''],
  ['stopped', [shift({ end: start + HOUR })], '1h 00m logged today', ''],
  ['elsewhere', [shift({ bookingId: 'c' })], 'not started', ''],
  ['working', [shift()], 'Working · 4:00:00', ''],
  [
    'after a break',
    [shift({ breaks: [lunch] })],
    'Working · 3:50:00',
    'Breaks today 0h 10m of 30 min approved',
  ],
  [
    'on a break',
    [shift({ breaks: [lunch, since(5, 15)] })],
    'Break · 0:10:00 left of 15 min',
    'Breaks today 0h 15m · 0:15:00 of the approved 30 min left',
  ],
  [
    'just up',
    [shift({ breaks: [since(15, 15)] })],
    'Break over by 0:00:00',
    'Breaks today 0h 15m · 0:15:00 of the approved 30 min left',
  ],
  [
    'long over',
    [shift({ breaks: [since(47, 35)] })],
    'Break over by 0:12:00',
    'Over today’s approved 30 min by 0:17:00',
  ],
  [
    'no length',
    [shift({ breaks: [since(5)] })],
    'On break · 0:05:00',
    'Breaks today 0h 05m · 0:25:00 of the approved 30 min left',
  ],
  [
    'past midnight: the running shift’s day goes on',
    [
      shift({ id: 'earlier', date: '2026-03-01', end: start + HOUR, breaks: [lunch] }),
      shift({ date: '2026-03-01', breaks: [since(15)] }),
    ],
    'On break · 0:15:00',
    'Breaks today 0h 25m · 0:05:00 of the approved 30 min left',
  ],
  [
    'yesterday’s, stopped',
    [
      shift({ date: '2026-03-01', start: start - 24 * HOUR, end: start - 16 * HOUR, breaks: [lunch] }),
      shift({ breaks: [since(5)] }),
    ],
    'On break · 0:05:00',
    'Breaks today 0h 05m · 0:25:00 of the approved 30 min left',
  ],
  [
    'on two devices: the same work and the same break',
    [
      shift({ breaks: [lunch] }),
      shift({ id: 'other', start: start + MINUTE, breaks: [{ ...lunch, start: lunch.start + MINUTE }] }),
    ],
    'Working · 3:50:00',
    'Breaks today 0h 10m of 30 min approved',
  ],
])('%s', (_, shifts, line, breaks) => {
  // In "long over" the break began at 11:13 and was planned until 11:48, so at noon it is 12
  // minutes over, while 47 minutes of break exceed the allowance by 17. Past midnight, the running
  // shift's date selects the shifts, so the earlier 10 minutes count with the current 15. On two
  // devices the overlapping shifts are joined first, or the shared break would count twice.
  const state = stateFor(booking, shifts, start + 4 * HOUR);
  expect([subLine(state), breakSummary(state)]).toEqual([line, breaks]);
});

test('an approved break of zero minutes is used up from the start', () => {
  // No break has been taken, so `over` is 0 - 0. `timeIsUp` stays false because it looks at a
  // planned break, and there is none.
  const state = stateFor({ ...booking, breakMinutes: 0 }, [shift()], start);
  expect([state.over, timeIsUp(state)]).toEqual([0, false]);
});

test('a clock counts as forgotten after sixteen hours', () => {
  // The limit itself is still allowed: one more millisecond tips it.
  const after = (ms: number): boolean => seemsForgotten(stateFor(booking, [shift()], start + ms));
  expect([after(16 * HOUR), after(16 * HOUR + 1)]).toEqual([false, true]);
});
