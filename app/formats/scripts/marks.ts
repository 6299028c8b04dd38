/** Emphasis on a line of a script, kept in step with its text. */
import type { Mark } from '../../core/store/model';

/** The text without the white space at its ends, and its marks moved with it. */
export function trimmed(text: string, marks: Mark[]): { text: string; marks?: Mark[] } {
  const lead = text.length - text.trimStart().length;
  const inner = text.trim();
  const moved = marks
    .map(([start, end, letters]): Mark => [
      Math.max(start - lead, 0),
      Math.min(end - lead, inner.length),
      letters,
    ])
    .filter(([start, end]) => start < end);
  return moved.length ? { text: inner, marks: moved } : { text: inner };
}
