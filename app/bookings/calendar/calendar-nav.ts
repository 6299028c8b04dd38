/** The row that names the month or the day shown, and turns to the one before and after. */
import { h, type Child } from '../../core/base/element';
import { iconButton } from '../../core/ui/blocks';

export function calendarNav(
  title: string,
  unit: 'month' | 'day',
  turn: (by: 1 | -1) => void,
  between?: Child,
): HTMLElement {
  return h(
    'div',
    { class: 'cal-nav' },
    iconButton('‹', `Previous ${unit}`, () => turn(-1)),
    // The day's page has no other heading.
    h(unit === 'day' ? 'h1' : 'h2', null, title),
    between,
    iconButton('›', `Next ${unit}`, () => turn(1)),
  );
}
