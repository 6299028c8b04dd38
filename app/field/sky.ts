/** Where a point of the sky stands over a place, and what its direction is called. */

export interface SkyPosition {
  /** Degrees clockwise from true north: 0 up to 360. */
  azimuth: number;
  /** Degrees above the horizon, negative below it. The air's refraction is left out. */
  altitude: number;
}

export const RAD = Math.PI / 180;

const DAY = 86_400_000;
const J1970 = 2440588;
const J2000 = 2451545;

/** Days since noon of 1 January 2000, the moment that the formulas of the sky count from. */
export const toDays = (when: Date): number => when.getTime() / DAY - 0.5 + J1970 - J2000;

export const fromDays = (days: number): Date => new Date((days + J2000 + 0.5 - J1970) * DAY);

/** Any angle in degrees, brought into 0 up to 360. */
export const fullCircle = (degrees: number): number => ((degrees % 360) + 360) % 360;

/** The same angle by the shorter way round: from -180 up to 180. */
export const shortWay = (degrees: number): number => fullCircle(degrees + 180) - 180;

/** How far the sky has turned over a place, in radians: the right ascension of what stands due south there. */
export const siderealTime = (lon: number, days: number): number =>
  (280.46061837 + 360.98564736629 * days + lon) * RAD;

/** The three angles are in radians. The hour angle is how far the point has gone past due south. */
export function overPlace(hourAngle: number, declination: number, latitude: number): SkyPosition {
  const fromSouth = Math.atan2(
    Math.sin(hourAngle),
    Math.cos(hourAngle) * Math.sin(latitude) - Math.tan(declination) * Math.cos(latitude),
  );
  const altitude = Math.asin(
    Math.sin(latitude) * Math.sin(declination) +
      Math.cos(latitude) * Math.cos(declination) * Math.cos(hourAngle),
  );
  return { azimuth: fullCircle((fromSouth + Math.PI) / RAD), altitude: altitude / RAD };
}

const POINTS = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ');

/** The nearest of the sixteen compass points for an azimuth from 0 up to 360. */
export const compassPoint = (azimuth: number): string => POINTS[Math.round(azimuth / 22.5) % 16] ?? '—';
