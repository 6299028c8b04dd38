/*
 * Compares polarisPosition with astronomy-engine at four places in both hemispheres, every two
 * hours through one day.
 */
import { Body, DefineStar, Equator, Horizon, Observer } from 'astronomy-engine';
import { expect, test } from 'vitest';
import { POLARIS, polarisPosition } from './polaris';

test('the position of Polaris matches an ephemeris to 0.02°', () => {
  // DefineStar expects the right ascension in hours, hence the division by 15.
  DefineStar(Body.Star1, POLARIS.rightAscension / 15, POLARIS.declination, 433);
  let [east, west] = [0, 0];
  for (const [lat, lon] of [
    [52.5, 13.4],
    [21.3, -157.9],
    [68, 25],
    [-33.9, 151.2],
  ] as const) {
    const place = new Observer(lat, lon, 0);
    for (let hour = 0; hour < 24; hour += 2) {
      const when = new Date(Date.UTC(2026, 9, 4, hour));
      const { ra, dec } = Equator(Body.Star1, when, place, true, true);
      const real = Horizon(when, place, ra, dec);
      const { altitude, azimuth, offsetFromNorth } = polarisPosition(when, lat, lon);

      expect(Math.abs(altitude - real.altitude)).toBeLessThan(0.02);
      // Both angles must be signed, or 359.9° and -0.1° would seem a full turn apart.
      expect(
        Math.abs(offsetFromNorth - (real.azimuth > 180 ? real.azimuth - 360 : real.azimuth)),
      ).toBeLessThan(0.02);
      expect((offsetFromNorth + 360) % 360).toBeCloseTo(azimuth, 9);
      if (offsetFromNorth > 0) east++;
      else west++;
    }
  }
  // Polaris must have been seen on both sides of north, so that both signs were tested.
  expect(Math.min(east, west)).toBeGreaterThan(0);
});
