/** Estimates a light's colour temperature from the pixels of a neutral card that it illuminates. */

/** An sRGB colour. The channels range from 0 to 255 and are not rounded. */
interface Colour {
  red: number;
  green: number;
  blue: number;
}

export interface LightReading extends Colour {
  kelvin: number;
  /** The percentage by which green exceeds the mean of red and blue. Negative values mean magenta. */
  tint: number;
}

/** The colour temperature of sRGB's white point, in kelvin. */
const D65 = 6504;
const LOWEST = 1500;
const HIGHEST = 15000;

/** Returns the temperature to lock the white balance at: daylight (5600 K), clamped to the camera's range. */
export const lockKelvin = (range: { min: number; max: number }): number =>
  Math.min(Math.max(5600, range.min), range.max);

/** Returns the area to measure: a centred square whose side is 18% of the image's shorter side. */
export function sampleSquare(width: number, height: number): { x: number; y: number; side: number } {
  const side = Math.min(width, height) * 0.18;
  return { x: (width - side) / 2, y: (height - side) / 2, side };
}

/** Averages RGBA pixel data, as returned by `getImageData`. */
export function averageColour(pixels: ArrayLike<number>): Colour {
  const sum = [0, 0, 0, 0];
  for (let i = 0; i < pixels.length; i++) sum[i % 4]! += pixels[i]!;
  const [red = 0, green = 0, blue = 0] = sum.map(channel => channel / (pixels.length / 4));
  return { red, green, blue };
}

/**
 * Returns the correlated colour temperature in kelvin by McCamy's formula, or null for black. The formula breaks down
 * for very blue colours, so those return Infinity. Negative results (some magentas) are clamped to 0.
 */
function cctFromRGB(red: number, green: number, blue: number): number | null {
  const [r, g, b] = [linear(red), linear(green), linear(blue)];
  const X = 0.4124 * r + 0.3576 * g + 0.1805 * b;
  const Y = 0.2126 * r + 0.7152 * g + 0.0722 * b;
  const Z = 0.0193 * r + 0.1192 * g + 0.9505 * b;
  const sum = X + Y + Z;
  if (sum < 0.0001) return null;

  const y = Y / sum;
  if (y <= 0.1858) return Infinity;
  const n = (X / sum - 0.332) / (0.1858 - y);
  return Math.max(0, 449 * n ** 3 + 3525 * n ** 2 + 6823.3 * n + 5520.33);
}

/** Converts a gamma-encoded sRGB channel to linear light. */
function linear(channel: number): number {
  const v = channel / 255;
  return v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4;
}

/**
 * Estimates the light on the card, or returns null for a black image. `lockedAt` is the temperature that the white
 * balance is locked at. It is null under automatic white balance, which makes the reading only approximate.
 */
export function readLight(colour: Colour, lockedAt: number | null): LightReading | null {
  const cct = cctFromRGB(colour.red, colour.green, colour.blue);
  if (cct === null) return null;
  const kelvin = lockedAt === null ? cct : unbalanced(cct, lockedAt);
  const tint = (colour.green - (colour.red + colour.blue) / 2) / Math.max(1, brightness(colour));
  return { ...colour, kelvin: Math.min(Math.max(kelvin, LOWEST), HIGHEST), tint: tint * 100 };
}

/** Compensates for the camera's white balance. Shifts are additive in mireds (1,000,000 divided by kelvin). */
function unbalanced(cct: number, lockedAt: number): number {
  const mireds = 1e6 / cct + 1e6 / lockedAt - 1e6 / D65;
  return cct === Infinity || mireds <= 0 ? HIGHEST : 1e6 / mireds;
}

const brightness = ({ red, green, blue }: Colour): number => (red + green + blue) / 3;

/** Rounds to 50 K for display, because no reading is more accurate than that. */
export const shownKelvin = (kelvin: number): number => Math.round(kelvin / 50) * 50;

/** Names the kind of light. It uses the rounded temperature, so that the label always matches the displayed value. */
export function lightName(kelvin: number): string {
  const shown = shownKelvin(kelvin);
  if (shown < 3800) return 'Warm / tungsten';
  if (shown < 5000) return 'Warm daylight';
  if (shown < 6200) return 'Daylight';
  if (shown < 7500) return 'Overcast / cool';
  return 'Shade / blue sky';
}

export function tintText(tint: number): string {
  const size = Math.round(Math.abs(tint));
  if (Math.abs(tint) < 1.5) return 'Tint neutral';
  return tint > 0 ? `Tint +${size} green` : `Tint ${size} magenta`;
}

/** Returns a warning for the Kelvin readout if the camera image is too dark or too bright, or else "". */
export function exposureNote(colour: Colour): string {
  if (brightness(colour) < 25) return ' (too dark)';
  return brightness(colour) > 245 ? ' (overexposed)' : '';
}
