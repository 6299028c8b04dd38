/**
 * Reads seven-segment displays, such as those of slates. The text recognition engine has only seen print, and takes the
 * gaps between the segments for gaps between characters.
 */

import type { TextReading } from './text-reader';

/**
 * The figures by their lit segments: top, middle, bottom, upper left, upper right, lower left, lower right. Some displays
 * draw 6 and 9 without their tails, or light the upper left segment of a 7.
 */
const FIGURES = new Map([
  ['1011111', '0'],
  ['0000101', '1'],
  ['1110110', '2'],
  ['1110101', '3'],
  ['0101101', '4'],
  ['1111001', '5'],
  ['1111011', '6'],
  ['0111011', '6'],
  ['1000101', '7'],
  ['1001101', '7'],
  ['1111111', '8'],
  ['1111101', '9'],
  ['1101101', '9'],
]);

/** With less confidence in any segment than this, from 0 to 100, nothing is read. */
const CLEAR = 50;

// These are shares of the height of the line of figures.
/** A figure has lit pixels in more rows than this. A 1 can be much shorter than an 8, and a colon is mostly a gap. */
const FEWEST_ROWS = 0.45;
const WIDEST_COLON = 0.25;
const WIDEST_ONE = 0.35;
const USUAL_WIDTH = 0.55;
const WIDEST_FIGURE = 0.83;

/** The most empty columns between the segments of one figure. */
const GAP = 2;

/** How far the display may be tilted, and its figures slanted, as a slope. */
const TILTS = [0, -0.0175, 0.0175, -0.035, 0.035, -0.0525, 0.0525, -0.07, 0.07];
const SLANTS = [0, 0.05, 0.1, 0.15, 0.2];

interface Bitmap {
  readonly width: number;
  readonly height: number;
  /** 1 for each pixel that belongs to a figure. */
  readonly lit: Uint8Array;
}

interface Glyph {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
  /** The number of pixel rows in which the figure or colon is lit. The gap between a colon's dots doesn't count. */
  readonly rows: number;
}

/**
 * Reads the eight figures of a timecode from a grey picture with full contrast.
 * @param margin the width of the picture's blank border, in pixels
 * @returns null if a figure is unclear, or if the picture shows something else
 */
export function readSevenSegments(canvas: HTMLCanvasElement, margin: number): TextReading | null {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data ?? [];
  const found = new Map<string, number>();
  for (const light of [true, false]) {
    const lit = new Uint8Array(width * height);
    for (let at = 0; at < lit.length; at++) lit[at] = Number((pixels[at * 4] ?? 0) > 127 === light);
    // Pixels that cover more than this are the background.
    if (lit.reduce((sum, pixel) => sum + pixel, 0) > lit.length / 3) continue;
    const bitmap = { width, height, lit };
    const tilt = tiltOf(bitmap);
    // The edge is tilted once the line of figures is level.
    const edgeAt = (x: number): number => margin - (x - width / 2) * tilt;
    for (const slant of SLANTS) {
      const reading = readFigures(straighten(bitmap, tilt, slant), edgeAt);
      if (reading) found.set(reading.text, Math.max(reading.confidence, found.get(reading.text) ?? 0));
    }
  }
  // Different results mean that none can be trusted.
  const [reading, another] = found;
  return reading && !another ? { text: reading[0], confidence: reading[1] } : null;
}

/** Returns the tilt of the line of figures. Once it is level, it covers the fewest rows. */
function tiltOf(bitmap: Bitmap): number {
  const rows = TILTS.map(tilt => glyphOf(straighten(bitmap, tilt, 0), 0, bitmap.width - 1).rows);
  return TILTS[rows.indexOf(Math.min(...rows))] ?? 0;
}

/** Redraws a picture with the line of figures level and the figures upright. */
function straighten({ width, height, lit }: Bitmap, tilt: number, slant: number): Bitmap {
  const straight = new Uint8Array(width * height);
  for (let at = 0; at < lit.length; at++) {
    if (!lit[at]) continue;
    const [right, down] = [(at % width) - width / 2, Math.floor(at / width) - height / 2];
    const level = down - right * tilt;
    const x = Math.round(right + down * tilt + level * slant + width / 2);
    const y = Math.round(level + height / 2);
    if (x >= 0 && x < width && y >= 0 && y < height) straight[y * width + x] = 1;
  }
  return { width, height, lit: straight };
}

