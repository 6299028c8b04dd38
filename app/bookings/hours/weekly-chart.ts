/** Hours worked per week as columns, each of which tells its week, and the same in a table. */
import { fmtDay } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Shift } from '../../core/store/model';
import { keptOpen } from '../../core/ui/blocks';
import { fmtHm, hrs } from './shifts';
import { lastWeeks, scaleOf, type Week } from './summaries';

const WEEKS = 12;
/** Units of the drawing, which scales to the width of its place. */
const SIZE = { width: 360, height: 170 };
const PLOT = { left: 30, right: 352, top: 18, bottom: 144 };
const SLOT = (PLOT.right - PLOT.left) / WEEKS;
const COLUMN = Math.min(24, 0.6 * SLOT);
/** Every third week has its date below it, and the last. */
const named = (place: number): boolean => place % 3 === 0 || place === WEEKS - 1;

const svg = <Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string | number>,
  ...children: (Node | string | false)[]
): SVGElementTagNameMap[Tag] => {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  element.append(...children.filter(child => child !== false));
  return element;
};

/** Square at the foot, round at the top. */
function columnPath(left: number, top: number): string {
  const [right, foot] = [left + COLUMN, PLOT.bottom];
  const round = Math.min(4, (foot - top) / 2);
  return [
    `M${left} ${foot}V${top + round}`,
    `Q${left} ${top} ${left + round} ${top}`,
    `H${right - round}`,
    `Q${right} ${top} ${right} ${top + round}`,
    `V${foot}Z`,
  ].join('');
}

const dayCount = ({ days }: Week): string => count(days, 'day');

const tipOf = (week: Week): Child[] => [
  h('b', null, fmtHm(week.worked)),
  ` · ${dayCount(week)} · breaks ${fmtHm(week.breaks)}`,
  h('small', null, `week of ${fmtDay(week.monday)}`),
];

function table(weeks: Week[]): HTMLElement {
  const row = (cell: 'th' | 'td', ...words: (string | number)[]): HTMLElement =>
    h(
      'tr',
      null,
      words.map(word => h(cell, cell === 'th' ? { scope: 'col' } : null, word)),
    );
  return h(
    'table',
    { class: 'week-table' },
    h('thead', null, row('th', 'Week of', 'Hours', 'Days', 'Breaks')),
    h(
      'tbody',
      null,
      weeks.map(({ monday, worked, days, breaks }) =>
        row('td', fmtDay(monday), fmtHm(worked), days, fmtHm(breaks)),
      ),
    ),
  );
}

/** @param folds the folds that the person opened, kept from one drawing to the next */
export function weeklyChart(shifts: Shift[], folds: Set<string>): HTMLElement {
  const weeks = lastWeeks(shifts, WEEKS);
  const { top, step } = scaleOf(weeks);
  const y = (hours: number): number => PLOT.bottom - (hours / top) * (PLOT.bottom - PLOT.top);
  const tip = h('p', { class: 'chart-tip', role: 'status', hidden: true });

  const lines = Array.from({ length: top / step + 1 }, (_, at) => at * step).flatMap(hours => [
    svg('line', { x1: PLOT.left, x2: PLOT.right, y1: y(hours), y2: y(hours) }),
    svg('text', { x: PLOT.left - 6, y: y(hours) + 3, 'text-anchor': 'end' }, String(hours)),
  ]);

  const columns = weeks.map((week, place) => {
    const middle = PLOT.left + (place + 0.5) * SLOT;
    const hours = hrs(week.worked);
    const label = `Week of ${fmtDay(week.monday)}: ${fmtHm(week.worked)} over ${dayCount(week)}`;
    const last = place === WEEKS - 1 && hours > 0;
    const item = svg(
      'g',
      { class: 'week', tabindex: 0, role: 'img', 'aria-label': label },
      svg('rect', {
        x: middle - SLOT / 2,
        y: PLOT.top,
        width: SLOT,
        height: PLOT.bottom - PLOT.top,
        rx: 3,
      }),
      hours > 0 && svg('path', { d: columnPath(middle - COLUMN / 2, y(hours)) }),
      named(place) &&
        svg('text', { x: middle, y: SIZE.height - 8, 'text-anchor': 'middle' }, fmtDay(week.monday)),
      last &&
        svg(
          'text',
          { class: 'figure', x: middle, y: y(hours) - 5, 'text-anchor': 'middle' },
          Number.isInteger(hours) ? String(hours) : hours.toFixed(1),
        ),
    );
    const show = (): void => {
      tip.replaceChildren(...h('p', null, tipOf(week)).childNodes);
      const share = Math.min(80, Math.max(0, (middle / SIZE.width) * 100));
      tip.style.left = `${share}%`;
      // It reaches as far past its column as there is room on that side.
      tip.style.translate = `-${share}%`;
      tip.hidden = false;
    };
    const hide = (): void => void (tip.hidden = true);
    item.addEventListener('pointerenter', show);
    item.addEventListener('focus', show);
    item.addEventListener('pointerleave', hide);
    item.addEventListener('blur', hide);
    return item;
  });

  return h(
    'div',
    { class: 'week-chart' },
    h(
      'div',
      { class: 'chart-frame' },
      svg(
        'svg',
        {
          viewBox: `0 0 ${SIZE.width} ${SIZE.height}`,
          role: 'group',
          'aria-label': `Hours worked per week, last ${WEEKS} weeks`,
        },
        svg('g', { class: 'grid', 'aria-hidden': 'true' }, ...lines),
        ...columns,
      ),
      tip,
    ),
    keptOpen(h('details', { class: 'fold' }, h('summary', null, 'Table view'), table(weeks)), folds, 'weeks'),
  );
}
