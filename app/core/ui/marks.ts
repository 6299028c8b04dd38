/**
 * Icon marks such as ‹ ✎ ✕. Fonts draw these characters tiny, or not at all, so `marks.css` paints an SVG mask in their
 * place. The character stays in the text, for screen readers and for searching.
 */
import { h, type Child } from '../base/element';

/** Keep in step with `marks.css`. */
const MARKS = '‹›✎✕＋+−→←↑↓↕↻⬆⬇⤓▾▲▼☰⠿⧉⌕⛶';
const AT_EITHER_END = new RegExp(`(^[${MARKS}](?= |$)|(?<= )[${MARKS}]$)`);

/** Turns a mark at the start or end of a label into an icon. `button` and `iconButton` already do this. */
export const withMarks = (label: Child): Child =>
  typeof label === 'string'
    ? label
        .split(AT_EITHER_END)
        .map((part, at) => (at % 2 ? h('span', { class: 'mark', 'data-mark': part }, part) : part || null))
    : label;
