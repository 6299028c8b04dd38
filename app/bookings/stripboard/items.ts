/** Renders the board's strips. Their events are handled by the list in `strips.ts`. */
import { fmtShort } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { SceneStrip, Strip } from '../../core/store/model';
import { facts } from '../../core/ui/facts';
import { withMarks } from '../../core/ui/marks';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import {
  castNumbers,
  fmtEighths,
  ieOf,
  formatPages,
  isBreak,
  isScene,
  stripClass,
  stripTimeOfDay,
  type BoardPlan,
  type PlanDay,
} from '../board';
import { stripLabel } from './moves';

/**
 * The elements of the last render, keyed by all the data that they show. Unchanged strips are reused, because a feature
 * film has hundreds.
 */
let drawn = new Map<string, HTMLElement>();

export function boardItems(plan: BoardPlan): HTMLElement[] {
  const days = new Map(plan.days.map(day => [day.breakId, day]));
  const before = drawn;
  drawn = new Map();
  return plan.list.map(item => {
    const day = days.get(item.id);
    const from = JSON.stringify([
      item,
      isScene(item) && castNumbers(item.cast, plan.cast),
      day && [day.n, day.of, day.date, day.eighths, day.scenes, day.n === day.of && plan.unscheduled],
    ]);
    const element = before.get(from) ?? itemOf(item, day, plan);
    drawn.set(from, element);
    return element;
  });
}

const itemOf = (item: Strip, day: PlanDay | undefined, plan: BoardPlan): HTMLElement =>
  h(
    'li',
    { class: classOf(item), 'data-id': item.id },
    h(
      'button',
      {
        type: 'button',
        class: 'sb-handle',
        'data-fk': `h${item.id}`,
        'aria-label': `Move ${stripLabel(item, plan.list)}: drag, use the up and down arrow keys, or activate for options`,
        title: 'Drag to move, or tap for options',
      },
      withMarks('⠿'),
    ),
    day ? dayEnd(day, plan) : isScene(item) ? scene(item, plan.cast) : !isBreak(item) && banner(item),
  );

const classOf = (item: Strip): string =>
  isScene(item) ? `sb-strip ${stripClass(item)}` : isBreak(item) ? 'sb-break' : 'sb-banner';

function scene(strip: SceneStrip, cast: string[]): HTMLElement {
  const { id, scene: number, set, desc, eighths } = strip;
  const ie = ieOf(strip);
  const time = stripTimeOfDay(strip);
  const numbers = castNumbers(strip.cast, cast).join(', ');
  const label = [
    `Scene ${number || 'without a number'}`,
    `${ie || 'no INT or EXT'} ${time}`,
    set || 'no set',
    desc,
    formatPages(eighths),
    numbers && `cast ${numbers}`,
  ];
  return h(
    'button',
    {
      type: 'button',
      class: 'sb-edit',
      'data-fk': `b${id}`,
      'aria-label': `${label.filter(Boolean).join(', ')}. Edit`,
    },
    h('b', { class: 'sb-no' }, number || '—'),
    h('b', { class: 'sb-set' }, set || '—'),
    desc && h('span', { class: 'sb-desc' }, desc),
    h(
      'span',
      { class: 'sb-meta' },
      h('span', { class: 'sb-when' }, `${ie || '—'} · ${time}`),
      h('span', { class: 'sb-people' }, numbers && `Cast ${numbers}`),
    ),
    h('b', { class: 'sb-pages' }, fmtEighths(eighths)),
  );
}

const banner = ({ id, text }: { id: string; text: string }): HTMLElement =>
  h('button', { type: 'button', class: 'sb-edit', 'data-fk': `b${id}` }, text || 'Banner');

const dayEnd = ({ n, of, date, eighths, scenes, breakId }: PlanDay, { unscheduled }: BoardPlan): Child => [
  h(
    'p',
    null,
    facts(
      h('b', null, `End of day ${n} of ${of}`),
      date && fmtShort(date),
      formatPages(eighths),
      count(scenes, 'scene'),
    ),
  ),
  // When a day is removed, the next day's ✕ moves under the finger.
  guardDoubleTap(
    h(
      'button',
      {
        type: 'button',
        class: 'sb-remove',
        'aria-label': `Remove day ${n}`,
        title: 'Remove this day',
        'data-fk': `x${breakId}`,
      },
      withMarks('✕'),
    ),
  ),
  n === of &&
    h(
      'h2',
      null,
      unscheduled
        ? `Not scheduled yet · ${count(unscheduled, 'scene')}`
        : 'Not scheduled yet: drag scenes up into a day',
    ),
];
