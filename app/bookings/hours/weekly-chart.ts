/** A column chart of hours per week, with tooltips and a table of the same data. */
import { fmtDay } from '../../core/base/dates';
import { h, nodes, svg, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Shift } from '../../core/store/model';
import { keepFoldOpen } from '../../core/ui/components';
import { fmtHm, hrs } from './shifts';
import { lastWeeks, hoursAxis, type Week } from './summaries';

const WEEKS = 12;
/** The SVG's viewBox size. The chart scales to the width of its container. */
const SIZE = { width: 360, height: 170 };
const PLOT = { left: 30, right: 352, top: 18, bottom: 144 };
const SLOT = (PLOT.right - PLOT.left) / WEEKS;
const COLUMN = Math.min(24, 0.6 * SLOT);
/** Every third week and the last week get a date label. */
const hasLabel = (place: number): boolean => place % 3 === 0 || place === WEEKS - 1;

/** Returns the SVG path of a column with rounded top corners. */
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

type Height = (hours: number) => number;

const gridLines = (top: number, step: number, y: Height): SVGElement[] =>
  Array.from({ length: top / step + 1 }, (_, at) => at * step).flatMap(hours => [
    svg('line', { x1: PLOT.left, x2: PLOT.right, y1: y(hours), y2: y(hours) }),
    svg('text', { x: PLOT.left - 6, y: y(hours) + 3, 'text-anchor': 'end' }, String(hours)),
  ]);

const middleOf = (place: number): number => PLOT.left + (place + 0.5) * SLOT;

/** Renders one week. Its hover target spans the full chart height, however short the column is. */
function weekItem(week: Week, place: number, y: Height): SVGElement {
  const middle = middleOf(place);
  const hours = hrs(week.worked);
  const text = (words: string, height: number, look = ''): SVGElement =>
    svg('text', { class: look, x: middle, y: height, 'text-anchor': 'middle' }, words);
  return svg(
    'g',
    {
      class: 'week',
      tabindex: 0,
      role: 'img',
      'aria-label': `Week of ${fmtDay(week.monday)}: ${fmtHm(week.worked)} over ${dayCount(week)}`,
      'data-fk': `week:${week.monday}`,
    },
    svg('rect', {
      x: middle - SLOT / 2,
      y: PLOT.top,
      width: SLOT,
      height: PLOT.bottom - PLOT.top,
      rx: 3,
    }),
    hours > 0 && svg('path', { d: columnPath(middle - COLUMN / 2, y(hours)) }),
    hasLabel(place) && text(fmtDay(week.monday), SIZE.height - 8),
    place === WEEKS - 1 &&
      hours > 0 &&
      text(Number.isInteger(hours) ? String(hours) : hours.toFixed(1), y(hours) - 5, 'figure'),
  );
}

/** Shows a week's tooltip on hover or focus. */
function attachTooltip(item: SVGElement, week: Week, place: number, tip: HTMLElement): void {
  const share = Math.min(80, Math.max(0, (middleOf(place) / SIZE.width) * 100));
  const show = (): void => {
    tip.replaceChildren(...nodes(tipOf(week)));
    tip.style.left = `${share}%`;
    // Shift the tooltip left by the same percentage of its own width, so that it stays inside the chart.
    tip.style.translate = `-${share}%`;
    tip.hidden = false;
  };
  const hide = (): void => void (tip.hidden = true);
  for (const event of ['pointerenter', 'focus']) item.addEventListener(event, show);
  for (const event of ['pointerleave', 'blur']) item.addEventListener(event, hide);
}

/** @param folds the keys of the open folds, which the caller keeps across re-renders */
export function weeklyChart(shifts: Shift[], folds: Set<string>): HTMLElement {
  const weeks = lastWeeks(shifts, WEEKS);
  const { top, step } = hoursAxis(weeks);
  const y: Height = hours => PLOT.bottom - (hours / top) * (PLOT.bottom - PLOT.top);
  const tip = h('p', { class: 'chart-tip', role: 'status', hidden: true });
  const items = weeks.map((week, place) => {
    const item = weekItem(week, place, y);
    attachTooltip(item, week, place, tip);
    return item;
  });
  const drawing = svg(
    'svg',
    {
      viewBox: `0 0 ${SIZE.width} ${SIZE.height}`,
      role: 'group',
      'aria-label': `Hours worked per week, last ${WEEKS} weeks`,
    },
    svg('g', { class: 'grid', 'aria-hidden': 'true' }, ...gridLines(top, step, y)),
    ...items,
  );
  const asTable = h(
    'details',
    { class: 'fold' },
    h('summary', null, 'Table view'),
    h('div', { class: 'week-scroll' }, table(weeks)),
  );
  return h(
    'div',
    { class: 'week-chart' },
    h('div', { class: 'chart-frame' }, drawing, tip),
    keepFoldOpen(asTable, folds, 'weeks'),
  );
}
