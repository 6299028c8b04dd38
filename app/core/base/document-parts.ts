/** Parts of printed documents that decide where a sheet ends, together with the styles in `document-styles.ts`. */
import { h, nodes, type Child } from './element';

/** Text with more characters or lines may break across sheets. Moving it whole would leave the one before half empty. */
const LONG_TEXT = 900;
const MANY_LINES = 15;

/** Text that keeps its line breaks. `content` is the same text, with links in it. */
export function typedText(text: string, content: Child = text): HTMLElement {
  const long = text.length > LONG_TEXT || text.split('\n').length > MANY_LINES;
  return h('p', { class: long ? 'cs-pre long' : 'cs-pre' }, content);
}

/**
 * Adds the footer to a document's blocks. It shares an element with the last of them, because Safari keeps things on one
 * sheet only if they are inside one element.
 */
export function withFooter(blocks: Child[], ...footer: Child[]): Child[] {
  const all = nodes(blocks);
  const last = all.pop();
  return [all, h('div', { class: 'cs-end' }, last, h('footer', { class: 'cs-foot' }, footer))];
}
