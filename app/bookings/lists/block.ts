/** What the lists of a booking look alike in: a heading with their number, the lines, and the way to add one. */
import { h, type Child } from '../../core/base/element';
import { dotted } from '../../core/base/text';
import { currency } from '../../core/store/queries';
import type { Typed } from '../../core/store/model';
import { button } from '../../core/ui/blocks';
import { removeIcon } from '../../core/ui/tap-guard';

/** The button under a list. */
export const addButton = (words: string, onclick: () => void): HTMLElement =>
  button(words, onclick, 'row-btn', { 'data-fk': `add:${words}` });

/** A line that opens its form. */
export const lineCard = (id: string, open: () => void, ...children: Child[]): HTMLElement =>
  h(
    'li',
    null,
    h('button', { type: 'button', class: 'card', 'data-fk': `line:${id}`, onclick: open }, children),
  );

export const lineList = (lines: HTMLElement[]): HTMLElement | null =>
  lines.length ? h('ul', { class: 'list' }, lines) : null;

/** The parts that there are, in one muted line. */
export const about = (...parts: (string | false | undefined)[]): HTMLElement | null => {
  const words = dotted(...parts);
  return words ? h('span', { class: 'muted' }, words) : null;
};

/** A cost as it was typed. 0 is a cost. */
export const costText = (cost: Typed | undefined): string =>
  cost == null || cost === '' ? '' : `${currency()}${cost}`;

/** Takes a line away. What the line says tells the button from the others. */
export const removeButton = (
  label: string,
  line: { id: string; text: string },
  remove: () => void,
): HTMLElement =>
  removeIcon(label, remove, { 'data-fk': `remove:${line.id}`, 'aria-description': line.text });
