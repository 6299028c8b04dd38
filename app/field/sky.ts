/** Converts celestial coordinates to an observer's azimuth and altitude, and names compass directions. */

export interface SkyPosition {
  /** Degrees clockwise from true north, from 0 to 360. */
  azimuth: number;
  /** Degrees above the horizon, or negative below it. Atmospheric refraction is ignored. */
  altitude: number;
}

export const RADIANS_PER_DEGREE = Math.PI / 180;

const DAY = 86_400_000;
const J1970 = 2440588;
const J2000 = 2451545;

/** Returns the days since J2000 (noon on 1 January 2000), the epoch of the astronomical formulas. */
export const daysSinceJ2000 = (when: Date): number => when.getTime() / DAY - 0.5 + J1970 - J2000;

export const dateFromJ2000 = (days: number): Date => new Date((days + J2000 + 0.5 - J1970) * DAY);

/** Normalises an angle in degrees to the range from 0 to 360. */
export const positiveAngle = (degrees: number): number => ((degrees % 360) + 360) % 360;

/** Normalises an angle in degrees to the range from -180 to 180. */
export const signedAngle = (degrees: number): number => positiveAngle(degrees + 180) - 180;

/** Returns the local sidereal time in radians, which is the right ascension currently on the meridian. */
export const siderealTime = (lon: number, days: number): number =>
  (280.46061837 + 360.98564736629 * days + lon) * RADIANS_PER_DEGREE;

/** Converts an hour angle and a declination to azimuth and altitude. All three arguments are in radians. */
export function toHorizontal(hourAngle: number, declination: number, latitude: number): SkyPosition {
  const fromSouth = Math.atan2(
    Math.sin(hourAngle),
    Math.cos(hourAngle) * Math.sin(latitude) - Math.tan(declination) * Math.cos(latitude),
  );
  const altitude = Math.asin(
    Math.sin(latitude) * Math.sin(declination) +
      Math.cos(latitude) * Math.cos(declination) * Math.cos(hourAngle),
  );
  return {
    azimuth: positiveAngle((fromSouth + Math.PI) / RADIANS_PER_DEGREE),
    altitude: altitude / RADIANS_PER_DEGREE,
  };
}

const POINTS = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ');

/** Returns the nearest of the 16 compass points for an azimuth from 0 to 360. */
export const compassPoint = (azimuth: number): string => POINTS[Math.round(azimuth / 22.5) % 16] ?? '—';
