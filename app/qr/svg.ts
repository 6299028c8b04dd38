/** Draws QR codes. Public pages load this module, so it must not import the store or the UI kit. */
import { loadQR } from './libraries';

interface QrOptions {
  /** The side of one module, in the SVG's units. */
  cellSize?: number;
  /** Error correction. "L" gives the fewest modules, which keeps long links scannable. */
  level?: 'L' | 'M';
}

/** Returns SVG markup that scales to its box. The margin is narrow, so show it on white with some padding. */
export async function qrSvg(text: string, { cellSize = 4, level = 'L' }: QrOptions = {}): Promise<string> {
  const code = (await loadQR())(0, level); // version 0 means the smallest that fits
  code.addData(text, 'Byte');
  try {
    code.make();
  } catch (cause) {
    // The library throws a bare string.
    throw new Error('This is too long for a QR code.', { cause });
  }
  return code.createSvgTag({ cellSize, margin: 2, scalable: true });
}
