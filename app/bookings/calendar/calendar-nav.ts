/** The row that turns to the month or day before and after. */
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
    arrow('‹', `Previous ${unit}`, -1),
    h('strong', null, title),
    between,
    arrow('›', `Next ${unit}`, 1),
  );
}
