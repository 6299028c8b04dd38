/** Components shared by the crew, equipment, venue and insurance lists. */
import { h, type Child } from '../core/base/element';
import { button, chipRow, empty } from '../core/ui/components';

const addButton = (words: string, add: () => void, look = ''): HTMLElement =>
  button(words, add, look, { 'data-fk': 'add' });

/** Renders the page heading with its Add button. */
export const listHead = (title: string, add: () => void, words = '+ Add'): HTMLElement =>
  h('div', { class: 'page-head' }, h('h1', null, title), addButton(words, add, 'primary'));

/** Renders the empty state of a list: an explanation, and a button to add the first record. */
export const nothingYet = (message: string, words: string, add: () => void, otherWay?: Child): HTMLElement =>
  empty(message, [addButton(words, add), otherWay]);

/** Renders a row of filter chips. Clicking the selected chip again clears the filter. */
export const kindChips = (
  label: string,
  everything: string,
  kinds: [value: string, words: string][],
  chosen: string,
  onPick: (value: string) => void,
): Child =>
  chipRow(label, [['', everything], ...kinds], chosen, value => onPick(value === chosen ? '' : value));
