/*
 * Checks the sums of aimAt and the wording of aimText in one pass, with "the sun" as the label.
 * Values that a row leaves out count as zero, so a row names only what matters to it.
 */
import { expect, test } from 'vitest';
import { aimAt, aimText } from './aiming';

// An error of 2.9° is on target and one of 3° is not. Exactly half a turn, 190 − 10, comes out as
// −180 and so reads as left.
test.each([
  { azimuth: 10, heading: 350, says: 'Turn right 20° · tilt good' },
  { azimuth: 350, heading: 10, says: 'Turn left 20° · tilt good' },
  { azimuth: 190, heading: 10, says: 'Turn left 180° · tilt good' },
  { azimuth: 5, heading: 350, declination: 15, says: 'On the sun!' },
  { azimuth: 2.9, heading: 0, altitude: 10, pitch: 12.9, says: 'On the sun!' },
  { azimuth: 3, heading: 0, says: 'Turn right 3° · tilt good' },
  { azimuth: 0, heading: 0, altitude: 40, pitch: null, says: 'Heading good · tilt up 40°' },
  { azimuth: 0, heading: 90, altitude: -5, pitch: 20, says: 'Turn left 90° · tilt down 25°' },
])(
  '$azimuth° seen from $heading°: $says',
  ({ azimuth, heading, altitude = 0, pitch = 0, declination = 0, says }) => {
    expect(aimText(aimAt({ azimuth, altitude }, heading, pitch, declination), 'the sun')).toBe(says);
  },
);

test('the declination turns a magnetic heading into a true one', () => {
  // 350 + 15 makes 365, which wraps to 5. Below, 5 − 15 makes −10, which wraps to 350.
  expect(aimAt({ azimuth: 0, altitude: 0 }, 350, 0, 15).trueHeading).toBe(5);
  expect(aimAt({ azimuth: 0, altitude: 0 }, 5, 0, -15).trueHeading).toBe(350);
});
