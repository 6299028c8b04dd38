import type { LogNote } from '../../core/store/model';

/** A run of a line's text between two ends of marks. */
export interface LineSegment {
  /** The marks that begin here. */
  readonly marks: LogNote[];
  readonly text: string;
  /** Whether a mark covers it. */
  readonly marked: boolean;
}

/** Whether a mark covers some of the line's words. An edit on another device may have made the line shorter. */
export const marksPartOfLine = ({ start, end = 0 }: LogNote, text: string): boolean =>
  start !== undefined && start < Math.min(end, text.length);

/** Cuts a line's text at the ends of its marks, which can overlap. */
export function segments(text: string, notes: readonly LogNote[]): LineSegment[] {
  const marks = notes.filter(note => marksPartOfLine(note, text));
  const ends = marks.flatMap(({ start = 0, end = 0 }) => [start, Math.min(end, text.length)]);
  const cuts = [...new Set([0, ...ends, text.length])].sort((a, b) => a - b);
  return cuts.slice(0, -1).map((from, at) => {
    const to = cuts[at + 1] ?? text.length;
    return {
      marks: marks.filter(({ start }) => start === from),
      text: text.slice(from, to),
      marked: marks.some(({ start = 0, end = 0 }) => start <= from && end >= to),
    };
  });
}
