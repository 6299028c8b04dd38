/** Calculates the position of Polaris in the sky. */
import { toHorizontal, RADIANS_PER_DEGREE, siderealTime, daysSinceJ2000, type SkyPosition } from './sky';

interface PolarisPosition extends SkyPosition {
  /** The azimuth as a signed angle: east of true north positive, west of it negative. */
  offsetFromNorth: number;
}

/** The J2000 coordinates of Polaris, in degrees. */
export const POLARIS = { rightAscension: 37.95456067, declination: 89.26410897 };

const { sin, cos, asin, atan2 } = Math;
const ARCSECOND = RADIANS_PER_DEGREE / 3600;

export function polarisPosition(date: Date, lat: number, lon: number): PolarisPosition {
  const days = daysSinceJ2000(date);
  const { rightAscension, declination } = precessed(days / 36525);
  const position = toHorizontal(
    siderealTime(lon, days) - rightAscension,
    declination,
    lat * RADIANS_PER_DEGREE,
  );
  const { azimuth } = position;
  return { ...position, offsetFromNorth: azimuth > 180 ? azimuth - 360 : azimuth };
}

/**
 * Returns the star's coordinates `t` centuries after J2000, using the IAU 1976 precession angles. Precession matters
 * this close to the pole: the right ascension shifts by more than eight degrees in 25 years.
 */
function precessed(t: number) {
  const zeta = (2306.2181 * t + 0.30188 * t ** 2 + 0.017998 * t ** 3) * ARCSECOND;
  const z = (2306.2181 * t + 1.09468 * t ** 2 + 0.018203 * t ** 3) * ARCSECOND;
  const theta = (2004.3109 * t - 0.42665 * t ** 2 - 0.041833 * t ** 3) * ARCSECOND;

  const from = POLARIS.rightAscension * RADIANS_PER_DEGREE + zeta;
  const height = POLARIS.declination * RADIANS_PER_DEGREE;
  const a = cos(height) * sin(from);
  const b = cos(theta) * cos(height) * cos(from) - sin(theta) * sin(height);
  const c = sin(theta) * cos(height) * cos(from) + cos(theta) * sin(height);
  return { rightAscension: atan2(a, b) + z, declination: asin(c) };
}
