/** More tick boxes than anyone scrolls through: those that are ticked, and the way to the others. */
import { h } from '../../base/element';
import { button } from '../blocks';
import { searchBox } from '../search-box';

export interface CheckRow {
  el: HTMLElement;
  box: HTMLInputElement;
  /** What finds it. */
  words: string;
}

/** @returns what stands above the rows */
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
  // A kit ticks boxes that are out of sight. What was just unticked stays where it is.
  form.addEventListener('change', () => {
    if (!typed) for (const { el, box } of rows) if (box.checked) el.hidden = false;
  });
  draw();
  return h('div', { class: 'check-find' }, find, showAll, none);
}
