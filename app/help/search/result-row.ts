/** Renders one search result, with the words that were searched for marked. */
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/ui/facts';
import { ranges, type TextRange } from './fold';
import type { SearchResult, SearchTerm } from './match';

/** An excerpt's length, how much of it comes before the first match, and how far its start may move to a whole word. */
const EXCERPT = { length: 120, before: 36, wordWithin: 14 };
const MOST_EXCERPTS = 2;

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Renders the part of a text from `start` to `end`. */
function marked(text: string, found: readonly TextRange[], start = 0, end = text.length): Child[] {
  const parts: Child[] = [];
  let at = start;
  for (const [from, to] of found) {
    if (from < start || to > end) continue;
    parts.push(text.slice(at, from), h('mark', null, text.slice(from, to)));
    at = to;
  }
  return [...parts, text.slice(at, end)];
}

/** Moves a position that would split a surrogate pair. */
const whole = (text: string, at: number): number =>
  /^[\uDC00-\uDFFF]/.test(text.slice(at, at + 1)) ? at + 1 : at;

function excerpt(text: string, words: readonly string[]): Child[] {
  const found = ranges(text, words);
  if (text.length <= EXCERPT.length) return marked(text, found);
  let start = Math.max(0, (found[0]?.[0] ?? 0) - EXCERPT.before);
  if (start) start += text.slice(start, start + EXCERPT.wordWithin).indexOf(' ') + 1;
  start = whole(text, start);
  const end = whole(text, Math.min(text.length, start + EXCERPT.length));
  return [start > 0 && '… ', marked(text, found, start, end), end < text.length && ' …'];
}

const metaLine = (meta: string, words: readonly string[]): Child[] =>
  facts(...meta.split(' · ').map(fact => marked(fact, ranges(fact, words))));

export function resultRow({ entry, used }: SearchResult, terms: readonly SearchTerm[]): HTMLElement {
  const words = terms.map(({ t }) => t);
  const [title, meta] = [entry.title, entry.meta].map(oneLine) as [string, string];
  const row = h(
    'div',
    { role: 'option', class: 'search-row' },
    h('span', { class: 'search-icon', 'aria-hidden': true }, entry.icon),
    h('b', null, marked(title, ranges(title, words))),
    meta && h('span', { class: 'search-meta' }, metaLine(meta, words)),
    used
      .filter(({ shown }) => !shown)
      .slice(0, MOST_EXCERPTS)
      .map(({ label, text }) =>
        // In Arabic and Hebrew, the "…" of a cut start belongs on the right.
        h('span', { class: 'search-excerpt' }, `${label}: `, h('bdi', null, excerpt(oneLine(text), words))),
      ),
  );
  const lines = [...row.children].slice(1).map(({ textContent }) => textContent);
  row.ariaLabel = lines.join('. ');
  return row;
}
