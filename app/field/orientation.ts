/**
 * Derives the back camera's heading and pitch from the orientation sensor. All three angles are needed: when the phone
 * is upright, a slight roll changes alpha and gamma a lot, although the camera points the same way.
 */
import { positiveAngle, RADIANS_PER_DEGREE } from './sky';

/** The fields that we use from a `DeviceOrientationEvent`. Only iOS provides `webkitCompassHeading`. */
export interface OrientationReading {
  alpha: number | null;
  beta: number | null;
  gamma: number | null;
  absolute: boolean;
  webkitCompassHeading?: number | null;
}

const { sin, cos, asin, atan2, hypot } = Math;

/** Returns the heading in degrees clockwise from magnetic north, or null if the reading is only relative. */
export function headingOf(reading: OrientationReading): number | null {
  const compass = reading.webkitCompassHeading;
  if (typeof compass === 'number' && Number.isFinite(compass)) return compass;
  if (!reading.absolute || reading.alpha == null) return null;

  const alpha = reading.alpha * RADIANS_PER_DEGREE;
  const beta = (reading.beta ?? 90) * RADIANS_PER_DEGREE;
  const gamma = (reading.gamma ?? 0) * RADIANS_PER_DEGREE;
  const east = -cos(alpha) * sin(gamma) - sin(alpha) * sin(beta) * cos(gamma);
  const north = -sin(alpha) * sin(gamma) + cos(alpha) * sin(beta) * cos(gamma);
  // When the phone lies flat, the camera has no heading. Use the direction of the phone's top edge.
  if (hypot(east, north) < 1e-9) return positiveAngle(-reading.alpha);
  return positiveAngle(atan2(east, north) / RADIANS_PER_DEGREE);
}

/** Returns the camera's angle above the horizontal in degrees (negative below), or null if the reading has no tilt. */
export function pitchOf(reading: OrientationReading): number | null {
  if (reading.beta == null) return null;
  return (
    asin(-cos(reading.beta * RADIANS_PER_DEGREE) * cos((reading.gamma ?? 0) * RADIANS_PER_DEGREE)) /
    RADIANS_PER_DEGREE
  );
}
