/** Lines of short facts joined by " · ". They wrap between facts, never inside "07:30 – 17:00". */
import { h, type Child } from '../base/element';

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
  return all.map((fact, at) => [
    at > 0 && ' ',
    h(
      'span',
      { class: typeof fact === 'string' && fact.length > LONGEST_FACT ? null : 'fact' },
      fact,
      at < all.length - 1 && ' ·',
    ),
  ]);
}

/** Joins the parts with commas, so that a line wraps between them and not inside one. */
export const commaList = (parts: string[]): Child[] =>
  parts.map((part, at) => [at > 0 && ' ', h('span', { class: 'fact' }, part, at < parts.length - 1 && ',')]);

/** Summary figures as one unboxed line: "13 items · $13,370 total value". */
export const figures = (
  ...entries: ([figure: string | number, name: string] | false | null | undefined)[]
): HTMLElement =>
  h(
    'p',
    { class: 'figures' },
    facts(...entries.map(entry => entry && [h('b', null, entry[0]), ` ${entry[1]}`])),
  );
