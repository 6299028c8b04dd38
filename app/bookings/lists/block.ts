/** The parts that the rows of a booking's lists have in common. */
import { h, type Child } from '../../core/base/element';
import { currency } from '../../core/store/queries';
import type { TypedNumber } from '../../core/store/model';
import { nameFor } from '../../core/ui/components';
import { rowButton } from '../../core/ui/block';
import { facts } from '../../core/ui/facts';
import { removeIcon } from '../../core/ui/remove-icon';

/** A row that opens its line's form. */
export const lineRow = (id: string, open: () => void, ...children: Child[]): HTMLElement =>
  rowButton(`line:${id}`, open, children);

/** A row's second line. Returns null if all its facts are empty. */
export const detailLine = (...parts: (string | false | undefined)[]): HTMLElement | null =>
  parts.some(Boolean) ? h('span', { class: 'muted' }, facts(...parts)) : null;

/** Formats a cost as it was typed. Zero is shown, and only a blank cost is omitted. */
export const costText = (cost: TypedNumber | undefined): string =>
  cost == null || cost === '' ? '' : `${currency()}${cost}`;

/** The ✕ button of a line. Its name includes the line's text, so that screen readers can tell the buttons apart. */
export const removeButton = (
  list: string,
  label: string,
  line: { id: string; text: string },
  remove: () => void,
): HTMLElement =>
  removeIcon(
    nameFor(label, line.text),
    remove,
    { list, what: () => line.text },
    { 'data-fk': `remove:${line.id}` },
  );
