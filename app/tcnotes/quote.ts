import type { LogNote } from '../core/store/model';

/** The longest quote of a script line, in characters. */
const MAXQ = 90;

/** Quotes a script line, or a range of its text, on one line. */
export function quoteOf({ text }: { readonly text: string }, start?: number, end?: number): string {
  const words = (start === undefined ? text : text.slice(start, end)).replace(/\s+/g, ' ').trim();
  return words.length > MAXQ ? `${words.slice(0, MAXQ - 1)}…` : words;
}

/** Formats the quote of a note, or of what is chosen: words in quotation marks, a whole line after "¶". */
export const quoted = ({ start, quote = '' }: Pick<LogNote, 'start' | 'quote'>): string =>
  start === undefined ? `¶ ${quote}` : `“${quote}”`;
