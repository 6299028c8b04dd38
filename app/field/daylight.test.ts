/*
 * Checks the limits between the kinds of light, and the rounding of day lengths.
 */
import { expect, test } from 'vitest';
import { dayLength, daylightName } from './daylight';

// A limit belongs to the darker side: exactly 6° is already golden hour.
test.each([
  [6.1, 'Daylight'],
  [6, 'Golden hour'],
  [3, 'Golden hour'],
  [-0.8, 'Civil twilight'],
  [-6, 'Blue/nautical'],
  [-12, 'Night'],
])('%d° high: %s', (altitude, light) => {
  expect(daylightName(altitude)).toBe(light);
});

test('the day length is rounded to minutes before it is split into hours', () => {
  // 8 h 59 min 40 s rounds to 540 minutes, so it reads 9h 00m and not 8h 60m.
  const rise = new Date('2026-01-10T08:00:00Z');
  expect(dayLength(rise, new Date('2026-01-10T16:04:31Z'))).toBe('8h 05m');
  expect(dayLength(rise, new Date('2026-01-10T16:59:40Z'))).toBe('9h 00m');
  expect(dayLength(new Date(NaN), new Date(NaN))).toBe('');
});
