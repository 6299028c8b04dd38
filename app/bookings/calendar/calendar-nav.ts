/** The row that names the month or the day shown, and turns to the one before and after. */
import { h, type Child } from '../../core/base/element';

export function calendarNav(
  title: string,
  unit: 'month' | 'day',
  turn: (by: 1 | -1) => void,
  between?: Child,
): HTMLElement {
  const arrow = (sign: string, label: string, by: 1 | -1): HTMLElement =>
    h(
      'button',
      { type: 'button', class: 'btn ghost icon', 'aria-label': label, onclick: () => turn(by) },
      sign,
    );
  return h(
    'div',
    { class: 'cal-nav' },
    // The day's page has no other heading.
    h(unit === 'day' ? 'h1' : 'h2', null, title),
    h('span', null, arrow('‹', `Previous ${unit}`, -1), between, arrow('›', `Next ${unit}`, 1)),
  );
}
