/** The turn and tilt needed to point the phone's camera at a target in the sky. */
import { positiveAngle, signedAngle, type SkyPosition } from './sky';

export interface Aim {
  /** Degrees clockwise from true north. */
  trueHeading: number;
  /** Degrees to turn, from -180 up to 180: positive to the right. */
  turn: number;
  /** Degrees to tilt: positive is up. */
  tilt: number;
  onTarget: boolean;
}

/** An error below this many degrees counts as on target, because a phone's compass is no more accurate. */
const GOOD = 3;

/** `heading` is magnetic, and `declination` (east positive) corrects it to true north. A null pitch counts as level. */
export function aimAt(target: SkyPosition, heading: number, pitch: number | null, declination: number): Aim {
  const trueHeading = positiveAngle(heading + declination);
  const turn = signedAngle(target.azimuth - trueHeading);
  const tilt = target.altitude - (pitch ?? 0);
  return { trueHeading, turn, tilt, onTarget: isGood(turn) && isGood(tilt) };
}

/** Formats the aiming instructions. `label` names the target, such as "the sun". */
export function aimText({ turn, tilt, onTarget }: Aim, label: string): string {
  if (onTarget) return `On ${label}!`;
  const heading = isGood(turn) ? 'Heading good' : `Turn ${turn > 0 ? 'right' : 'left'} ${size(turn)}`;
  const height = isGood(tilt) ? 'tilt good' : `tilt ${tilt > 0 ? 'up' : 'down'} ${size(tilt)}`;
  return `${heading} · ${height}`;
}

const isGood = (degrees: number): boolean => Math.abs(degrees) < GOOD;
const size = (degrees: number): string => `${Math.round(Math.abs(degrees))}°`;
