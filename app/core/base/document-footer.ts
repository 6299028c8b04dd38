/** The end of a printed document. */
import { h, nodes, type Child } from './element';

/**
 * Adds the footer to a document's blocks. It shares an element with the last of them, because Safari keeps things on one
 * printed sheet only if they are inside one element.
 */
export function withFooter(blocks: Child[], ...footer: Child[]): Child[] {
  const all = nodes(blocks);
  const last = all.pop();
  return [all, h('div', { class: 'cs-end' }, last, h('footer', { class: 'cs-foot' }, footer))];
}
