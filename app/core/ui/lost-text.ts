/**
 * Keeps text whose record was deleted before the text was saved. It stays in a card at the foot of every page, until
 * the user has copied or dismissed it. The card is part of the page, so whatever covers the page covers it too.
 */
import { h } from '../base/element';
import { button, labelled, nameFor } from './components';
import { copyText } from './copy-text';
import { holdDraft } from './held-drafts';
import { isResting } from './key-guard';
import { keepToastsClear } from './messages';
import { redrawKeeping } from './redraw';
import { removeIcon } from './remove-icon';
import './lost-text.css';

const list = h('div', { class: 'stack' });
const card = h(
  'section',
  { class: 'card stack lost-text', 'aria-label': 'Text that was not saved' },
  h('h2', null, 'Not saved'),
  h('p', { class: 'muted small' }, 'This was deleted while you were typing in it. Copy what you still need.'),
  list,
);

/**
 * Shows text that can't be saved any more. If the user was typing it, they can go on.
 * @param about what the text is, such as the name of its input
 */
export function keepLostText(text: string, about: string): void {
  if (!text.trim()) return;
  const box = h('textarea', { rows: 1, value: text });
  const entry = h(
    'div',
    { class: 'lost-entry' },
    labelled(about, box),
    button('Copy', () => copyText(box.value), 'small', { 'aria-label': nameFor('Copy', about) }),
    removeIcon(nameFor('Dismiss', about), () => dismiss(entry), { list: 'lost text', what: () => about }),
  );
  list.append(entry);
  const page = document.getElementById('page');
  if (page) page.after(card);
  else document.body.append(card);
  holdDraft('lost text', true);
  keepToastsClear();
  // The re-render that removed the input may still be running. It moves the focus at its end.
  queueMicrotask(() => {
    if (!isResting()) return;
    box.focus();
    box.setSelectionRange(text.length, text.length);
  });
}

function dismiss(entry: HTMLElement): void {
  redrawKeeping(document.body, () => {
    entry.remove();
    if (!list.hasChildNodes()) card.remove();
  });
  holdDraft('lost text', card.isConnected);
}
