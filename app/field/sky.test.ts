/*
 * Pins compass names at sector edges: 11.25° rounds up to NNE, 348.75° wraps to N.
 */
import { expect, test } from 'vitest';
import { compassPoint } from './sky';

test.each([
  [0, 'N'],
  [11.24, 'N'],
  [11.25, 'NNE'],
  [90, 'E'],
  [202.5, 'SSW'],
  [348.74, 'NNW'],
  [348.75, 'N'],
  [359.9, 'N'],
])('%d° is %s', (azimuth, point) => {
  expect(compassPoint(azimuth)).toBe(point);
});
