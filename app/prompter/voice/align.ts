/** Finds the talent's place in the script from the last few words that were heard. */
import { withoutDirections } from '../directions';
import type { PrompterLine } from '../script-lines';
import { segmentWords } from '../words';

/** One word that is read aloud. */
export interface Token {
  /** The word in its comparable form. */
  w: string;
  /** The id of its line. */
  id: string;
  /** Its place in the line, from 0. */
  k: number;
  /** The number of words in the line. */
  n: number;
}

// prettier-ignore
const NUMBERS = ['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve',
  'thirteen', 'fourteen', 'fifteen', 'sixteen', 'seventeen', 'eighteen', 'nineteen', 'twenty'];

/** Makes a word comparable. A recogniser writes "3" or "three", and drops accents and apostrophes as it likes. */
function norm(word: string): string {
  const plain = word
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^\p{L}\p{N}]/gu, '');
  return (/^\d+$/.test(plain) && NUMBERS[Number(plain)]) || plain;
}

/** Returns the comparable words of a text, without its directions. */
export const wordsOf = (text: string): string[] =>
  withoutDirections(text)
    .split(/[\s\-–—/]+/)
    .flatMap(segmentWords)
    .map(norm)
    .filter(Boolean);

export const tokensOf = (lines: PrompterLine[]): Token[] =>
  lines
    .filter(({ role }) => role === 'say' || role === 'other')
    .flatMap(({ id, text }) => wordsOf(text).map((w, k, { length: n }) => ({ w, id, k, n })));

/** How many of the words heard are compared. */
const TAIL = 6;
/** How far behind and ahead of the talent's place to look, in words. */
const BEHIND = 4;
const AHEAD = 40;
/** How many words may differ between the script and what was heard. */
const MOST_SKIPS = 2;

/** How many words have to match. Common words also match by chance, so a place further ahead needs more of them. */
const neededAt = (distance: number, heard: number): number =>
  distance > 16 ? 4 : distance > 8 ? 3 : Math.min(2, heard);

interface Match {
  /** The index of the word that was heard last, or -1 if the words don't fit. */
  at: number;
  /** How many of the words heard match. */
  score: number;
}
const NO_MATCH: Match = { at: -1, score: 0 };

/**
 * Returns the index of the word that the talent is at, or -1 if the words don't fit near the place where they were.
 * @param cursor the index of the word at which the talent was
 */
export const align = (tokens: Token[], cursor: number, heard: string[]): number =>
  matchNear(tokens, cursor, heard).at;

/**
 * Like `align`, but looks through the whole script for words that don't all fit nearby. This finds a talent who has
 * left out a page or gone back, and it undoes a wrong jump.
 */
export function alignAnywhere(tokens: Token[], cursor: number, heard: string[]): number {
  const near = matchNear(tokens, cursor, heard);
  const tail = heard.slice(-TAIL);
  if (tail.length < TAIL || near.score === TAIL) return near.at;
  const far = bestMatch(tokens, cursor, tail, [0, tokens.length], () => TAIL);
  return far.at < 0 ? near.at : far.at;
}

function matchNear(tokens: Token[], cursor: number, heard: string[]): Match {
  // The last words may be an "um" or misheard, so try again without them.
  for (const dropped of [0, 1, 2]) {
    const tail = heard.slice(0, heard.length - dropped).slice(-TAIL);
    if (!tail.length) break;
    const match = bestMatch(tokens, cursor, tail, [cursor - BEHIND, cursor + AHEAD + 1], distance =>
      neededAt(distance, tail.length),
    );
    if (match.at >= 0) return match;
  }
  return NO_MATCH;
}

/** @param needed returns how many words have to match at a distance from the cursor */
function bestMatch(
  tokens: Token[],
  cursor: number,
  tail: string[],
  [from, to]: [from: number, to: number],
  needed: (distance: number) => number,
): Match {
  const last = tail.at(-1) ?? '';
  let [best, highest] = [NO_MATCH, -Infinity];
  for (let at = Math.max(0, from); at < tokens.length && at < to; at++) {
    const word = tokens[at]?.w ?? '';
    // The recogniser may have heard only half of the last word so far.
    if (!same(word, last) && !(last.length >= 2 && word.startsWith(last))) continue;
    const score = matchesUpTo(tokens, at, tail);
    const value = score * 10 - Math.abs(at - cursor) * 0.5;
    if (score >= needed(at - cursor) && value > highest) [best, highest] = [{ at, score }, value];
  }
  return best;
}

/** Counts the words that match when the tail's last word is at a place in the script, going backwards from there. */
function matchesUpTo(tokens: Token[], end: number, tail: string[]): number {
  let score = 1;
  let skips = 0;
  let heard = tail.length - 2;
  let at = end - 1;
  while (heard >= 0 && at >= 0 && skips <= MOST_SKIPS) {
    const word = tokens[at]?.w ?? '';
    if (same(word, tail[heard] ?? '')) {
      score++;
      heard--;
      at--;
      continue;
    }
    skips++;
    // Either a word was said that isn't in the script, or one in the script wasn't read.
    if (heard > 0 && same(word, tail[heard - 1] ?? '')) heard--;
    else at--;
  }
  return score;
}

const same = (a: string, b: string): boolean =>
  a === b || (a.length > 3 && b.length > 3 && (a.startsWith(b) || b.startsWith(a) || near(a, b)));

/** Whether two words differ by at most one letter that was added, dropped or changed. */
function near(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  if (long.length - short.length > 1) return false;
  let at = 0;
  while (at < short.length && short[at] === long[at]) at++;
  return short.slice(long.length === short.length ? at + 1 : at) === long.slice(at + 1);
}
