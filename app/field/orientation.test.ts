/*
 * Checks headingOf and pitchOf by a round trip. The helper turns a known heading, pitch and roll
 * into the three sensor angles, and the functions must recover the heading and pitch from them. A
 * table then covers readings with missing or relative angles.
 */
import { expect, test } from 'vitest';
import { headingOf, pitchOf, type OrientationReading } from './orientation';
import { tiltDistance } from './range';

const RAD = Math.PI / 180;
const reading = (change: Partial<OrientationReading>): OrientationReading => ({
  alpha: null,
  beta: null,
  gamma: null,
  absolute: true,
  ...change,
});

/** Simulates the sensor reading for a back camera that points at `heading` and `pitch`, with the phone rolled. */
function held(heading: number, pitch: number, roll: number): OrientationReading {
  const [h, p, r] = [heading * RAD, pitch * RAD, roll * RAD];
  // Vectors are east, north, up. These are the phone's right and top edges before it is rolled.
  const right = [Math.cos(h), -Math.sin(h), 0];
  const up = [-Math.sin(h) * Math.sin(p), -Math.cos(h) * Math.sin(p), Math.cos(p)];
  // The roll turns both edges around the camera's axis, so the camera's direction stays the same.
  const x = right.map((value, i) => value * Math.cos(r) + up[i]! * Math.sin(r));
  const y = right.map((value, i) => -value * Math.sin(r) + up[i]! * Math.cos(r));
  // The screen faces away from the camera, so beta exceeds 90° when the camera points up.
  const screenUp = -Math.sin(p);
  // The sign of cos(beta). It keeps gamma within ±90°, and selects the half of beta's range that
  // asin can't reach: at pitch 10 without a roll, tilt is 80 and beta is 100.
  const side = screenUp < 0 ? -1 : 1;
  const tilt = Math.asin(y[2]!) / RAD;
  return reading({
    alpha: (Math.atan2(-side * y[0]!, side * y[1]!) / RAD + 360) % 360,
    beta: side > 0 ? tilt : 180 - tilt,
    gamma: Math.atan2(-side * x[2]!, side * screenUp) / RAD,
  });
}

test('heading and pitch are independent of the phone’s roll', () => {
  for (const heading of [0.5, 45, 180, 301]) {
    for (const pitch of [-60, -10, -1, 4, 35]) {
      for (const roll of [-80, -5, 0, 5, 30]) {
        const sensor = held(heading, pitch, roll);
        expect(headingOf(sensor)).toBeCloseTo(heading, 6);
        expect(pitchOf(sensor)).toBeCloseTo(pitch, 6);
      }
    }
  }
});

test('a roll of 5° does not change a distance', () => {
  const sensor = held(0, -10, 5);
  // Beta alone would suggest about 11.2° below the horizontal, and so about 7.6 m instead of 8.51
  // m.
  expect(90 - sensor.beta!).toBeGreaterThan(11);
  expect(tiltDistance(1.5, -pitchOf(sensor)!)).toBeCloseTo(8.51, 2);
});

// The last two columns are heading and pitch. Alpha runs anticlockwise, so 30 becomes a heading of
// 330.
test.each<[string, Partial<OrientationReading>, number | null, number | null]>([
  ['upright without a roll', { alpha: 30, beta: 80, gamma: 0 }, 330, -10],
  [
    'a compass of its own',
    { alpha: 30, beta: 90, gamma: 0, absolute: false, webkitCompassHeading: 12 },
    12,
    0,
  ],
  ['no compass', { alpha: 30, beta: 95, gamma: 0, absolute: false }, null, 5],
  ['absolute, but no angle yet', {}, null, null],
  ['rotation alone', { alpha: 30 }, 330, null],
  ['flat on a table', { alpha: 30, beta: 0, gamma: 0 }, 330, -90],
])('%s', (_, change, heading, pitch) => {
  // Null passes through. Adding 0 turns -0 into 0, which toBe treats as different.
  const close = (value: number | null) => value && Math.round(value * 1e6) / 1e6 + 0;
  expect(close(headingOf(reading(change)))).toBe(heading);
  expect(close(pitchOf(reading(change)))).toBe(pitch);
});
