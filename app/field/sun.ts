/** The sun's place in the sky, good to a fiftieth of a degree in this century and the last, and the times of its day. */
import { fromDays, overPlace, RAD, shortWay, siderealTime, toDays, type SkyPosition } from './sky';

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

const { sin, cos, asin, acos, atan2 } = Math;

export function getPosition(date: Date, lat: number, lon: number): SkyPosition {
  const { pastNoon, declination } = sunOver(lon, toDays(date));
  return overPlace(pastNoon, declination, lat * RAD);
}

/** The times of the solar day nearest to `date`: pass the local noon of the day that is meant. */
export function getTimes(date: Date, lat: number, lon: number): SunTimes {
  const meanNoon = Math.round(toDays(date) + lon / 360) - lon / 360;
  const noon = momentNear(meanNoon, lon, () => 0);
  const times = { solarNoon: fromDays(noon), nadir: fromDays(noon - 0.5) } as SunTimes;
  for (const [angle, morning, evening] of ANGLES) {
    const fromNoon = (declination: number): number => hourAngleAt(angle * RAD, lat * RAD, declination);
    const rising = momentNear(noon, lon, declination => -fromNoon(declination));
    const sinking = momentNear(noon, lon, fromNoon);
    // Near the poles there is a day on which the sun only rises, or only sets: it counts to those without either.
    const both = !Number.isNaN(rising + sinking);
    times[morning] = fromDays(both ? rising : NaN);
    times[evening] = fromDays(both ? sinking : NaN);
  }
  return times;
}

/** How far the sun is from its noon when it stands at `altitude`; NaN on a day on which it never does. */
const hourAngleAt = (altitude: number, latitude: number, declination: number): number =>
  acos((sin(altitude) - sin(latitude) * sin(declination)) / (cos(latitude) * cos(declination)));

/**
 * The moment near `days` at which the sun is as far past its noon as `wanted` says. That depends on its declination, which
 * moves on meanwhile, so that the moment is found step by step.
 */
function momentNear(days: number, lon: number, wanted: (declination: number) => number): number {
  let moment = days;
  for (let step = 0; step < 3; step++) {
    const { pastNoon, declination } = sunOver(lon, moment);
    moment -= shortWay((pastNoon - wanted(declination)) / RAD) / 360;
  }
  return moment;
}

/** How far the sun is past due south of a place, and how far north of the equator. */
function sunOver(lon: number, days: number): { pastNoon: number; declination: number } {
  const anomaly = (357.52911 + 0.98560028 * days) * RAD;
  const centre = 1.9146 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly);
  const longitude = (280.4608 + 0.98564736 * days + centre) * RAD;
  const tilt = (23.43929 - 3.563e-7 * days) * RAD;
  const rightAscension = atan2(cos(tilt) * sin(longitude), cos(longitude));
  return {
    pastNoon: siderealTime(lon, days) - rightAscension,
    declination: asin(sin(tilt) * sin(longitude)),
  };
}
