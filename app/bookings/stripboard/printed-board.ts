/** The printed stripboard: one table per day, with each scene in its strip's colour. */
import { fmtLong } from '../../core/base/dates';
import { withFooter } from '../../core/base/document-parts';
import { h, type Child } from '../../core/base/element';
import { facts } from '../../core/base/facts';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import {
  boardPlan,
  castNumbers,
  fmtEighths,
  ieOf,
  formatPages,
  isScene,
  stripClass,
  stripTimeOfDay,
  type BoardPlan,
} from '../board';

/** The columns have fixed widths, so that they line up across the days' tables. */
const COLUMNS = [
  ['Sc', '7%'],
  ['I/E', '6%'],
  ['Set', 'auto'],
  ['Time', '16%'],
  ['Cast', '13%'],
  ['Pages', '8%'],
] as const;

export function boardDoc(booking: Booking): HTMLElement {
  const { days, pool, cast, scenes, eighths, unscheduled } = boardPlan(booking);
  const playing = new Set(scenes.flatMap(scene => scene.cast));
  const people = cast.flatMap((name, at) => (playing.has(name) ? `${at + 1} ${name}` : []));
  return h(
    'article',
    { class: 'cs-doc sb-doc' },
    h(
      'header',
      { class: 'cs-head' },
      h('div', { class: 'cs-brand' }, booking.title, h('div', { class: 'cs-kicker' }, 'STRIPBOARD')),
      h(
        'div',
        { class: 'cs-when' },
        h('b', null, facts(count(scenes.length, 'scene'), formatPages(eighths))),
        count(days.length, 'shooting day'),
      ),
    ),
    withFooter(
      [
        days.map(day =>
          part(
            facts(`Day ${day.n} of ${day.of}`, day.date && fmtLong(day.date), formatPages(day.eighths)),
            day.items.length ? table(day.items, cast) : h('p', null, 'Nothing scheduled.'),
          ),
        ),
        pool.length > 0 && part(facts('Not scheduled yet', count(unscheduled, 'scene')), table(pool, cast)),
        people.length > 0 && part('Cast', h('p', null, facts(...people))),
      ],
      `Made with Zarn on ${new Date().toLocaleDateString()}`,
    ),
  );
}

const part = (heading: Child, content: HTMLElement): HTMLElement =>
  h('section', { class: 'cs-sec' }, h('h4', null, heading), content);

const table = (items: BoardPlan['pool'], cast: string[]): HTMLElement =>
  h(
    'table',
    null,
    h(
      'thead',
      null,
      h(
        'tr',
        null,
        COLUMNS.map(([name, width]) => h('th', { style: `width:${width}` }, name)),
      ),
    ),
    h(
      'tbody',
      null,
      items.map(item =>
        isScene(item)
          ? h(
              'tr',
              { class: `sb-row ${stripClass(item)}` },
              h('td', null, item.scene),
              h('td', null, ieOf(item)),
              h('td', null, h('b', null, item.set), item.desc && h('div', null, item.desc)),
              h('td', null, stripTimeOfDay(item)),
              h('td', null, castNumbers(item.cast, cast).join(', ')),
              h('td', null, fmtEighths(item.eighths)),
            )
          : h('tr', { class: 'sb-row sb-banner' }, h('td', { colSpan: COLUMNS.length }, item.text)),
      ),
    ),
  );
