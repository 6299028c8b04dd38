/*
 * Checks the calendar functions in zones with different clock changes, and the formatters with
 * changing zones and bad input. The zone is switched through `process.env.TZ`, which the whole
 * process shares, so it is put back after each test together with the real clock.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  addDays,
  daysBetween,
  daysUntil,
  fmtDate,
  fmtLong,
  fmtShort,
  fmtTime,
  parseISO,
  todayISO,
  ymd,
} from './dates';

const HOME = process.env.TZ;
afterEach(() => {
  vi.useRealTimers();
  // Assigning undefined would store the text "undefined" as the zone.
  if (HOME === undefined) delete process.env.TZ;
  else process.env.TZ = HOME;
});

// These zones change their clocks at 02:00, at 01:00 and at midnight. The last one once skipped a whole day.
describe.each(['Europe/London', 'America/New_York', 'America/Havana', 'Australia/Lord_Howe', 'Pacific/Apia'])(
  'in %s',
  zone => {
    beforeEach(() => void (process.env.TZ = zone));

    test('every day of a year is followed by the next, one day later', () => {
      // Zero-padded dates sort as text, so `<` compares days. If `addDays` ever stood still, the
      // `next > day` check would fail and end the loop.
      for (let day = '2026-01-01'; day < '2027-01-01';) {
        const next = addDays(day, 1);
        expect(ymd(parseISO(day))).toBe(day);
        expect(next > day).toBe(true);
        expect(daysBetween(day, next)).toBe(1);
        day = next;
      }
      expect(daysBetween('2026-01-01', '2027-01-01')).toBe(365);
    });

    test('tomorrow is a day away from any hour of today', () => {
      vi.useFakeTimers({ toFake: ['Date'] });
      for (const hour of [0, 3, 12, 23]) {
        // 28 March 2026 is the day before London's clocks go forward. From there, two days ahead
        // is 47 hours, or 1.96 days, which rounds to 2.
        vi.setSystemTime(new Date(2026, 2, 28, hour, 59));
        expect([-1, 0, 1, 2].map(days => daysUntil(addDays(todayISO(), days)))).toEqual([-1, 0, 1, 2]);
      }
    });
  },
);

// The formatters were created on import, before these zone changes, so they would show a wrong day
// if they depended on the zone at that time.
test('a day stays the same day after the device moved to another time zone', () => {
  for (const zone of ['Asia/Tokyo', 'America/Los_Angeles', 'Pacific/Kiritimati']) {
    process.env.TZ = zone;
    expect(fmtShort('2026-03-02')).toMatch(/\b2\b/);
    expect(fmtDate('2026-03-02')).toMatch(/\b2\b.*2026/);
    expect(fmtLong('2026-03-02')).toMatch(/Monday.*2026|2026.*Monday/);
    expect(fmtTime(new Date(2026, 2, 2, 6, 5))).toMatch(/^06:05/);
  }
});

test.each([
  ['2026-02-30', '2026-03-02'],
  ['2025-13-01', '2026-01-01'],
  ['2026-3-2', '2026-03-02'],
])('%s rolls over to %s', (day, real) => expect(ymd(parseISO(day))).toBe(real));

// The pattern must match the whole text, so a missing part or an added time gives NaN parts and an
// invalid Date.
test.each(['', 'soon', '2026-03', '2026-03-', '2026-03-02T10:00', null, undefined])('%j is no day', day => {
  expect(parseISO(day).getTime()).toBeNaN();
  expect(fmtShort(day)).toBe('—');
});

test('what was typed in place of a date is shown as it was typed', () => {
  expect([fmtDate('next spring'), fmtDate(undefined)]).toEqual(['next spring', '']);
});

// `new Date(null)` would be the start of 1970, so `fmtTime` has to turn null into NaN first.
test.each([null, undefined, NaN, new Date(NaN)])('%s is no time', when => expect(fmtTime(when)).toBe('—'));
