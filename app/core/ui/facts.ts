/** Lines of short facts, for the app. Documents and public pages import `core/base/facts.ts` directly. */
import { h, type Child } from '../base/element';
import { facts } from '../base/facts';

export { facts };

/** Joins the parts with commas, so that a line wraps between them and not inside one. */
export const commaList = (parts: string[]): Child[] =>
  parts.map((part, at) => [at > 0 && ' ', h('span', { class: 'fact' }, part, at < parts.length - 1 && ',')]);

/** Summary figures as one unboxed line: "13 items · $13,370 total value". */
export const summaryFigures = (
  ...entries: ([figure: string | number, name: string] | false | null | undefined)[]
): HTMLElement =>
  h(
    'p',
    { class: 'figures' },
    facts(...entries.map(entry => entry && [h('b', null, entry[0]), ` ${entry[1]}`])),
  );
