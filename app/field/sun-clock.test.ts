/*
 * Checks when a longitude is far enough from the device's clock for times to carry a zone name.
 * The offset is faked per row, while the name itself comes from the machine running the tests.
 */
import { expect, test, vi } from 'vitest';
import { fmtTime } from '../core/base/dates';
import { sunClock } from './sun-clock';

/** Returns a noon date that reports a time zone `offset` hours east of UTC. */
const noonAt = (offset: number): Date =>
  Object.assign(new Date('2026-01-10T12:00Z'), { getTimezoneOffset: () => -offset * 60 });

// Longitude 7.5 at UTC+2 is exactly 1.5 hours off, which is not yet far. At UTC+12, -179 wraps
// round the date line to 0.07 hours.
test.each<[number, number | null | undefined, boolean]>([
  [2, 0, true],
  [2, 15, false],
  [2, 7.5, false],
  [12, -179, false],
  [-10, 170, true],
  [9, 'x' as unknown as number, false],
  [9, NaN, false],
  [9, null, false],
  [9, undefined, false],
])('from UTC%+d, longitude %s is far: %s', (offset, lon, far) => {
  const clock = sunClock(noonAt(offset), lon);
  expect(clock.far).toBe(far);
  expect(clock.zone !== '').toBe(far);
  const when = new Date('2026-01-10T07:31Z');
  expect(clock.fmt(when)).toBe(far ? `${fmtTime(when)} ${clock.zone}` : fmtTime(when));
  expect([clock.fmt(new Date(NaN)), clock.fmt(undefined)]).toEqual(['—', '—']);
});

test('a device that cannot name its zone shows plain times', () => {
  const parts = vi.spyOn(Intl.DateTimeFormat.prototype, 'formatToParts').mockImplementation(() => {
    throw new RangeError('no zone');
  });
  // Longitude -90 is 8 hours off, so only the failed lookup can leave `far` false.
  const { far, zone } = sunClock(noonAt(2), -90);
  parts.mockRestore();
  expect({ far, zone }).toEqual({ far: false, zone: '' });
});
