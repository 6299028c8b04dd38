/**
 * Where the phone's back camera points, from what its orientation sensor tells. All three angles count: a phone held
 * upright with a slight roll reports them far from those of one without, though it looks the same way.
 */
import { fullCircle, RAD } from './sky';

/** What is read of a `DeviceOrientationEvent`. Some phones add a compass heading of their own. */
export interface OrientationReading {
  alpha: number | null;
  beta: number | null;
  gamma: number | null;
  absolute: boolean;
  webkitCompassHeading?: number | null;
}

const { sin, cos, asin, atan2, hypot } = Math;

/** Degrees clockwise from magnetic north; null when the reading knows only how far the phone was turned. */
export function headingOf(reading: OrientationReading): number | null {
  const compass = reading.webkitCompassHeading;
  if (typeof compass === 'number' && Number.isFinite(compass)) return compass;
  if (!reading.absolute || reading.alpha == null) return null;

  const alpha = reading.alpha * RAD;
  const beta = (reading.beta ?? 90) * RAD;
  const gamma = (reading.gamma ?? 0) * RAD;
  const east = -cos(alpha) * sin(gamma) - sin(alpha) * sin(beta) * cos(gamma);
  const north = -sin(alpha) * sin(gamma) + cos(alpha) * sin(beta) * cos(gamma);
  // Lying flat, the camera looks straight down: what is left is the way the phone's top edge points.
  if (hypot(east, north) < 1e-9) return fullCircle(-reading.alpha);
  return fullCircle(atan2(east, north) / RAD);
}

/** Degrees that the camera looks above level, negative below; null when the reading has no tilt. */
export function pitchOf(reading: OrientationReading): number | null {
  if (reading.beta == null) return null;
  return asin(-cos(reading.beta * RAD) * cos((reading.gamma ?? 0) * RAD)) / RAD;
}
