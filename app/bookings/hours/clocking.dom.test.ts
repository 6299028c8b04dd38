/*
 * Drives the clock through the real store, with the time moved on by hand, and checks the shifts
 * and breaks that result. Only `Date` is faked, so minutes pass just when a test calls `pass`.
 * Each test starts from a blank store at the same moment. Several devices are imitated by storing
 * parallel shifts directly or by merging two edited copies of the database.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeRecord, db, replace, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { mergeDb } from '../../core/store/merge';
import { blank, type Database, type Shift } from '../../core/store/model';
import {
  discardMistake,
  endBreak,
  extendBreak,
  running,
  startBreak,
  startShift,
  stopShift,
} from './clocking';
import { breakMs, MINUTE, workedMs } from './shifts';
import { shiftTimesFrom, typedValuesOf } from './typed-shift';

/**
 * 10 p.m. local time on 2 March, as months count from zero. A shift of more than two hours
 * therefore ends on the next day.
 */
const T0 = new Date(2026, 2, 2, 22).getTime();
const pass = (minutes: number): void => void vi.setSystemTime(Date.now() + minutes * MINUTE);
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: T0 });
  replace(blank());
});
afterEach(() => vi.useRealTimers());

test('an overnight shift is one record with its breaks, dated on the day it began', () => {
  upsert('bookings', { id: 'b', date: '2026-03-02' });
  startShift('b');
  // Refused, because a shift is already running, as is the break of 60 minutes below while the one
  // of 30 is open. Neither leaves a trace in the record.
  startShift('other', 'edit');
  pass(120);
  startBreak(30);
  startBreak(60);
  pass(20);
  endBreak();
  pass(100);
  startBreak(15);
  pass(5);
  // The calls run from left to right, so the second finds no running shift and returns null.
  const [stopped, none] = [stopShift(), stopShift()];
  expect(none).toBeNull();
  expect(running()).toBeNull();
  expect(stopped).toMatchObject({
    id: expect.any(String) as string,
    bookingId: 'b',
    kind: 'shoot',
    date: '2026-03-02',
    start: T0,
    end: T0 + 245 * MINUTE,
    breaks: [
      { start: T0 + 120 * MINUTE, end: T0 + 140 * MINUTE, planned: 30 },
      { start: T0 + 240 * MINUTE, end: T0 + 245 * MINUTE, planned: 15 },
    ],
    updatedAt: T0 + 245 * MINUTE,
  });
  // 245 minutes on the clock less breaks of 20 and 5 minutes leave 220. The planned lengths do not
  // count.
  expect(workedMs(stopped!)).toBe(220 * MINUTE);
  expect(db.shifts).toHaveLength(1);

  // Deleting the booking keeps its shifts.
  remove('bookings', 'b');
  expect(db.shifts).toMatchObject([{ bookingId: null, end: T0 + 245 * MINUTE }]);
});

test('a clock that was started on two devices pauses and stops as one, and other jobs run on', () => {
  const run = (id: string, bookingId: string, minutesAgo: number): Shift => ({
    id,
    bookingId,
    date: '2026-03-02',
    start: T0 - minutesAgo * MINUTE,
    breaks: [],
  });
  // The first running shift decides the default job, so the calls below act on both shifts of "b"
  // and leave the tablet's alone.
  replace({
    ...blank(),
    shifts: [run('laptop', 'b', 50), run('phone', 'b', 60), run('tablet', 'other', 30)],
  });
  startBreak(15);
  pass(10);
  extendBreak(5);
  endBreak();
  const pause = { start: T0, end: T0 + 10 * MINUTE, planned: 20 };
  expect(db.shifts.map(({ breaks }) => breaks)).toEqual([[pause], [pause], []]);
  // The two shifts are joined from the earlier start, the phone's: 60 + 10 minutes, less the break
  // of 10.
  expect(workedMs(running()!)).toBe(60 * MINUTE);

  expect(stopShift()).toMatchObject({ id: 'phone', end: T0 + 10 * MINUTE });
  expect(running()?.id).toBe('tablet');
  expect(workedMs(stopShift('other')!)).toBe(40 * MINUTE);
  expect(running()).toBeNull();
});

test('a clock started by mistake is discarded, but never with the hours that another device clocks', () => {
  startShift('b', 'edit');
  pass(0.5);
  expect(discardMistake('b')).toBe(true);
  expect(db.shifts).toEqual([]);
  startShift('b', 'edit');
  // A second shift on the same job has run for eight hours. One real shift is enough to keep them
  // all, even the one that has just begun.
  upsert('shifts', {
    bookingId: 'b',
    kind: 'shoot',
    start: Date.now() - 480 * MINUTE,
    end: null,
    breaks: [],
  });
  expect(discardMistake('b')).toBe(false);
  expect(db.shifts).toHaveLength(2);
});

test('a break that is corrected on two devices counts once', () => {
  const [start, end] = [T0, T0 + 600 * MINUTE];
  // The break took 60 minutes. Each device corrects it from the same starting copy, and the merged
  // shift must show one corrected length, 45 for instance, and not the sum of 75.
  const pause = { start: T0 + 240 * MINUTE, end: T0 + 300 * MINUTE, planned: 30 };
  const before = { ...blank(), shifts: [{ id: 's', date: '2026-03-02', start, end, breaks: [pause] }] };
  const correct = (breakMin: number): Database => {
    replace(structuredClone(before));
    pass(1);
    changeRecord('shifts', 's', shift => {
      Object.assign(shift, shiftTimesFrom({ ...typedValuesOf(shift), breakMin }, shift));
    });
    return structuredClone(db);
  };
  expect(mergeDb(correct(30), correct(30)).shifts.map(shift => breakMs(shift))).toEqual([30 * MINUTE]);
  expect(mergeDb(correct(30), correct(45)).shifts.map(shift => breakMs(shift))).toEqual([45 * MINUTE]);
});

test('an extension adds to the planned length, or counts from now if the break is long overdue', () => {
  const planned = (): number | undefined => running()?.breaks[0]?.planned;
  expect(extendBreak(5)).toBe(false);
  startShift(null);
  expect(extendBreak(5)).toBe(false);
  startBreak(30);
  pass(31);
  // After 31 minutes, 30 + 5 = 35 is still ahead, so it is used. After 41 minutes, 35 + 5 = 40 has
  // already passed, so the five minutes count from now and give 46.
  expect([extendBreak(5), planned()]).toEqual([true, 35]);
  pass(10);
  expect([extendBreak(5), planned()]).toEqual([true, 46]);
});
