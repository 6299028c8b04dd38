/** A box with a button that adds what is typed in it to a list. */
import { h } from '../base/element';
import { button } from './blocks';
import './add-row.css';

/** What was typed and not added yet: it outlives every redraw, and a look at another section. */
const drafts = new Map<string, string>();

interface AddRowOptions {
  /** Tells the box from the others of its kind, on this page and on other bookings'. */
  key: string;
  placeholder: string;
  /** What the box is for, in words. */
  label: string;
  /** On the button. */
  verb?: string;
  /** Whether several lines can be pasted at once. A box of one line would run them together. */
  lines?: boolean;
  /** Gets the typed text, trimmed and not blank. Where it answers false, the text stays in the box. */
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
    oninput: () => void drafts.set(key, box.value),
    onkeydown: event => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      submit();
    },
  });
  const put = (text: string): void => {
    box.value = text;
    drafts.set(key, text);
  };
  const submit = (): void => {
    const text = box.value.trim();
    // Emptied first: adding draws the page again, with what is in the box. The next thing can be typed at once.
    put('');
    box.focus();
    if (text && !add(text)) put(text);
  };
  return h('div', { class: 'add-row' }, box, button(verb, submit, '', { 'data-fk': `add-button:${key}` }));
}
