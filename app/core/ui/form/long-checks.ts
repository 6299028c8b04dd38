/** Shortens a very long checkbox list to the ticked rows, with a search box and a button for the rest. */
import { h } from '../../base/element';
import { button } from '../components';
import { searchBox } from '../search-box';

export interface CheckRow {
  el: HTMLElement;
  box: HTMLInputElement;
  /** The text that the search matches. */
  words: string;
}

/** @returns the controls to put above the rows */
export function longChecks(rows: CheckRow[], form: HTMLFormElement): HTMLElement {
  let typed = '';
  let all = false;
  const draw = (): void => {
    for (const { el, box, words } of rows)
      el.hidden = typed ? !words.toLowerCase().includes(typed) : !all && !box.checked;
    none.hidden = rows.some(({ el }) => !el.hidden) || !typed;
    showAll.hidden = all || !!typed;
  };
  const none = h('p', { class: 'muted small' }, 'No matches.');
  const showAll = button(
    `Show all ${rows.length}`,
    () => {
      all = true;
      draw();
      find.focus();
    },
    'small',
  );
  const find = searchBox(`Find among ${rows.length}`, text => {
    typed = text.trim().toLowerCase();
    draw();
  });
  // Reveal hidden rows that a kit has just ticked. A row that was just unticked stays visible.
  form.addEventListener('change', () => {
    if (!typed) for (const { el, box } of rows) if (box.checked) el.hidden = false;
  });
  draw();
  return h('div', { class: 'check-find' }, find, showAll, none);
}
