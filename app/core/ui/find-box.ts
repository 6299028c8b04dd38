/** A search box inside a sheet. */
import { h } from '../base/element';

/**
 * Escape empties it before it closes the sheet around it, and Enter saves no form.
 * @param find what is typed changed
 * @param pick Enter was pressed
 */
export function findBox(words: string, find: (typed: string) => void, pick?: () => void): HTMLInputElement {
  const box: HTMLInputElement = h('input', {
    type: 'search',
    placeholder: `${words}…`,
    'aria-label': words,
    autocomplete: 'off',
    enterKeyHint: 'search',
    oninput: () => find(box.value),
    onkeydown(event) {
      if (event.isComposing) return;
      if (event.key === 'Escape' && box.value) {
        event.preventDefault();
        box.value = '';
        find('');
      } else if (event.key === 'Enter') {
        event.preventDefault();
        pick?.();
      }
    },
  });
  return box;
}
