/** Distances by the tilt of a phone held at a known height, and lengths in words. */
import { RAD } from './sky';

export const LENGTH_UNITS = [
  ['m', 'Metres'],
  ['ft', 'Feet'],
] as const;

/** Metres, or feet and inches. */
export type LengthUnits = (typeof LENGTH_UNITS)[number][0];

const INCH = 0.0254;
export const FOOT = 12 * INCH;

/** Metres in one of the units that a length is typed in. */
export const metresIn = (units: LengthUnits): number => (units === 'ft' ? FOOT : 1);

/** A length as it is typed, to a hundredth. */
export const asTyped = (metres: number, units: LengthUnits): number =>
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

const slope = (degrees: number): number => Math.tan(degrees * RAD);

/**
 * How far the point on the ground is that a camera at `height` metres sees `below` degrees under level; null where
 * the aim is too near to level or to straight down to tell.
 */
export const tiltDistance = (height: number, below: number): number | null =>
  below > 0.5 && below < 89.5 ? height / slope(below) : null;

/** From the camera itself to that point. */
export const lineOfSight = (height: number, below: number): number => height / Math.sin(below * RAD);

/** How tall a subject is that stands `distance` metres away and whose top is seen at `elevation` degrees. */
export const tiltHeight = (height: number, distance: number, elevation: number): number =>
  height + distance * slope(elevation);
