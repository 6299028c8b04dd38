/** The heading row of the month and day views, with its previous and next buttons. */
import { h, type Child } from '../../core/base/element';
import { iconButton } from '../../core/ui/components';

export function calendarNav(
  title: Child,
  unit: 'month' | 'day',
  turn: (by: 1 | -1) => void,
  between?: Child,
): HTMLElement {
  return h(
    'div',
    { class: 'cal-nav', 'data-repeats': true },
    iconButton('‹', `Previous ${unit}`, () => turn(-1)),
    // The day view has no other heading, so this one is its h1.
    h(unit === 'day' ? 'h1' : 'h2', null, title),
    between,
    iconButton('›', `Next ${unit}`, () => turn(1)),
  );
}
