/**
 * Reads seven-segment displays, such as those of slates. The text recognition engine has only seen print, and takes the
 * gaps between the segments for gaps between characters.
 */

import type { TextReading } from './text-reader';

/** The lit segments of each figure: top, middle, bottom, upper left, upper right, lower left, lower right. */
const FIGURES = [
  '1011111',
  '0000101',
  '1110110',
  '1110101',
  '0101101',
  '1111001',
  '1111011',
  '1000101',
  '1111111',
  '1111101',
];

/** With less confidence in any segment than this, from 0 to 100, nothing is read. */
const CLEAR = 50;

/** How far the display may be tilted, and its figures slanted, as a slope. */
const TILTS = [0, -0.0175, 0.0175, -0.035, 0.035, -0.0525, 0.0525, -0.07, 0.07];
const SLANTS = [0, 0.05, 0.1, 0.15, 0.2];

type Point = readonly [x: number, y: number];

interface Size {
  readonly width: number;
  readonly height: number;
}

interface Bitmap extends Size {
  /** 1 for each pixel that belongs to a figure. */
  readonly lit: Uint8Array;
}

interface Glyph {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Reads the eight figures of a timecode from a grey picture with full contrast.
 * @returns null if a figure is unclear, or if the picture shows something else
 */
export function readSevenSegments(canvas: HTMLCanvasElement): TextReading | null {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data ?? [];
  const found = new Map<string, number>();
  for (const light of [true, false]) {
    const lit: Point[] = [];
    for (let at = 0; at < width * height; at++)
      if ((pixels[at * 4] ?? 0) > 127 === light) lit.push([at % width, Math.floor(at / width)]);
    // Pixels that cover more than this are the background.
    if (lit.length > (width * height) / 3) continue;
    const level = levelled(lit, width);
    for (const slant of SLANTS) {
      const reading = figuresIn(bitmapOf(level, { width, height }, slant));
      if (reading) found.set(reading.text, Math.max(reading.confidence, found.get(reading.text) ?? 0));
    }
  }
  // Different results mean that none can be trusted.
  const [reading, another] = found;
  return reading && !another ? { text: reading[0], confidence: reading[1] } : null;
}

/** Turns the line of figures level. Its height is then smallest. */
function levelled(points: readonly Point[], width: number): Point[] {
  let best: Point[] = [];
  let fewest = Infinity;
  for (const tilt of TILTS) {
    const turned = points.map(([x, y]): Point => [x + y * tilt, Math.round(y - (x - width / 2) * tilt)]);
    const rows = new Set(turned.map(([, y]) => y)).size;
    if (rows < fewest) [best, fewest] = [turned, rows];
  }
  return best;
}

/** Draws the points, with slanted figures turned upright. */
function bitmapOf(points: readonly Point[], { width, height }: Size, slant: number): Bitmap {
  const lit = new Uint8Array(width * height);
  for (const [x, y] of points) {
    const upright = Math.round(x + (y - height / 2) * slant);
    if (y >= 0 && y < height && upright >= 0 && upright < width) lit[y * width + upright] = 1;
  }
  return { width, height, lit };
}

/** Finds the figures, which are separated by empty columns. */
function glyphsIn({ width, height, lit }: Bitmap): Glyph[] {
  const glyphs: Glyph[] = [];
  let glyph: Glyph | null = null;
  for (let x = 0; x < width; x++) {
    let [top, bottom] = [height, -1];
    for (let y = 0; y < height; y++) {
      if (!lit[y * width + x]) continue;
      top = Math.min(top, y);
      bottom = y;
    }
    if (bottom < 0) glyph = null;
    else if (glyph) {
      glyph.right = x;
      glyph.top = Math.min(glyph.top, top);
      glyph.bottom = Math.max(glyph.bottom, bottom);
    } else glyphs.push((glyph = { left: x, right: x, top, bottom }));
  }
  return glyphs;
}

function figuresIn(bitmap: Bitmap): TextReading | null {
  const glyphs = glyphsIn(bitmap);
  const heightOf = ({ top, bottom }: Glyph): number => bottom - top + 1;
  const tallest = Math.max(...glyphs.map(heightOf));
  const figures = glyphs.filter(glyph => heightOf(glyph) > tallest * 0.85);
  if (figures.length !== 8) return null;
  // The eight figures of "11:11:11:11" are all narrow.
  const wide = Math.max(tallest * 0.45, ...figures.map(({ left, right }) => right - left + 1));
  let [text, confidence] = ['', 100];
  for (const figure of figures) {
    // A 1 has only the segments on the right.
    const shares = segmentsOf(bitmap, { ...figure, left: figure.right + 1 - Math.round(wide) });
    const value = FIGURES.indexOf(shares.map(share => (share > 0.5 ? '1' : '0')).join(''));
    confidence = Math.min(confidence, ...shares.map(share => Math.abs(share - 0.5) * 200));
    if (value < 0 || confidence < CLEAR) return null;
    text += value;
  }
  return { text, confidence };
}

/** Returns how much of each segment is lit, from 0 to 1. */
function segmentsOf({ width, lit }: Bitmap, { left, right, top, bottom }: Glyph): number[] {
  const [wide, high] = [right - left + 1, bottom - top + 1];
  const isLit = (across: number, down: number): boolean =>
    lit[Math.floor(top + down * high) * width + Math.floor(left + across * wide)] === 1;
  const level = (down: number): number =>
    shareOf(0.35, 0.65, across => STEPS.some(step => isLit(across, down + step * 0.2)));
  const upright = (across: number, down: number): number =>
    shareOf(down, down + 0.16, at => STEPS.some(step => isLit(across + step * 0.3, at)));
  return [
    level(0),
    level(0.4),
    level(0.8),
    upright(0, 0.22),
    upright(0.7, 0.22),
    upright(0, 0.62),
    upright(0.7, 0.62),
  ];
}

/** Places across a segment, which can be thin and off its usual place. */
const STEPS = Array.from({ length: 15 }, (_, at) => at / 15);

/** Returns the share of a span for which the test is true. */
const shareOf = (from: number, to: number, test: (at: number) => boolean): number =>
  STEPS.filter(step => test(from + step * (to - from))).length / STEPS.length;
