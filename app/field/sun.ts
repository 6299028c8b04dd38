import { fromDays, fullCircle, overPlace, RAD, toDays, type SkyPosition } from './sky';

/**
 * The sun's place in the sky, by the short formulas that SunCalc made common: good to half a degree, finer than any
 * phone's compass. Half a degree is minutes of time, so the times of the day stand on a closer reckoning.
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

export function getPosition(date: Date, lat: number, lon: number): SkyPosition {
  const days = toDays(date);
  const tilt = 23.4397 * RAD;
  const anomaly = (357.5291 + 0.98560028 * days) * RAD;
  const centre = (1.9148 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly)) * RAD;
  const longitude = anomaly + centre + 102.9372 * RAD + PI;
  const rightAscension = atan2(sin(longitude) * cos(tilt), cos(longitude));
  const siderealTime = (280.16 + 360.9856235 * days + lon) * RAD;
  return overPlace(siderealTime - rightAscension, asin(sin(tilt) * sin(longitude)), lat * RAD);
}

/**
 * The times of the solar day nearest to `date`: pass the local noon of the day that is meant. The evening mirrors the
 * morning about solar noon. In truth the sun moves a little north or south meanwhile, which is less than a minute of
 * time up to 60° of latitude.
 */
export function getTimes(date: Date, lat: number, lon: number): SunTimes {
  const meanNoon = Math.round(toDays(date) + lon / 360) - lon / 360;
  const noon = noonNear(noonNear(meanNoon, lon), lon);
  const { declination } = sunOn(noon);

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

/** The sun is a quarter of an hour early or late at most, so that two steps reach its noon to the second. */
function noonNear(days: number, lon: number): number {
  const siderealTime = 280.46062 + 360.98564737 * days + lon;
  const pastNoon = siderealTime - sunOn(days).rightAscension / RAD;
  return days - (fullCircle(pastNoon + 180) - 180) / 360;
}

/** Where the sun stands among the stars of the day, good to a hundredth of a degree in this century and the last. */
function sunOn(days: number): { rightAscension: number; declination: number } {
  const anomaly = (357.52911 + 0.98560028 * days) * RAD;
  const centre = 1.9146 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly);
  const longitude = (280.4608 + 0.98564736 * days + centre) * RAD;
  const tilt = (23.43929 - 3.563e-7 * days) * RAD;
  return {
    rightAscension: atan2(cos(tilt) * sin(longitude), cos(longitude)),
    declination: asin(sin(tilt) * sin(longitude)),
  };
}
