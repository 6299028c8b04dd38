/** What the sun's height and the length of a day are called. */
import { pad } from '../core/base/dates';

/** Names the light by the sun's height in degrees. */
export function lightAt(altitude: number): string {
  if (altitude > 6) return 'Daylight';
  if (altitude > -0.8) return 'Golden hour';
  if (altitude > -6) return 'Civil twilight';
  return altitude > -12 ? 'Blue/nautical' : 'Night';
}

/** "8h 05m", or nothing on a day without a sunrise. */
export function dayLength(sunrise: Date, sunset: Date): string {
  const minutes = Math.round((sunset.getTime() - sunrise.getTime()) / 60_000);
  return Number.isNaN(minutes) ? '' : `${Math.floor(minutes / 60)}h ${pad(minutes % 60)}m`;
}
