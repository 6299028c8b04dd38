/** What the augmented-reality view measures, and how it says so. */
import { fmtLen, type LengthUnits } from '../range';

/** In metres, within the view. */
export interface Point {
  x: number;
  y: number;
  z: number;
}

export const between = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z);

/** The points of a length, with one more. A third begins the next length. */
export const withPoint = (points: Point[], point: Point): Point[] =>
  points.length > 1 ? [point] : [...points, point];

/**
 * The large figure and the line under it.
 * @param hit where the crosshair meets a surface, when it does
 */
export function readingOf(
  points: Point[],
  hit: Point | null,
  camera: Point,
  units: LengthUnits,
): [length: string, words: string] {
  const [first, second] = points;
  const length = (a: Point, b: Point): string => fmtLen(between(a, b), units);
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
