/** The colour temperature of a light, from the pixels of a neutral card that it falls on. */

/** Channels from 0 to 255, not rounded. */
interface Colour {
  red: number;
  green: number;
  blue: number;
}

export interface LightReading extends Colour {
  kelvin: number;
  /** Percent that green stands above red and blue; negative is magenta. */
  tint: number;
}

/** The white that an sRGB picture is balanced for. */
const D65 = 6504;
const LOWEST = 1500;
const HIGHEST = 15000;

/** Where to fix a camera's white balance: at daylight, or as near to it as the camera goes. */
export const lockKelvin = (range: { min: number; max: number }): number =>
  Math.min(Math.max(5600, range.min), range.max);

/** The part of a picture that is measured: a square in its middle, 18% of the shorter side. */
export function sampleSquare(width: number, height: number): { x: number; y: number; side: number } {
  const side = Math.min(width, height) * 0.18;
  return { x: (width - side) / 2, y: (height - side) / 2, side };
}

/** The average of pixels given as red, green, blue and opacity in turn, as a canvas gives them. */
export function averageColour(pixels: ArrayLike<number>): Colour {
  const sum = [0, 0, 0, 0];
  for (let i = 0; i < pixels.length; i++) sum[i % 4]! += pixels[i]!;
  const [red = 0, green = 0, blue = 0] = sum.map(channel => channel / (pixels.length / 4));
  return { red, green, blue };
}

/**
 * The correlated colour temperature of a colour in kelvin, by McCamy's formula; null for black. The formula holds
 * down to a certain blue and then turns back towards warm: past that point the answer is Infinity. Some magentas
 * would come out below nothing, and are 0.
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

/** Undoes the curve by which sRGB stores light. */
function linear(channel: number): number {
  const v = channel / 255;
  return v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4;
}

/**
 * What the light on the card is; null for a black picture. `lockedAt` is the temperature that the camera's white
 * balance is fixed at, or null while the camera balances by itself and the reading is only a rough one.
 */
export function readLight(colour: Colour, lockedAt: number | null): LightReading | null {
  const cct = cctFromRGB(colour.red, colour.green, colour.blue);
  if (cct === null) return null;
  const kelvin = lockedAt === null ? cct : unbalanced(cct, lockedAt);
  const tint = (colour.green - (colour.red + colour.blue) / 2) / Math.max(1, brightness(colour));
  return { ...colour, kelvin: Math.min(Math.max(kelvin, LOWEST), HIGHEST), tint: tint * 100 };
}

/** Takes the camera's balance out of a reading. Balances add up in mireds, a million divided by the kelvin. */
function unbalanced(cct: number, lockedAt: number): number {
  const mireds = 1e6 / cct + 1e6 / lockedAt - 1e6 / D65;
  return cct === Infinity || mireds <= 0 ? HIGHEST : 1e6 / mireds;
}

const brightness = ({ red, green, blue }: Colour): number => (red + green + blue) / 3;

/** The temperature as it is shown: no reading is good to less than 50 K. */
export const shownKelvin = (kelvin: number): number => Math.round(kelvin / 50) * 50;

/** The kind of light, named by the temperature as it is shown, so that the two never disagree. */
export function lightKind(kelvin: number): string {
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

/** What stands after the temperature when the picture is too dark or too bright to trust; else empty. */
export function exposureNote(colour: Colour): string {
  if (brightness(colour) < 25) return ' (too dark)';
  return brightness(colour) > 245 ? ' (overexposed)' : '';
}
