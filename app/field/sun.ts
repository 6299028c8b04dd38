import { fromDays, overPlace, RAD, toDays, type SkyPosition } from './sky';

/**
 * The sun's place in the sky and the times of its day, by the short formulas that SunCalc made common. A place is
 * good to half a degree. Times come a minute or two late on most days, by four at the most up to 60° of latitude.
 */

/** Each angle of the sun's centre, with the moments at which it rises and sinks through it. */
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

/** Moments of one day. What does not happen on that day is an invalid date. */
export type SunTimes = Record<'solarNoon' | 'nadir' | (typeof ANGLES)[number][1 | 2], Date>;

const { sin, cos, asin, acos, atan2, PI } = Math;
const OBLIQUITY = 23.4397 * RAD;
/** When the count's first mean noon passes Greenwich, in days. */
const J0 = 0.0009;

export function getPosition(date: Date, lat: number, lon: number): SkyPosition {
  const days = toDays(date);
  const { longitude, declination } = sunOn(days);
  const rightAscension = atan2(sin(longitude) * cos(OBLIQUITY), cos(longitude));
  const siderealTime = (280.16 + 360.9856235 * days + lon) * RAD;
  return overPlace(siderealTime - rightAscension, declination, lat * RAD);
}

/** The times of the solar day nearest to `date`: pass the local noon of the day that is meant. */
export function getTimes(date: Date, lat: number, lon: number): SunTimes {
  const west = -lon / 360;
  const cycle = Math.round(toDays(date) - J0 - west);
  const transit = J0 + west + cycle;
  const { anomaly, longitude, declination } = sunOn(transit);
  const correction = 0.0053 * sin(anomaly) - 0.0069 * sin(2 * longitude);
  const noon = transit + correction;

  const times = { solarNoon: fromDays(noon), nadir: fromDays(noon - 0.5) } as SunTimes;
  for (const [angle, morning, evening] of ANGLES) {
    const halfDay = hourAngleAt(angle * RAD, lat * RAD, declination) / (2 * PI);
    times[morning] = fromDays(noon - halfDay);
    times[evening] = fromDays(noon + halfDay);
  }
  return times;
}

/** How far the sun is from its noon when it stands at `altitude`; NaN on a day on which it never does. */
const hourAngleAt = (altitude: number, latitude: number, declination: number): number =>
  acos((sin(altitude) - sin(latitude) * sin(declination)) / (cos(latitude) * cos(declination)));

function sunOn(days: number) {
  const anomaly = (357.5291 + 0.98560028 * days) * RAD;
  const centre = (1.9148 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly)) * RAD;
  const longitude = anomaly + centre + 102.9372 * RAD + PI;
  return { anomaly, longitude, declination: asin(sin(OBLIQUITY) * sin(longitude)) };
}
