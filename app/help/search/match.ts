/** Turns a query into terms, and finds and ranks the index entries that hold all of them. */
import { fold } from './fold';
import type { SearchEntry, SearchField, RecordSpot } from './entry';

export interface SearchTerm {
  /** The folded word. */
  t: string;
  /** Its digits if it looks like a phone number, and otherwise empty. */
  d: string;
}

export interface SearchResult {
  entry: SearchEntry;
  score: number;
  /** The best field of each term, in the order of the terms. */
  used: SearchField[];
  /** Where inside the record the match is. Undefined for the record itself. */
  at?: RecordSpot;
}

const MOST_TERMS = 8;
const FEWEST_DIGITS = 3;

/** From the first letter or digit to the last one. */
const WORD = /[\p{L}\p{N}](.*[\p{L}\p{N}])?/su;

export function termsOf(query: string): SearchTerm[] {
  const words = fold(query)
    .split(/\s+/)
    .flatMap(piece => WORD.exec(piece)?.[0] ?? []);
  return [...new Set(words)].slice(0, MOST_TERMS).map(word => ({ t: word, d: phoneDigits(word) }));
}

function phoneDigits(word: string): string {
  const digits = /^[\d().+-]+$/.test(word) ? word.replace(/\D/g, '') : '';
  return digits.length >= FEWEST_DIGITS ? digits : '';
}

const WORD_CHARACTER = /[\p{L}\p{N}]/u;

/** Returns the character before a position, which can be a surrogate pair. */
const before = (text: string, at: number): string => {
  const low = text.charCodeAt(at - 1);
  return text.slice(at - (low >= 0xdc00 && low <= 0xdfff ? 2 : 1), at);
};

/** What a match is worth, in hundredths. Sums of fractions would differ in their last digit and break ties wrongly. */
const WORTH = { wholeField: 160, startOfField: 135, startOfWord: 115, insideWord: 100 };

/** Returns how well a term matches a field, in hundredths, or 0 if the field doesn't hold it. */
function fieldScore({ folded, digits, weight }: SearchField, { t, d }: SearchTerm): number {
  let at = folded.indexOf(t);
  if (at < 0) return d && digits.includes(d) ? WORTH.insideWord * weight : 0;
  if (at === 0) return weight * (folded.length === t.length ? WORTH.wholeField : WORTH.startOfField);
  for (; at >= 0; at = folded.indexOf(t, at + 1))
    if (!WORD_CHARACTER.test(before(folded, at))) return weight * WORTH.startOfWord;
  return weight * WORTH.insideWord;
}

const holds = ({ all, digits }: SearchEntry, { t, d }: SearchTerm): boolean =>
  all.includes(t) || (d !== '' && digits.includes(d));

function resultOf(entry: SearchEntry, terms: readonly SearchTerm[]): SearchResult {
  const fields = entry.fields.map(field => {
    const scores = terms.map(term => fieldScore(field, term));
    return { field, scores, held: scores.filter(Boolean).length };
  });
  let total = 0;
  const used = new Set<SearchField>();
  for (const at of terms.keys()) {
    let [best, high, held] = [entry.fields[0], 0, 0];
    for (const { field, scores, held: its } of fields) {
      const score = scores[at] ?? 0;
      // Of two notes with the same word, the one that also holds the other words is meant.
      if (score > high || (score === high && its > held)) [best, high, held] = [field, score, its];
    }
    total += high;
    if (best) used.add(best);
  }
  return { entry, score: total, used: [...used], at: [...used].find(({ at }) => at)?.at };
}

/** Best first, then nearest to today, then by title. Entries without a date follow all dated ones. */
const byRank = (a: SearchResult, b: SearchResult): number =>
  // Two entries without a date differ by NaN.
  b.score - a.score || a.entry.near - b.entry.near || a.entry.place - b.entry.place;

export const matchEntries = (
  entries: readonly SearchEntry[],
  terms: readonly SearchTerm[],
): SearchResult[] =>
  terms.length
    ? entries
        .filter(entry => terms.every(term => holds(entry, term)))
        .map(entry => resultOf(entry, terms))
        .sort(byRank)
    : [];
