import { LIMITS, type ReadOptions, type Row } from './table';
import { pauser } from './turns';

export interface Separated {
  rows: Row[];
  /** True if rows beyond `LIMITS.rows` were skipped. */
  truncated: boolean;
  /** The field separator, or an empty string if each line is one cell. */
  sep: string;
}

/**
 * Parses CSV-like text into rows of plain text. A double-quoted field may contain the separator, line breaks and
 * doubled quotes. If `separator` is omitted it is guessed; an empty string keeps each line as one cell.
 */
export async function parseSeparated(
  source: string,
  separator?: string,
  { abandoned }: ReadOptions = {},
): Promise<Separated> {
  const pause = pauser(abandoned);
  const text = source.startsWith('\ufeff') ? source.slice(1) : source;
  const sep = separator ?? sniffSeparator(text);
  const fields = new Fields(text, sep);
  const rows: Row[] = [];

  for (let n = 1; fields.at < text.length; n++) {
    if (n % 256 === 0) await pause();
    if (fields.skipBreak()) continue;
    // Without a separator, each line is an entry of a list, where the indentation can tell headings from items.
    const indent = sep ? 0 : indentAt(text, fields.at);
    const cells: string[] = [];
    let filled = false;
    let cut = false;
    let count = 0;
    do {
      const value = fields.next();
      if (++count > LIMITS.cols) {
        if (count % 4096 === 0) await pause(); // A single line can be as long as the whole file.
        continue;
      }
      if (value) filled = true;
      if (value.length > LIMITS.cell) cut = true;
      cells.push(value.length > LIMITS.cell ? value.slice(0, LIMITS.cell) : value);
    } while (fields.skipSeparator());

    if (filled) {
      if (rows.length === LIMITS.rows) return { rows, truncated: true, sep };
      const row: Row = cut ? { n, cells, cut } : { n, cells };
      if (indent) row.indent = indent;
      rows.push(row);
    }
    fields.skipBreak();
  }
  return { rows, truncated: false, sep };
}

const LF = 10;
const CR = 13;
const SPACE = 32;
const QUOTE = 34;

/** A cursor that reads the text one field at a time. */
class Fields {
  at = 0;
  /** The separator's character code, or NaN (which matches nothing) if there is no separator. */
  private readonly separator: number;

  constructor(
    private readonly text: string,
    separator: string,
  ) {
    this.separator = separator.charCodeAt(0);
  }

  /** Reads the field at the cursor, and leaves the cursor on the separator or line break after it. */
  next(): string {
    const { text } = this;
    let start = this.at;
    while (this.isBlank(text.charCodeAt(start))) start++;
    if (text.charCodeAt(start) === QUOTE) return this.quoted(start + 1);
    this.at = this.endOfField(start);
    return start === this.at ? '' : text.slice(start, this.at).trimEnd();
  }

  /** Skips the separator at the cursor. Returns false if there is none. */
  skipSeparator(): boolean {
    if (this.text.charCodeAt(this.at) !== this.separator) return false;
    this.at++;
    return true;
  }

  /** Skips the line break at the cursor. Returns false if there is none. */
  skipBreak(): boolean {
    const code = this.text.charCodeAt(this.at);
    if (code !== LF && code !== CR) return false;
    this.at += code === CR && this.text.charCodeAt(this.at + 1) === LF ? 2 : 1;
    return true;
  }

  /** Reads a quoted field, including any text between its closing quote and the next separator. */
  private quoted(start: number): string {
    const { text } = this;
    let value = '';
    let from = start;
    for (;;) {
      let quote = from;
      while (quote < text.length && text.charCodeAt(quote) !== QUOTE) quote++;
      const twice = text.charCodeAt(quote + 1) === QUOTE;
      value = joined(value, text, from, twice ? quote + 1 : quote);
      from = Math.min(text.length, quote + (twice ? 2 : 1));
      if (!twice) break;
    }
    this.at = this.endOfField(from);
    return joined(value, text, from, this.at);
  }

  private endOfField(start: number): number {
    const { text, separator } = this;
    let end = start;
    for (; end < text.length; end++) {
      const code = text.charCodeAt(end);
      if (code === separator || code === LF || code === CR) break;
    }
    return end;
  }

  /** Whether the character is white space other than the separator or a line break. */
  private isBlank(code: number): boolean {
    if (code === this.separator || code === LF || code === CR) return false;
    if (code <= 0x7f) return code === SPACE || (code >= 9 && code <= 13);
    return /\s/.test(String.fromCharCode(code));
  }
}

function indentAt(text: string, start: number): number {
  let width = 0;
  for (let at = start; ; at++) {
    const char = text.charAt(at);
    if (char === '\t') width += 4;
    else if (char === ' ' || char === '\u00a0' || char === '\u3000') width++;
    else return width;
  }
}

/** Appends a slice of `text` to a cell's value, but stops growing the value once it exceeds `LIMITS.cell`. */
const joined = (value: string, text: string, from: number, to: number) =>
  value.length > LIMITS.cell ? value : value + text.slice(from, Math.min(to, from + LIMITS.cell + 1));

/** The separator is guessed from this many characters at the start of the text. */
export const SNIFFED_LENGTH = 200_000;
const CANDIDATES = ['\t', ';', ',', '|'];

/** Returns the separator that splits the first lines most consistently, or an empty string if none splits them. */
export function sniffSeparator(text: string): string {
  const start = text.slice(0, SNIFFED_LENGTH);
  let best = '';
  let bestScore = 0;
  for (const candidate of CANDIDATES) {
    const score = evenness(widths(start, candidate));
    if (score <= bestScore) continue;
    best = candidate;
    bestScore = score;
  }
  return best;
}

/** Scores a separator: the most common field count, multiplied by the share of records that have that count. */
function evenness(counts: number[]): number {
  const records = new Map<number, number>();
  for (const count of counts) records.set(count, (records.get(count) ?? 0) + 1);
  const [mode, having] = [...records].toSorted((a, b) => b[1] - a[1] || b[0] - a[0])[0] ?? [1, 0];
  if (mode === 1) return 0;
  const share = having / counts.length;
  return share * mode * (share >= 0.6 ? 1 : 0.2);
}

/** Counts the fields in each of the first 40 non-empty records. */
function widths(text: string, separator: string): number[] {
  const counts: number[] = [];
  let fields = 1;
  let content = false;
  let fresh = true;
  let quoted = false;
  const endRecord = () => {
    if (content) counts.push(fields);
    fields = 1;
    content = false;
    fresh = true;
  };
  for (let i = 0; i < text.length && counts.length < 40; i++) {
    const char = text.charAt(i);
    if (quoted) {
      if (char !== '"') continue;
      if (text.charAt(i + 1) === '"') i++;
      else quoted = false;
    } else if (char === '"' && fresh) {
      quoted = content = true;
      fresh = false;
    } else if (char === separator) {
      fields++;
      content = fresh = true;
    } else if (char === '\n' || char === '\r') {
      endRecord();
    } else {
      fresh = false;
      if (char !== ' ') content = true;
    }
  }
  if (counts.length < 40) endRecord();
  return counts;
}
