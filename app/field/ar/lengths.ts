/** The points and readouts of the augmented reality (AR) measuring tool. */
import { fmtLen, type LengthUnits } from '../range';

/** A position in the AR session's local space, in metres. */
export interface Point {
  x: number;
  y: number;
  z: number;
}

const distanceBetween = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z);

/** Adds a point to the measurement. A third point starts a new measurement. */
export const withPoint = (points: Point[], point: Point): Point[] =>
  points.length > 1 ? [point] : [...points, point];

/**
 * Returns the large readout and the hint below it. `hit` is the point where the crosshair meets a surface, or null if
 * no surface was found.
 */
export function arReadout(
  points: Point[],
  hit: Point | null,
  camera: Point,
  units: LengthUnits,
): [length: string, words: string] {
  const [first, second] = points;
  const length = (a: Point, b: Point): string => fmtLen(distanceBetween(a, b), units);
  if (first && second)
    return [length(first, second), 'Length between the two points · Reset to measure again'];
  if (!hit) return ['—', 'Move the phone slowly over a surface to find it'];
  return [
    length(camera, hit),
    first
      ? `From point 1: ${length(first, hit)} · tap Set point`
      : 'Distance from the camera to the surface · tap Set point to start a length',
  ];
}
