/** The longest quote of a script line, in characters. */
const MAXQ = 90;

/** Quotes a script line, or a range of its text, on one line. */
export function quoteOf({ text }: { readonly text: string }, start?: number, end?: number): string {
  const words = (start === undefined ? text : text.slice(start, end)).replace(/\s+/g, ' ').trim();
  return words.length > MAXQ ? `${words.slice(0, MAXQ - 1)}…` : words;
}
