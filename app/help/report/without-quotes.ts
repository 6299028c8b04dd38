/** Browsers and Zarn itself quote stored text in error messages, such as a title, or a piece of a damaged database. */

/** The length at which the list of errors cuts a message. */
const CUT = 200;

const OPENING = /["“„«`]|(?<![\p{L}\p{N}])['‘]/u;
/** An apostrophe inside a word closes nothing. */
const UP_TO_LAST_CLOSING = /^.*(?:["“”»`]|['‘’](?![\p{L}\p{N}]))/u;

/**
 * Replaces everything from the first quotation mark to the last with "…". Matching them in pairs would let text through,
 * because quoted text can contain quotation marks.
 */
export function withoutQuotes(line: string): string {
  const start = line.search(OPENING);
  if (start < 0) return line;
  const rest = line.slice(start + 1);
  const [quoted] = (line.length < CUT && UP_TO_LAST_CLOSING.exec(rest)) || [rest];
  return `${line.slice(0, start)}“…”${rest.slice(quoted.length)}`;
}
