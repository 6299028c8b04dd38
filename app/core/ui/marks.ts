/**
 * Icon marks such as ‹ ✎ ✕. Fonts draw these characters tiny, or not at all, so `marks.css` paints an SVG mask in their
 * place. The character stays in the text, for screen readers and for searching.
 */
import { h, type Child } from '../base/element';

/** Keep in step with `marks.css`. */
const MARKS = '‹›✎✕＋+−→←↑↓↕↻⬆⬇⤓▾▲▼☰⠿⧉⌕⛶';
const AT_EITHER_END = new RegExp(`(^[${MARKS}](?= |$)|(?<= )[${MARKS}]$)`);

const icon = (mark: string): HTMLElement => h('span', { class: 'mark', 'data-mark': mark }, mark);

/** Turns a mark at the start or end of a label into an icon. `button` and `iconButton` already do this. */
export const withMarks = (label: Child): Child =>
  typeof label === 'string'
    ? label.split(AT_EITHER_END).map((part, at) => (at % 2 ? icon(part) : part || null))
    : label;

/** Arrows and signs that read as text inside a sentence. */
const TEXT = /[+−→←↑↓]/g;
const IN_SENTENCE = new RegExp(`(?<=^|[\\s(“])([${MARKS.replace(TEXT, '')}])(?=[\\s.,:;)]|$)`);

/** Draws the marks within a sentence as icons, so that a hint shows the same as the buttons that it names. */
export const marksInText = (text: string): Child[] =>
  text.split(IN_SENTENCE).map((part, at) => (at % 2 ? icon(part) : part));
