/**
 * The block pattern: a heading, then one card. Every child of the card is a row, rows are separated by hairlines, and
 * the way to add a row is the card's foot.
 */
import { h, type Attributes, type Child } from '../base/element';
import { button } from './components';

interface BlockHead {
  title: Child;
  /** A bare button or a pill at the end of the heading's line. */
  action?: Child;
  /** Use 3 inside a sheet or under another heading. */
  level?: 2 | 3;
  id?: string;
  class?: string;
}

export function block(head: string | BlockHead, ...rows: Child[]): HTMLElement {
  const {
    title,
    action,
    level = 2,
    id,
    class: more = '',
  } = typeof head === 'string' ? { title: head } : head;
  return h(
    'section',
    { id, class: `block ${more}`.trim() },
    h('div', { class: 'block-head' }, h(`h${level}`, null, title), action),
    blockCard(...rows),
  );
}

/** A block's card without a heading. */
export const blockCard = (...rows: Child[]): HTMLElement => h('div', { class: 'block-card ruled' }, rows);

/** One row: a `<b>` title, a pill beside it, and anything else below both. */
export const row = (...children: Child[]): HTMLElement => h('div', { class: 'line' }, children);

/**
 * A row that opens something.
 * @param key its focus key, which keeps the focus across a re-render
 */
export const rowButton = (key: string, onclick: () => unknown, ...children: Child[]): HTMLElement =>
  h('button', { type: 'button', class: 'line', 'data-fk': key, onclick: () => void onclick() }, children);

/** Rows that screen readers should announce as a list. Returns null if there are none. */
export const rowList = (rows: Child[]): HTMLElement | null =>
  rows.length
    ? h(
        'ul',
        { class: 'row-list ruled' },
        rows.map(child => h('li', null, child)),
      )
    : null;

/** A named part of a card, such as "Crew" inside "People". */
export const rowGroup = (id: string, title: Child, ...rows: Child[]): HTMLElement =>
  h('section', { id, class: 'row-group ruled' }, h('h3', { class: 'group-heading' }, title), rows);

/** A title with one bare button at its end. */
export const titleRow = (title: Child, action: Child): HTMLElement =>
  h('div', { class: 'title-row' }, title, action);

/** A row of bare buttons. */
export const rowActions = (...buttons: Child[]): HTMLElement => h('div', { class: 'row-actions' }, buttons);

/** A row of muted text: a total, an explanation, or what belongs in an empty block. */
export const rowNote = (...text: Child[]): HTMLElement => h('p', { class: 'row-note' }, text);

/** The card's foot, such as "+ Add deliverable". To add by typing, use `addRow` as the last row instead. */
export const addFootButton = (
  words: string,
  onclick: () => unknown,
  more?: Attributes<'button'>,
): HTMLElement => button(words, onclick, 'ghost add-foot', { 'data-fk': `add:${words}`, ...more });
