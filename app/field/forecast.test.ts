/*
 * Checks the date window of canForecast under a fake clock, in a time zone where some days last 23
 * or 25 hours.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addDays } from '../core/base/dates';
import { canForecast } from './forecast';

const HOME = process.env.TZ;
afterEach(() => {
  vi.useRealTimers();
  // Assigning undefined would store the text "undefined", so an unset TZ is deleted.
  if (HOME === undefined) delete process.env.TZ;
  else process.env.TZ = HOME;
});

test.each([
  ['an ordinary day', '2026-07-01'],
  ['a day of 23 hours', '2026-03-29'],
  ['the day before it', '2026-03-28'],
  ['a day of 25 hours', '2026-10-25'],
  ['the day before that', '2026-10-24'],
])('%s: forecasts are available from today for 16 days', (_, day) => {
  process.env.TZ = 'Europe/Berlin';
  vi.useFakeTimers();
  for (const time of ['00:00:01', '12:00', '23:59:59']) {
    // Without an offset the string is parsed as local time, so TZ must be set first.
    vi.setSystemTime(new Date(`${day}T${time}`));
    const reached = [-1, 0, 15, 16, 17].map(later => canForecast(addDays(day, later)));
    expect(reached, time).toEqual([false, true, true, true, false]);
  }
  expect([canForecast(''), canForecast('soon')]).toEqual([false, false]);
});
