/** An input with a button that adds the typed text to a list. */
import { h } from '../base/element';
import { button, nameFor } from './components';
import './add-row.css';
import { holdDraft } from './held-drafts';
import { guardDoubleTap } from './tap-guard';

/** Text that was typed but not added yet, by key. It survives re-renders and section changes. */
const drafts = new Map<string, string>();

function keepDraft(key: string, text: string): void {
  drafts.set(key, text);
  holdDraft(`add:${key}`, !!text.trim());
}

interface AddRowOptions {
  /** Identifies this input among all add rows, including those of other bookings. */
  key: string;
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
  placeholder,
  label,
  verb = 'Add',
  lines = false,
  add,
}: AddRowOptions): HTMLElement {
  const box = h(lines ? 'textarea' : 'input', {
    rows: lines && 1,
    placeholder,
    'aria-label': label,
    autocomplete: 'off',
    enterKeyHint: 'done',
    'data-fk': `add:${key}`,
    'data-draft': true,
    value: drafts.get(key) ?? '',
    oninput() {
      keepDraft(key, box.value);
    },
    onkeydown: event => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      submit();
    },
  });
  const put = (text: string): void => {
    box.value = text;
    keepDraft(key, text);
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
