import { enc } from './characters';

/** Helvetica's advance widths for the WinAnsi codes 32 to 255, in thousandths of the font size. */
// prettier-ignore
const WIDTHS = [
  278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278, // space to /
  556, 556, 556, 556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, // 0 to ?
  1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778, // @ to O
  667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556, // P to _
  333, 556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556, // ` to o
  556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584, 350, // p to ~, and an unused code
  556, 350, 222, 556, 333, 1000, 556, 556, 333, 1000, 667, 333, 1000, 350, 611, 350, // € to Ž
  350, 222, 222, 333, 333, 350, 556, 1000, 333, 1000, 500, 333, 944, 350, 500, 667, // ‘ to Ÿ
  278, 333, 556, 556, 556, 556, 260, 556, 333, 737, 370, 556, 584, 333, 737, 333, // no-break space to ¯
  400, 584, 333, 333, 333, 556, 537, 278, 333, 333, 365, 556, 834, 834, 834, 611, // ° to ¿
  667, 667, 667, 667, 667, 667, 1000, 722, 667, 667, 667, 667, 278, 278, 278, 278, // À to Ï
  722, 722, 778, 778, 778, 778, 778, 584, 778, 722, 722, 722, 722, 667, 667, 611, // Ð to ß
  556, 556, 556, 556, 556, 556, 889, 500, 556, 556, 556, 556, 278, 278, 278, 278, // à to ï
  556, 556, 556, 556, 556, 556, 556, 584, 611, 556, 556, 556, 556, 500, 556, 500, // ð to ÿ
];
const OTHER = 556;
const BOLD = 1.08;

const widthAt = (text: string, place: number) => WIDTHS[text.charCodeAt(place) - 32] ?? OTHER;

const points = (thousandths: number, size: number, bold?: boolean) =>
  ((thousandths * size) / 1000) * (bold ? BOLD : 1);

/** Returns the width of `text` in points. The text must already be mapped by `enc`. */
export function textWidth(text: string, size: number, bold?: boolean): number {
  let sum = 0;
  for (let i = 0; i < text.length; i++) sum += widthAt(text, i);
  return points(sum, size, bold);
}

/** Counts how many characters of `text`, starting at `start`, fit into `width`. */
function fitting(
  text: string,
  start: number,
  size: number,
  bold: boolean | undefined,
  width: number,
): number {
  let sum = 0;
  let end = start;
  while (end < text.length && points((sum += widthAt(text, end)), size, bold) <= width) end++;
  return end - start;
}

/**
 * Maps `text` with `enc` and wraps it into lines no wider than `width`. Existing line breaks are kept, and a word that
 * is wider than a line is split.
 */
export function wrap(
  text: string | undefined,
  size: number,
  bold: boolean | undefined,
  width: number,
): string[] {
  const lines: string[] = [];
  for (const input of (text ?? '').split(/\r?\n/)) {
    let line = '';
    for (const word of enc(input).split(/\s+/)) {
      if (!word) continue;
      const joined = line ? `${line} ${word}` : word;
      if (fitting(joined, 0, size, bold, width) === joined.length) {
        line = joined;
        continue;
      }
      if (line) lines.push(line);
      let start = 0;
      for (;;) {
        const head = Math.max(1, fitting(word, start, size, bold, width));
        if (start + head >= word.length) break;
        lines.push(word.slice(start, start + head));
        start += head;
      }
      line = word.slice(start);
    }
    lines.push(line);
  }
  return lines;
}
