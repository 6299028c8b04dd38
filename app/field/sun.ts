/**
 * Calculates the sun's position (accurate to 0.02° from 1900 to 2100) and the times of sunrise, sunset and twilight.
 */
import {
  dateFromJ2000,
  toHorizontal,
  RADIANS_PER_DEGREE,
  signedAngle,
  siderealTime,
  daysSinceJ2000,
  type SkyPosition,
} from './sky';

/** Each row has an altitude of the sun's centre, and the names of the morning and evening times when it is crossed. */
export const ANGLES = [
  [-0.833, 'sunrise', 'sunset'],
  [-0.3, 'sunriseEnd', 'sunsetStart'],
  [-6, 'dawn', 'dusk'],
  [-12, 'nauticalDawn', 'nauticalDusk'],
  [-18, 'nightEnd', 'night'],
  [6, 'goldenHourEnd', 'goldenHour'],
  [-4, 'blueHourEnd', 'blueHourStart'],
  [-8, 'blueHour', 'blueHourDusk'],
] as const;

/** The solar events of one day. An event that doesn't occur on that day is an invalid Date. */
export type SunTimes = Record<'solarNoon' | 'nadir' | (typeof ANGLES)[number][1 | 2], Date>;

const { sin, cos, asin, atan2 } = Math;

export function getPosition(date: Date, lat: number, lon: number): SkyPosition {
  const { hourAngle, declination } = sunOver(lon, daysSinceJ2000(date));
  return toHorizontal(hourAngle, declination, lat * RADIANS_PER_DEGREE);
}

/** Returns the events of the solar day nearest to `date`. Pass local noon to be sure of getting the intended day. */
export function getTimes(date: Date, lat: number, lon: number): SunTimes {
  const meanNoon = Math.round(daysSinceJ2000(date) + lon / 360) - lon / 360;
  const noon = noonNear(meanNoon, lon);
  const times = { solarNoon: dateFromJ2000(noon), nadir: dateFromJ2000(noon - 0.5) } as SunTimes;
  for (const [angle, morning, evening] of ANGLES) {
    times[morning] = dateFromJ2000(crossing(angle, noon - 0.5, noon, lat, lon));
    times[evening] = dateFromJ2000(crossing(angle, noon + 0.5, noon, lat, lon));
  }
  return times;
}

/** Bisecting half a day this many times gives a precision better than 0.1 s. */
const BISECTIONS = 19;

/**
 * Finds when the sun passes `angle` between a solar midnight and noon, both in days. Returns NaN if it doesn't. Morning and
 * evening are searched separately, because near the poles the sun can rise on a day on which it doesn't set.
 */
function crossing(angle: number, midnight: number, noon: number, lat: number, lon: number): number {
  const isAbove = (days: number): boolean => {
    const { hourAngle, declination } = sunOver(lon, days);
    return toHorizontal(hourAngle, declination, lat * RADIANS_PER_DEGREE).altitude > angle;
  };
  let [below, above] = [midnight, noon];
  if (isAbove(below) || !isAbove(above)) return NaN;
  for (let step = 0; step < BISECTIONS; step++) {
    const middle = (below + above) / 2;
    if (isAbove(middle)) above = middle;
    else below = middle;
  }
  return above;
}

/** Refines an estimate of solar noon, in days. */
function noonNear(days: number, lon: number): number {
  let noon = days;
  for (let step = 0; step < 3; step++)
    noon -= signedAngle(sunOver(lon, noon).hourAngle / RADIANS_PER_DEGREE) / 360;
  return noon;
}

/** Returns the sun's hour angle at a longitude, and its declination, both in radians. */
function sunOver(lon: number, days: number): { hourAngle: number; declination: number } {
  const anomaly = (357.52911 + 0.98560028 * days) * RADIANS_PER_DEGREE;
  const centre = 1.9146 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly);
  const longitude = (280.4608 + 0.98564736 * days + centre) * RADIANS_PER_DEGREE;
  const tilt = (23.43929 - 3.563e-7 * days) * RADIANS_PER_DEGREE;
  const rightAscension = atan2(cos(tilt) * sin(longitude), cos(longitude));
  return {
    hourAngle: siderealTime(lon, days) - rightAscension,
    declination: asin(sin(tilt) * sin(longitude)),
  };
}
