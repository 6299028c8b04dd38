/*
 * Checks the path from averaged pixels to the displayed text: a colour goes through readLight, and
 * the numbers it returns go through the functions that round and name them. The other tests cover
 * the steps around it, which are choosing the square, averaging, locking the white balance and
 * judging the exposure.
 */
import { expect, test } from 'vitest';
import {
  averageColour,
  exposureNote,
  lightName,
  lockKelvin,
  readLight,
  sampleSquare,
  shownKelvin,
  tintText,
} from './kelvin';

// Tint is relative to brightness: the leaves give (160 - 120) / 133.3, which is +30%. Grey reads
// about 6500 K unlocked, but equals the locked temperature when the camera is fixed, because the
// two D65 terms cancel. Readings beyond the limits end at 1500 or 15000 K.
test.each<[string, [number, number, number], number | null, string]>([
  ['grey card', [128, 128, 128], null, '6500K Overcast / cool Tint neutral'],
  ['grey card, camera fixed at daylight', [128, 128, 128], 5600, '5600K Daylight Tint neutral'],
  ['lamp', [255, 200, 150], null, '3650K Warm / tungsten Tint neutral'],
  ['leaves', [120, 160, 120], null, '6300K Overcast / cool Tint +30 green'],
  ['bluer than the formula reaches', [0, 0, 255], null, '15000K Shade / blue sky Tint 150 magenta'],
  ['the same blue, fixed at daylight', [0, 0, 255], 5600, '15000K Shade / blue sky Tint 150 magenta'],
  ['a magenta that no lamp has', [255, 0, 200], null, '1500K Warm / tungsten Tint 150 magenta'],
  ['the same magenta, fixed at daylight', [255, 0, 200], 5600, '1500K Warm / tungsten Tint 150 magenta'],
  [
    'blue, with the camera fixed so cool that nothing is left',
    [90, 140, 255],
    10000,
    '15000K Shade / blue sky Tint 20 magenta',
  ],
])('%s', (_, [red, green, blue], lockedAt, says) => {
  const light = readLight({ red, green, blue }, lockedAt)!;
  expect(`${shownKelvin(light.kelvin)}K ${lightName(light.kelvin)} ${tintText(light.tint)}`).toBe(says);
});

test('a black picture has no reading', () => {
  expect(readLight({ red: 0, green: 0, blue: 0 }, 5600)).toBeNull();
});

test('more blue never reads warmer', () => {
  let before = 0;
  for (let red = 255; red >= 0; red -= 5) {
    const { kelvin } = readLight({ red, green: red, blue: 255 }, null)!;
    // Equal values must pass, because the bluest colours are all clamped to 15000 K.
    expect(kelvin).toBeGreaterThanOrEqual(before);
    before = kelvin;
  }
});

test('the average ignores the alpha channel', () => {
  // Two pixels: blue is (30 + 61) / 2 = 45.5, so the average must stay unrounded.
  expect(averageColour([10, 20, 30, 255, 20, 40, 61, 255])).toEqual({ red: 15, green: 30, blue: 45.5 });
});

test('the measured square sits in the middle, in portrait as in landscape', () => {
  // The side is 18% of 500, which is 90, and x is (1000 - 90) / 2 = 455.
  expect(sampleSquare(1000, 500)).toEqual({ x: 455, y: 205, side: 90 });
  expect(sampleSquare(500, 1000)).toEqual({ x: 205, y: 455, side: 90 });
});

test.each([
  [{ min: 2500, max: 8000 }, 5600],
  [{ min: 2500, max: 5000 }, 5000],
  [{ min: 6000, max: 8000 }, 6000],
])('a camera with a range of $min to $max K is locked at %d K', (range, kelvin) => {
  expect(lockKelvin(range)).toBe(kelvin);
});

test('an image that is too dark or too bright is flagged', () => {
  const note = (level: number) => exposureNote({ red: level, green: level, blue: level });
  // The limits 25 and 245 themselves still count as well exposed.
  expect([24, 25, 245, 246].map(note)).toEqual([' (too dark)', '', '', ' (overexposed)']);
});
