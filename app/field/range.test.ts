/*
 * Checks the formatting of lengths, and the tilt geometry for a phone held 1.5 m up.
 */
import { expect, test } from 'vitest';
import { fmtLen, FOOT, lineOfSight, tiltDistance, tiltHeight } from './range';

// Inches are rounded before they are split into feet: 71.6 becomes 72, hence 6′ 0″ and not 5′ 12″.
test.each([
  [0.999, '100 cm', '3′ 3″'],
  [1, '1.00 m', '3′ 3″'],
  [0.004, '0 cm', '0′ 0″'],
  [8.507, '8.51 m', '27′ 11″'],
  [5 * FOOT + 11.6 * 0.0254, '1.82 m', '6′ 0″'],
  [-0.5, '-50 cm', '-1′ 8″'],
  [NaN, '—', '—'],
  [Infinity, '—', '—'],
])('%d m is written %s or %s', (metres, metric, imperial) => {
  expect(fmtLen(metres, 'm')).toBe(metric);
  expect(fmtLen(metres, 'ft')).toBe(imperial);
});

test('distance from the tilt of a phone', () => {
  expect(tiltDistance(1.5, 10)).toBeCloseTo(8.51, 2);
  expect(lineOfSight(1.5, 10)).toBeCloseTo(8.64, 2);
  expect(tiltDistance(1.5, 45)).toBeCloseTo(1.5, 9);
  // The limits 0.5 and 89.5 are themselves excluded.
  expect([-5, 0.5, 89.5, 120].map(below => tiltDistance(1.5, below))).toEqual([null, null, null, null]);
  expect(tiltDistance(1.5, 0.51)).toBeGreaterThan(168);
});

test('height of a subject from its distance and elevation', () => {
  const base = tiltDistance(1.5, 10)!;
  expect(tiltHeight(1.5, base, 10)).toBeCloseTo(3, 9);
  // Aiming 10° down at that distance meets the ground, so the height is 0.
  expect(tiltHeight(1.5, base, -10)).toBeCloseTo(0, 9);
});
