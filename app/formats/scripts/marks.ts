/** A mark is a range of emphasised text in a script line, so its offsets must follow edits to the text. */
import type { TextMark } from '../../core/store/model';

/** Trims the text and shifts its marks to match. */
export function trimmed(text: string, marks: TextMark[]): { text: string; marks?: TextMark[] } {
  const lead = text.length - text.trimStart().length;
  const inner = text.trim();
  const moved = marks
    .map(([start, end, letters]): TextMark => [
      Math.max(start - lead, 0),
      Math.min(end - lead, inner.length),
      letters,
    ])
    .filter(([start, end]) => start < end);
  return moved.length ? { text: inner, marks: moved } : { text: inner };
}
