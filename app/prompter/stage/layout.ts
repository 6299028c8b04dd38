/** Where each line stands in the column, in px. */
import type { PrompterLine } from '../script-lines';

export interface ColumnLayout {
  /** The top of each line. A hidden line has the bottom of the shown line before it, so tops never decrease. */
  tops: number[];
  /** The height of each line. 0 if it is hidden. */
  heights: number[];
  /** The height of one row of text. */
  row: number;
  /** The height that one word read aloud takes. It makes a speed in words a minute the same on every screen. */
  pxWord: number;
  /** The last position: the end of the script is at the reading line. */
  maxPos: number;
}

export const EMPTY_LAYOUT: ColumnLayout = { tops: [], heights: [], row: 0, pxWord: 1, maxPos: 0 };

/** Measures the rendered lines. */
export function measureLines(lines: PrompterLine[], elements: HTMLElement[], row: number): ColumnLayout {
  const tops: number[] = [];
  const heights: number[] = [];
  let [bottom, readHeight, words] = [0, 0, 0];
  for (const [at, element] of elements.entries()) {
    const height = element.offsetHeight;
    const top = height ? element.offsetTop : bottom;
    tops.push(top);
    heights.push(height);
    bottom = top + height;
    const read = height ? (lines[at]?.words ?? 0) : 0;
    if (read) readHeight += height;
    words += read;
  }
  return {
    tops,
    heights,
    row,
    pxWord: words ? readHeight / words : row / 5,
    maxPos: Math.max(0, bottom - 0.6 * row),
  };
}

/** Returns the index of the line at a position, or -1 if there are no lines. */
export function lineAtPosition({ tops, heights }: ColumnLayout, position: number): number {
  let [low, high] = [0, tops.length - 1];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((tops[middle] ?? 0) <= position + 1) low = middle;
    else high = middle - 1;
  }
  let at = Math.min(low, tops.length - 1);
  while (at > 0 && !heights[at]) at--;
  return at;
}
