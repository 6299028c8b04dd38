/** Lines of short facts joined by " · ". They wrap between facts, never inside "07:30 – 17:00". */
import { h, type Child } from './element';

/** Longer text is a sentence rather than a fact, and wraps like any other text. */
const LONGEST_FACT = 32;

/**
 * Returns the content of a line: `h('p', null, facts(day, times))`. Empty facts are skipped, and text that is already
 * joined with " · " is split.
 */
export function facts(...parts: Child[]): Child[] {
  const all = parts
    .flatMap<Child>(part => (typeof part === 'string' ? part.split(' · ') : [part]))
    .filter(Boolean);
  return all.map((fact, at) => [at > 0 && dot(), oneFact(fact)]);
}

/**
 * The dot is the background of a wide space, because browsers drop a space where a line wraps. No line can then begin
 * or end with a dot. The character itself is there for screen readers and for copying.
 */
const dot = (): HTMLElement => h('span', { class: 'fact-dot' }, ' ', h('i', null, '·'), ' ');

function oneFact(fact: Child): Child {
  const long = typeof fact === 'string' && fact.length > LONGEST_FACT;
  const [from, to] = long ? fact.split(' → ') : [];
  // Let two long dates wrap at the arrow between them.
  if (from && to) return [oneFact(`${from} →`), ' ', oneFact(to)];
  return h('span', { class: long ? null : 'fact' }, fact);
}
