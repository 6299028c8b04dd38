/** Labels for the sun's altitude and the length of a day. */
import { pad } from '../core/base/dates';

/** Names the kind of light for a solar altitude in degrees. */
export function daylightName(altitude: number): string {
  if (altitude > 6) return 'Daylight';
  if (altitude > -0.8) return 'Golden hour';
  if (altitude > -6) return 'Civil twilight';
  return altitude > -12 ? 'Blue/nautical' : 'Night';
}

/** Formats the day length as "8h 05m". Returns an empty string if the sun doesn't both rise and set. */
export function dayLength(sunrise: Date, sunset: Date): string {
  const minutes = Math.round((sunset.getTime() - sunrise.getTime()) / 60_000);
  return Number.isNaN(minutes) ? '' : `${Math.floor(minutes / 60)}h ${pad(minutes % 60)}m`;
}
