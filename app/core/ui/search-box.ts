/** A search input for a page or a sheet. */
import { h } from '../base/element';

interface SearchBoxOptions {
  placeholder?: string;
  value?: string;
  /** Called when Enter is pressed. */
  onEnter?: () => void;
}

/** Escape clears the input before it closes the surrounding sheet, and Enter doesn't submit a form. */
export function searchBox(
  label: string,
  onSearch: (typed: string) => void,
  { placeholder = `${label}…`, value = '', onEnter }: SearchBoxOptions = {},
): HTMLInputElement {
  const box: HTMLInputElement = h('input', {
    type: 'search',
    class: 'search',
    placeholder,
    'aria-label': label,
    autocomplete: 'off',
    enterKeyHint: 'search',
    value,
    oninput: () => onSearch(box.value),
    onkeydown(event) {
      if (event.isComposing) return;
      if (event.key === 'Escape' && box.value) {
        event.preventDefault();
        box.value = '';
        onSearch('');
      } else if (event.key === 'Enter') {
        event.preventDefault();
        onEnter?.();
      }
    },
  });
  return box;
}
