/** An input with a button that adds the typed text to a list. */
import { h } from '../base/element';
import type { ListName } from '../store/model';
import { button, nameFor } from './components';
import './add-row.css';
import { checkDrafts, draftText, keepDraft } from './add-row-drafts';
import { INPUT_GONE } from './redraw';
import { guardDoubleTap } from './tap-guard';
import type { TextBox } from './text-box';

interface AddRowOptions {
  /** Identifies this input among all add rows, including those of other bookings. */
  key: string;
  /** The record that the text is added to. */
  record: readonly [list: ListName, id: string];
  placeholder: string;
  /** The input's accessible name. */
  label: string;
  /** The button's label. */
  verb?: string;
  /** Whether several lines can be pasted at once. A single-line input would join them. */
  lines?: boolean;
  /** Receives the trimmed, non-blank text. If it returns false, the text stays in the input. */
  add: (text: string) => boolean;
}

export function addRow({
  key,
  record,
  placeholder,
  label,
  verb = 'Add',
  lines = false,
  add,
}: AddRowOptions): HTMLElement {
  const fk = `add:${key}`;
  const keep = (text: string): void => keepDraft(fk, { text, record, label });
  const box: TextBox = h(lines ? 'textarea' : 'input', {
    rows: lines && 1,
    placeholder,
    'aria-label': label,
    autocomplete: 'off',
    enterKeyHint: 'done',
    'data-fk': fk,
    'data-draft': true,
    value: draftText(fk),
    oninput: () => keep(box.value),
    onkeydown: event => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      submit();
    },
  });
  box.addEventListener(INPUT_GONE, checkDrafts);
  const put = (text: string): void => {
    box.value = text;
    keep(text);
  };
  const submit = (): void => {
    const text = box.value.trim();
    // Clear first: `add` re-renders the page, which would carry the old text over.
    put('');
    box.focus();
    if (text && !add(text)) put(text);
  };
  // The new row appears above this one, and its ✕ can slide under the finger.
  const addButton = guardDoubleTap(
    button(verb, submit, '', { 'data-fk': `add-button:${key}`, 'aria-label': nameFor(verb, label) }),
  );
  return h('div', { class: 'add-row' }, box, addButton);
}
