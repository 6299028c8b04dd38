/** The parts that the rows of a booking's lists have in common. */
import { h, type Child } from '../../core/base/element';
import { currency } from '../../core/store/queries';
import type { Typed } from '../../core/store/model';
import { rowButton } from '../../core/ui/block';
import { facts } from '../../core/ui/facts';
import { removeIcon } from '../../core/ui/tap-guard';

/** A row that opens its line's form. */
export const lineRow = (id: string, open: () => void, ...children: Child[]): HTMLElement =>
  rowButton(`line:${id}`, open, children);

/** A row's second line. Returns null if all its facts are empty. */
export const about = (...parts: (string | false | undefined)[]): HTMLElement | null =>
  parts.some(Boolean) ? h('span', { class: 'muted' }, facts(...parts)) : null;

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
