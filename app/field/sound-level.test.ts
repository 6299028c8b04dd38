/*
 * Feeds synthetic waveforms with known RMS values through the level calculation and the running
 * statistics. The waves are sized to fill one analyser buffer, so expected decibels can be worked
 * out by hand.
 */
import { expect, test } from 'vitest';
import { dialogueNote, LevelFigures, soundLevel } from './sound-level';

const SIZE = 2048;
/**
 * One period is 64 samples, so 32 whole periods fit and the RMS is peak/√2, about 3 dB under the
 * square wave.
 */
const sine = (peak: number) =>
  Float32Array.from({ length: SIZE }, (_, i) => peak * Math.sin((i * Math.PI) / 32));
const square = (peak: number) => Float32Array.from({ length: SIZE }, (_, i) => (i % 64 < 32 ? peak : -peak));
const silence = new Float32Array(SIZE);

test.each([
  ['silence', silence, 94, 0],
  ['a full sine', sine(1), 94, 91],
  ['a full square wave', square(1), 94, 94],
  ['a tenth of it', square(0.1), 94, 74],
  ['another calibration', square(0.1), 100, 80],
])('%s', (_, samples, offset, level) => {
  expect(soundLevel(samples, offset)).toBeCloseTo(level, 1);
});

test('Leq averages energy, so a loud burst outweighs a quiet stretch', () => {
  const figures = new LevelFigures();
  // Nine frames at 34 dB and one at 74 dB average to about 10^7.4 / 10 = 10^6.4, which is 64 dB.
  for (let i = 0; i < 9; i++) figures.add(square(0.001), 94);
  expect(figures.leq).toBeCloseTo(34);
  figures.add(square(0.1), 94);
  expect(figures.leq).toBeCloseTo(64, 1);
  expect([figures.min, figures.max].map(Math.round)).toEqual([34, 74]);

  figures.reset();
  figures.add(square(0.01), 94);
  expect([figures.leq, figures.min, figures.max].map(Math.round)).toEqual([54, 54, 54]);
});

test('frames from before the analyser’s buffer is full are discarded', () => {
  const figures = new LevelFigures();
  for (const filled of [0, 800, 1600, SIZE, SIZE]) {
    const samples = square(0.1);
    // Zeroes the oldest samples. Even at 1600 filled, the first 128 are still zero, so only the
    // fourth frame triggers the reset that drops the earlier history.
    samples.fill(0, 0, SIZE - filled);
    figures.keep(figures.add(samples, 94));
  }
  expect([figures.min, figures.max, figures.leq].map(Math.round)).toEqual([74, 74, 74]);
  expect(figures.history.map(Math.round)).toEqual([74, 74]);

  // Once the buffer has filled, silence counts as a real level.
  figures.add(silence, 94);
  expect(figures.min).toBe(0);
});

test('a silent microphone reads 0 dB throughout', () => {
  const figures = new LevelFigures();
  for (let i = 0; i < 5; i++) expect(figures.add(silence, 94)).toBe(0);
  expect([figures.min, figures.max, figures.leq]).toEqual([0, 0, 0]);
});

test.each([
  [34.9, 'Very quiet — excellent for dialogue'],
  [35, 'Quiet room — good for sync sound'],
  [45, 'Moderate — use close mics / lavs'],
  [55, 'Noisy — expect to need lavs or ADR'],
  [70, 'Loud — dialogue will struggle'],
  [85, 'Very loud — hearing protection zone'],
])('%d dB: %s', (level, note) => {
  expect(dialogueNote(level)).toBe(note);
});
