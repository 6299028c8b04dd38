/*
 * Compares the sun's calculated position and event times with astronomy-engine, for places from
 * the equator to the Arctic Circle. A table of extreme days then checks which events are reported
 * as invalid dates.
 */
import {
  Body,
  Equator,
  Horizon,
  Observer,
  SearchAltitude,
  SearchHourAngle,
  SearchRiseSet,
} from 'astronomy-engine';
import { describe, expect, test } from 'vitest';
import { RADIANS_PER_DEGREE } from './sky';
import { ANGLES, getPosition, getTimes } from './sun';

/** Each row has a name, latitude, longitude and UTC offset in hours. */
const PLACES: [string, number, number, number][] = [
  ['Quito', -0.18, -78.47, -5],
  ['Honolulu', 21.31, -157.86, -10],
  ['Sydney', -33.87, 151.21, 10],
  ['Tokyo', 35.68, 139.69, 9],
  ['London', 51.51, -0.13, 0],
  ['Ushuaia', -54.8, -68.3, -3],
  ['Helsinki', 60.17, 24.94, 2],
  ['Reykjavik', 64.15, -21.94, 0],
  ['Rovaniemi', 66.5, 25.73, 2],
];
const HOUR = 3_600_000;
/**
 * 73 steps of five days span the whole year, so both solstices and equinoxes are approached.
 */
const everyFifthDay = Array.from({ length: 73 }, (_, i) => Date.UTC(2026, 0, 1 + i * 5));

const minutesApart = (a: Date, b: Date): number => Math.abs(a.getTime() - b.getTime()) / 60_000;

describe('against an ephemeris', () => {
  test.each(PLACES)('%s: the times of each day, to the minute', (_, lat, lon, offset) => {
    const place = new Observer(lat, lon, 0);
    // Shifts UTC midnight to midnight at the place: for Tokyo, at +9, the day starts at 15:00 UTC
    // on the day before. Adding 12 hours then gives the local noon that `getTimes` needs to pick
    // the intended day.
    for (const midnightThere of everyFifthDay.map(day => day - offset * HOUR)) {
      const midnight = new Date(midnightThere);
      const times = getTimes(new Date(midnightThere + 12 * HOUR), lat, lon);
      const noon = SearchHourAngle(Body.Sun, place, 0, midnight).time.date;
      expect(minutesApart(times.solarNoon, noon)).toBeLessThan(0.1);

      // The sunrise row uses the library's own rise and set search, which allows for refraction
      // and the sun's radius itself. The other rows search for the plain altitude of the centre.
      for (const [angle, morning, evening] of ANGLES) {
        // Search the half day before noon for the morning event, and the half day after it for the evening event.
        const [rising, sinking] = ([1, -1] as const).map(way =>
          morning === 'sunrise'
            ? SearchRiseSet(Body.Sun, place, way, noon, -way / 2)
            : SearchAltitude(Body.Sun, place, way, noon, -way / 2, angle),
        );
        const day = `${midnight.toISOString()} ${morning}`;
        // When the library finds no event within the half day, the calculated time must be an
        // invalid date, which converts to NaN.
        for (const [shown, real] of [
          [times[morning], rising],
          [times[evening], sinking],
        ] as const)
          if (real) expect(minutesApart(shown, real.date), day).toBeLessThan(1);
          else expect(Number(shown), day).toBeNaN();
      }
    }
  });

  test.each(PLACES)('%s: the sun’s position through a day', (_, lat, lon) => {
    const place = new Observer(lat, lon, 0);
    for (let hour = 0; hour < 24; hour++) {
      const when = new Date(Date.UTC(2026, 4, 9, hour));
      const { ra, dec } = Equator(Body.Sun, when, place, true, true);
      // Without a refraction argument the result is the geometric altitude, as in `getPosition`.
      const real = Horizon(when, place, ra, dec);
      const shown = getPosition(when, lat, lon);
      const [a, b, between] = [shown.altitude, real.altitude, shown.azimuth - real.azimuth].map(
        x => x * RADIANS_PER_DEGREE,
      );
      // Measures the angle between the two directions on the sky. Comparing azimuths directly
      // would exaggerate errors near the zenith and fail across 0°/360°.
      const apart = Math.acos(Math.sin(a!) * Math.sin(b!) + Math.cos(a!) * Math.cos(b!) * Math.cos(between!));
      expect(apart / RADIANS_PER_DEGREE).toBeLessThan(0.02);
    }
  });
});

// Missing names are listed in `ANGLES` order, morning before evening. At 60° north in June the
// midnight sun is about 6.6° below the horizon, so dusk occurs but the -8° events don't. In Tromsø
// only the evening half of the first row is missing, because the sun still rises that day.
test.each<[string, string, number, number, string]>([
  ['an ordinary day', '2026-03-20', 60, 25, ''],
  [
    'a summer night that stays light',
    '2026-06-21',
    60,
    25,
    'nauticalDawn nauticalDusk nightEnd night blueHour blueHourDusk',
  ],
  [
    'a winter day without sun',
    '2026-12-21',
    70,
    25,
    'sunrise sunset sunriseEnd sunsetStart goldenHourEnd goldenHour',
  ],
  ['a summer day without end', '2026-06-21', 78, 25, ANGLES.flatMap(([, ...names]) => names).join(' ')],
  [
    'the day the midnight sun begins in Tromsø',
    '2026-05-18',
    69.65,
    18.96,
    `sunset ${ANGLES.slice(2)
      .flatMap(([angle, ...names]) => (angle < 0 ? names : []))
      .join(' ')}`,
  ],
  ['no latitude', '2026-03-20', NaN, 25, ANGLES.flatMap(([, ...names]) => names).join(' ')],
])('%s: only the events that do not occur are invalid dates', (_, day, lat, lon, missing) => {
  const times = Object.entries(getTimes(new Date(`${day}T10:00Z`), lat, lon));
  const invalid = times.filter(([, when]) => Number.isNaN(when.getTime()));
  expect(invalid.map(([name]) => name).join(' ')).toBe(missing);
});
