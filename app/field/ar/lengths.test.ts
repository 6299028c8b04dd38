/*
 * Checks the AR readout for each stage of a measurement, and how points are collected, with plain
 * coordinates in place of an XR session.
 */
import { expect, test } from 'vitest';
import { arReadout, withPoint, type Point } from './lengths';

const at = (x: number, y = 0, z = 0): Point => ({ x, y, z });
/**
 * Held 1.5 m up, so a surface point 2 m along the floor is √(2² + 1.5²) = 2.5 m away.
 */
const camera = at(0, 1.5);

// With two points set, the surface at 9 m is ignored: their offsets of 0.4 and 0.3 m give 50 cm.
test.each<[string, Point[], Point | null, string[]]>([
  ['no surface', [], null, ['—', 'Move the phone slowly over a surface to find it']],
  [
    'a surface',
    [],
    at(2),
    ['2.50 m', 'Distance from the camera to the surface · tap Set point to start a length'],
  ],
  ['one point', [at(1)], at(2), ['2.50 m', 'From point 1: 1.00 m · tap Set point']],
  ['one point, and no surface', [at(1)], null, ['—', 'Move the phone slowly over a surface to find it']],
  [
    'two points',
    [at(1), at(1, 0.4, 0.3)],
    at(9),
    ['50 cm', 'Length between the two points · Reset to measure again'],
  ],
])('%s', (_, points, hit, reading) => {
  expect(arReadout(points, hit, camera, 'm')).toEqual(reading);
});

test('a third point begins the next length', () => {
  expect([[], [at(1)], [at(1), at(2)]].map(points => withPoint(points, at(3)))).toEqual([
    [at(3)],
    [at(1), at(3)],
    [at(3)],
  ]);
});