/** Finds the figures and colons. Between them are more empty columns than between the segments of one figure. */
function glyphsIn(bitmap: Bitmap): Glyph[] {
  const { width, lit } = bitmap;
  const columns = new Uint8Array(width + GAP + 1);
  lit.forEach((pixel, at) => pixel && columns.fill(1, at % width, (at % width) + GAP + 1));
  const glyphs: Glyph[] = [];
  let left = columns.indexOf(1);
  while (left >= 0) {
    const end = columns.indexOf(0, left);
    glyphs.push(glyphOf(bitmap, left, end - 1 - GAP));
    left = columns.indexOf(1, end);
  }
  return glyphs;
}

/** Measures what is lit between two columns. */
function glyphOf({ width, height, lit }: Bitmap, left: number, right: number): Glyph {
  const rows = Array.from({ length: height }, (_, y) => y).filter(y =>
    lit.subarray(y * width + left, y * width + right + 1).includes(1),
  );
  return { left, right, top: rows[0] ?? 0, bottom: rows.at(-1) ?? 0, rows: rows.length };
}

const widthOf = ({ left, right }: Glyph): number => right - left + 1;
const heightOf = ({ top, bottom }: Glyph): number => bottom - top + 1;
const largest = (glyphs: Glyph[], size: (glyph: Glyph) => number): number => Math.max(...glyphs.map(size));

/** Returns the eight figures of a timecode, or null if there are others, or pieces of figures. */
function eightFigures(glyphs: Glyph[]): Glyph[] | null {
  const height = largest(glyphs, heightOf);
  const figures = glyphs.filter(({ rows }) => rows > height * FEWEST_ROWS);
  const others = glyphs.filter(glyph => !figures.includes(glyph));
  // A 7 whose upper segment stands apart would be read as a 1, and the upper half of an 8 as a 0.
  const areWhole =
    others.every(glyph => widthOf(glyph) <= height * WIDEST_COLON) &&
    largest(figures, widthOf) <= height * WIDEST_FIGURE;
  return figures.length === 8 && areWhole ? figures : null;
}

/** @param edgeAt returns the row in which the picture's upper edge crosses a column */
function readFigures(bitmap: Bitmap, edgeAt: (x: number) => number): TextReading | null {
  const figures = eightFigures(glyphsIn(bitmap));
  if (!figures) return null;
  const [width, height] = [largest(figures, widthOf), largest(figures, heightOf)];
  const isAllOnes = width < height * WIDEST_ONE;
  const top = Math.min(...figures.map(figure => figure.top));
  let [text, confidence] = ['', 100];
  for (const [at, figure] of figures.entries()) {
    const shares = segmentsOf(bitmap, figure, Math.round(isAllOnes ? height * USUAL_WIDTH : width));
    const value = FIGURES.get(shares.map(share => (share > 0.5 ? '1' : '0')).join(''));
    confidence = Math.min(confidence, ...shares.map(share => Math.abs(share - 0.5) * 200));
    if (!value || confidence < CLEAR) return null;
    // A 7 or 9 whose top is outside the picture looks like a 1 or 4. No hour, minute, second or frame begins with them.
    const isCut = top <= 1 + Math.max(edgeAt(figure.left), edgeAt(figure.right));
    if (isCut && at % 2 && '14'.includes(value)) return null;
    text += value;
  }
  return { text, confidence };
}

/** Returns how much of each segment is lit, from 0 to 1. A 1 has those on the right, wherever the display draws it. */
function segmentsOf({ width, lit }: Bitmap, { left, right, top, bottom }: Glyph, wide: number): number[] {
  const high = bottom - top + 1;
  const isLit = (across: number, down: number): boolean => {
    const x = right + 1 - wide + Math.floor(across * wide);
    return x >= left && lit[Math.floor(top + down * high) * width + x] === 1;
  };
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
