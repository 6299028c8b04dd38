import {
  Body,
  Horizon,
  Equator,
  Observer,
  SearchAltitude,
  SearchHourAngle,
  SearchRiseSet,
} from 'astronomy-engine';
import { describe, expect, test } from 'vitest';
import { RAD } from './sky';
import { ANGLES, getPosition, getTimes } from './sun';

/**
 * Place, latitude, longitude, its offset from UTC, and how many minutes sunrise and sunset may lie from an ephemeris.
 * Towards the polar circle the sun crosses the horizon ever more slantwise, and morning and evening differ more.
 */
const PLACES: [string, number, number, number, number][] = [
  ['Quito', -0.18, -78.47, -5, 0.2],
  ['Honolulu', 21.31, -157.86, -10, 0.4],
  ['Sydney', -33.87, 151.21, 10, 0.5],
  ['Tokyo', 35.68, 139.69, 9, 0.5],
  ['London', 51.51, -0.13, 0, 0.8],
  ['Ushuaia', -54.8, -68.3, -3, 0.9],
  ['Helsinki', 60.17, 24.94, 2, 1],
  ['Reykjavik', 64.15, -21.94, 0, 1.5],
  ['Oulu', 65.01, 25.47, 2, 1.7],
];
const HOUR = 3_600_000;
const everyFifthDay = Array.from({ length: 73 }, (_, i) => Date.UTC(2026, 0, 1 + i * 5));

const minutesApart = (a: Date, b: Date | undefined): number =>
  b ? Math.abs(a.getTime() - b.getTime()) / 60_000 : Infinity;

describe('against an ephemeris', () => {
  test.each(PLACES)('%s: the times of each day', (_, lat, lon, offset, minutes) => {
    const place = new Observer(lat, lon, 0);
    for (const midnightThere of everyFifthDay.map(day => day - offset * HOUR)) {
      const midnight = new Date(midnightThere);
      const noon = new Date(midnightThere + 12 * HOUR);
      const times = getTimes(noon, lat, lon);
      const crossing = (way: 1 | -1, from: Date) => SearchRiseSet(Body.Sun, place, way, from, 1)?.date;

      expect(
        minutesApart(times.solarNoon, SearchHourAngle(Body.Sun, place, 0, midnight).time.date),
      ).toBeLessThan(0.1);
      expect(minutesApart(times.sunrise, crossing(1, midnight))).toBeLessThan(minutes);
      expect(minutesApart(times.sunset, crossing(-1, noon))).toBeLessThan(minutes);
    }
  });

  test('each angle is passed at its morning and its evening moment', () => {
    const place = new Observer(40, 0, 0);
    const noon = new Date('2026-03-20T12:00Z');
    const times = getTimes(noon, 40, 0);
    for (const [angle, morning, evening] of ANGLES) {
      const rising = SearchAltitude(Body.Sun, place, 1, new Date('2026-03-20T00:00Z'), 1, angle)?.date;
      const sinking = SearchAltitude(Body.Sun, place, -1, noon, 1, angle)?.date;
      expect(minutesApart(times[morning], rising), morning).toBeLessThan(1);
      expect(minutesApart(times[evening], sinking), evening).toBeLessThan(1);
      const [before, after] = [
        times.solarNoon.getTime() - times[morning].getTime(),
        times[evening].getTime() - times.solarNoon.getTime(),
      ];
      expect(Math.abs(before - after)).toBeLessThan(10);
    }
  });

  test.each(PLACES)('%s: where the sun stands through a day', (_, lat, lon) => {
    const place = new Observer(lat, lon, 0);
    for (let hour = 0; hour < 24; hour++) {
      const when = new Date(Date.UTC(2026, 4, 9, hour));
      const { ra, dec } = Equator(Body.Sun, when, place, true, true);
      const real = Horizon(when, place, ra, dec);
      const shown = getPosition(when, lat, lon);
      const [a, b, between] = [shown.altitude, real.altitude, shown.azimuth - real.azimuth].map(x => x * RAD);
      const apart = Math.acos(Math.sin(a!) * Math.sin(b!) + Math.cos(a!) * Math.cos(b!) * Math.cos(between!));
      expect(apart / RAD).toBeLessThan(0.5);
    }
  });
});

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
  ['no latitude', '2026-03-20', NaN, 25, ANGLES.flatMap(([, ...names]) => names).join(' ')],
])('%s: what does not happen is an invalid date, the rest stands', (_, day, lat, lon, missing) => {
  const times = Object.entries(getTimes(new Date(`${day}T10:00Z`), lat, lon));
  const invalid = times.filter(([, when]) => Number.isNaN(when.getTime()));
  expect(invalid.map(([name]) => name).join(' ')).toBe(missing);
});
