/** Calculates distances from the tilt of a phone held at a known height, and formats lengths. */
import { RADIANS_PER_DEGREE } from './sky';

export const LENGTH_UNITS = [
  ['m', 'Metres'],
  ['ft', 'Feet'],
] as const;

/** "m" means metres, and "ft" means feet and inches. */
export type LengthUnits = (typeof LENGTH_UNITS)[number][0];

const INCH = 0.0254;
export const FOOT = 12 * INCH;

/** Returns the number of metres in one unit. */
export const metresIn = (units: LengthUnits): number => (units === 'ft' ? FOOT : 1);

/** Converts metres to the given units for an input field, rounded to two decimals. */
export const lengthForInput = (metres: number, units: LengthUnits): number =>
  Math.round((metres / metresIn(units)) * 100) / 100;

export function fmtLen(metres: number, units: LengthUnits): string {
  if (!Number.isFinite(metres)) return '—';
  if (units === 'm') {
    return Math.abs(metres) < 1 ? `${Math.round(metres * 100)} cm` : `${metres.toFixed(2)} m`;
  }
  const inches = Math.round(metres / INCH);
  const size = Math.abs(inches);
  return `${inches < 0 ? '-' : ''}${Math.floor(size / 12)}′ ${size % 12}″`;
}

const slope = (degrees: number): number => Math.tan(degrees * RADIANS_PER_DEGREE);

/**
 * Returns the ground distance to the point that a camera `height` metres up sees at `below` degrees under the
 * horizontal. Returns null if the angle is too close to horizontal or vertical to be reliable.
 */
export const tiltDistance = (height: number, below: number): number | null =>
  below > 0.5 && below < 89.5 ? height / slope(below) : null;

/** Returns the straight-line distance from the camera to the point on the ground that it aims at. */
export const lineOfSight = (height: number, below: number): number =>
  height / Math.sin(below * RADIANS_PER_DEGREE);

/** Returns the height of a subject `distance` metres away whose top is at `elevation` degrees. */
export const tiltHeight = (height: number, distance: number, elevation: number): number =>
  height + distance * slope(elevation);
