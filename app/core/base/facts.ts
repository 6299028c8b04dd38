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
  return all.map((fact, at) => [at > 0 && ' ', oneFact(fact, at < all.length - 1 && dot())]);
}

/** Keeps the dot on the line where its fact ends. A no-break space would also end up in copied text and in searches. */
const dot = (): HTMLElement => h('span', { class: 'fact-dot' }, ' ·');

function oneFact(fact: Child, end: Child): Child {
  const long = typeof fact === 'string' && fact.length > LONGEST_FACT;
  const [from, ...rest] = long ? fact.split(' → ') : [];
  const to = rest.join(' → ');
  // Let two long dates wrap at the arrow between them.
  if (from && to) return [oneFact(`${from} →`, null), ' ', oneFact(to, end)];
  return h('span', { class: long ? null : 'fact' }, fact, end);
}
