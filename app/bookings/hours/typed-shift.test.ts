/*
 * Checks the way from a stored shift to the form's values and back to times. The form shows only
 * minutes and one break total, so saving must keep whatever the user didn't edit. The test bodies
 * run in Europe/London, whose clock changes make some nights shorter or longer, and the previous
 * zone is restored afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Shift } from '../../core/store/model';
import { HOUR, MINUTE, workedMs } from './shifts';
import { typedValuesOf, shiftTimesFrom, type TypedShift } from './typed-shift';

const HOME = process.env.TZ;
beforeEach(() => void (process.env.TZ = 'Europe/London'));
afterEach(() => {
  // Assigning undefined would store the text "undefined" as the zone.
  if (HOME === undefined) delete process.env.TZ;
  else process.env.TZ = HOME;
});

const at = (text: string): number => new Date(text).getTime();
const typed = (fields: Partial<TypedShift>): TypedShift => ({
  bookingId: '',
  kind: 'shoot',
  date: '2026-03-02',
  start: '08:00',
  end: '18:00',
  breakMin: 0,
  note: '',
  ...fields,
});
/**
 * The date is taken from the text as written, so with an offset it can differ from the date in
 * London.
 */
const shift = (start: string, end: string | null, ...breaks: Shift['breaks']): Shift => ({
  id: 's',
  date: start.slice(0, 10),
  start: at(start),
  end: end === null ? null : at(end),
  breaks,
});
/** Returns the shift as it would be saved after these edits in its form. */
const corrected = (stored: Shift, change: Partial<TypedShift>, now?: number): Shift => ({
  ...stored,
  ...shiftTimesFrom({ ...typedValuesOf(stored), ...change }, stored, now),
});

// A finish that isn't later than the start falls on the next day, so 08:00 to 08:00 is 24 hours.
// Nights count the time that really passed, not the difference on the clock.
test.each([
  ['a day', { start: '08:00', end: '18:00', breakMin: 30 }, 9.5],
  ['a night', { start: '22:00', end: '06:00' }, 8],
  ['the night the clocks go forward', { date: '2026-03-28', start: '22:00', end: '06:00' }, 7],
  ['the night they go back', { date: '2026-10-24', start: '22:00', end: '06:00' }, 9],
  ['until the same time', { start: '08:00', end: '08:00' }, 24],
  ['a break longer than the work', { start: '08:00', end: '08:30', breakMin: 60 }, 0],
  ['an empty break', { breakMin: '' as const }, 10],
])('%s, as typed', (_, fields, hours) => {
  const times = shiftTimesFrom(typed(fields));
  expect(workedMs({ id: 's', ...times })).toBe(hours * HOUR);
  expect(times.date).toBe(typed(fields).date);
});

// Rebuilding these from the form's values would change them. Both ends of the half minute show as
// 08:00, which would become 24 hours, and thirty hours would shrink to 6.
test.each([
  ['half a minute', shift('2026-03-02T08:00:10', '2026-03-02T08:00:40')],
  ['thirty hours', shift('2026-03-02T08:00:00', '2026-03-03T14:00:00')],
  ['the repeated hour when daylight saving ends', shift('2026-10-25T01:30:00Z', '2026-10-25T05:00:00Z')],
  [
    'breaks to the second',
    shift('2026-03-02T08:00:00', '2026-03-02T18:00:00', {
      start: at('2026-03-02T12:00:00'),
      end: at('2026-03-02T12:29:31'),
      planned: 30,
    }),
  ],
  ['a running shift on a break', shift('2026-03-02T08:00:00', null, { start: at('2026-03-02T12:00:00') })],
])('%s stays as it was when only the note changes', (_, stored) => {
  expect(corrected(stored, { note: 'Rain' })).toEqual(stored);
});

test('a correction changes what was typed and keeps the rest', () => {
  const hours = (stored: Shift, change: Partial<TypedShift>): number =>
    workedMs(corrected(stored, change)) / HOUR;
  // Editing the date, start or finish recalculates the length from the clock times, so 08:00 to
  // 14:00 becomes 6 hours. Editing only the break keeps the 30 hours and subtracts 1.
  const long = shift('2026-03-02T08:00:00', '2026-03-03T14:00:00');
  expect(hours(long, { date: '2026-03-01' })).toBe(6);
  expect(hours(long, { start: '07:00' })).toBe(7);
  expect(hours(long, { end: '18:00' })).toBe(10);
  expect(hours(long, { breakMin: 60 })).toBe(29);

  const night = shift('2026-03-02T22:00:00', '2026-03-03T06:00:00');
  expect(hours(night, { start: '05:00' })).toBe(1);
  expect(hours(night, { date: '2026-03-28' })).toBe(7);

  // 01:30 occurs twice that night. The untouched start must stay at the second one; the first
  // would give 5.5 hours.
  const autumn = shift('2026-10-25T01:30:00Z', '2026-10-25T05:00:00Z');
  expect(hours(autumn, { end: '06:00' })).toBe(4.5);

  // Editing the times drops the stored seconds, so the result matches the minutes shown.
  expect(hours(shift('2026-03-02T08:00:50', '2026-03-02T18:00:00'), { end: '17:00' })).toBe(9);
});

test('a finish typed for a running shift ends its break now, and never before it began', () => {
  const since = at('2026-03-02T12:00:00');
  const resting = shift('2026-03-02T08:00:00', null, { start: since, planned: 30 });
  const now = since + 20 * MINUTE;
  // The break ends at the finish or now, whichever is earlier, but not before its own start. With
  // now at 12:20, a finish at 13:20 gives 12:20, 12:10 gives 12:10, and 11:00 gives 12:00.
  const ends = ['13:20', '12:10', '11:00'].map(end => corrected(resting, { end }, now).breaks[0]?.end);
  expect(ends).toEqual([now, since + 10 * MINUTE, since]);

  const again = corrected(shift('2026-03-02T08:00:00', '2026-03-02T18:00:00'), { end: '' });
  expect(again.end).toBeNull();
});

test('a break that was left open in a finished shift ended with it, whatever is corrected later', () => {
  // One device stopped the clock, and another one had started a break.
  const stopped = shift('2026-03-02T08:00:00', '2026-03-02T18:00:00', { start: at('2026-03-02T17:00:00') });
  expect([workedMs(stopped) / HOUR, typedValuesOf(stopped).breakMin]).toEqual([9, 60]);
  const changes = [{ end: '20:00' }, { date: '2026-03-01' }, { breakMin: 30 }, { end: '' }];
  const now = at('2026-03-02T21:00:00');
  // The open break stays fixed at 17:00 to 18:00. Moving the finish to 20:00 thus gives 12 - 1 =
  // 11 hours, and clearing it gives 13 - 1 = 12 by 21:00.
  expect(changes.map(change => workedMs(corrected(stopped, change, now), now) / HOUR)).toEqual([
    11, 9, 9.5, 12,
  ]);
});

test('after a flight, a finish typed for a running shift leaves its start and its break where they were', () => {
  // The shift began at 01:00 on March 3 in London, but its date is still March 2. Rebuilding the
  // start from that date and the time shown would move it back a day.
  const evening = shift('2026-03-02T20:00:00-05:00', null, { start: at('2026-03-03T02:00:00Z') });
  const landed = at('2026-03-03T09:00:00Z');
  expect(corrected(evening, { end: '05:00' }, landed)).toEqual({
    ...evening,
    end: at('2026-03-03T05:00:00Z'),
    breaks: [{ start: at('2026-03-03T02:00:00Z'), end: at('2026-03-03T05:00:00Z') }],
  });
});
