/** What the pages that list people, equipment, venues and policies have in common. */
import { h, type Child } from '../core/base/element';
import { button, chipRow, empty } from '../core/ui/blocks';

const addButton = (words: string, add: () => void, look = ''): HTMLElement =>
  button(words, add, look, { 'data-fk': 'add' });

/** The page's name, with the way to add to its list. */
export const listHead = (title: string, add: () => void, words = '+ Add'): HTMLElement =>
  h('div', { class: 'page-head' }, h('h1', null, title), addButton(words, add, 'primary'));

/** What belongs into a list that is still empty, with the way to add the first. */
export const nothingYet = (message: string, words: string, add: () => void, otherWay?: Child): HTMLElement =>
  empty(message, [addButton(words, add), otherWay]);

/** Chips that narrow a list to one kind of thing. The chosen one lets go when it is pressed again. */
export const kindChips = (
  label: string,
  everything: string,
  kinds: [value: string, words: string][],
  chosen: string,
  onPick: (value: string) => void,
): Child =>
  chipRow(label, [['', everything], ...kinds], chosen, value => onPick(value === chosen ? '' : value));
