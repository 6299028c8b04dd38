/** The stripboard page: a booking's scenes as coloured strips across the shooting days, and its shot list. */
import { h, nodes, type Child } from '../../core/base/element';
import { count } from '../../core/base/text';
import type { Booking } from '../../core/store/model';
import { current } from '../../core/store/queries';
import { blockCard } from '../../core/ui/block';
import { backBtn, button } from '../../core/ui/components';
import { sidewaysRow } from '../../core/ui/control-rows';
import { facts } from '../../core/ui/facts';
import { marksInText } from '../../core/ui/marks';
import { printElement } from '../../core/ui/print';
import { updateChildren } from '../../core/ui/redraw';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { boardPlan, boardSummary, shootDayCount, type BoardPlan } from '../board';
import { importReview } from '../import-review';
import { shotRows } from '../lists/shots';
import type { Navigate } from '../navigation';
import { sortPool, spread } from './arrange';
import { editBanner } from './banner-form';
import { editCast } from './cast-list';
import { addDay, addMissingDays } from './days';
import { forgetFocus, restoreFocus, watchFocus } from './focus';
import { boardDoc } from './printed-board';
import { boardItems } from './items';
import { editScene } from './scene-form';
import { openImport } from './script-import';
import './stripboard.css';
import { stripList } from './strips';

interface Page {
  booking: string;
  page: HTMLElement;
  head: HTMLElement;
  board: HTMLElement;
  shots: HTMLElement;
}

/** The last rendered page. It is updated in place for the same booking, as laying out every strip again is slow. */
let last: Page | undefined;

function pageOf(booking: Booking): Page {
  if (last?.booking === booking.id && last.page.isConnected) return last;
  forgetFocus();
  const [head, board] = [h('div', { class: 'view' }), stripList(booking)];
  const shots = h('section', { id: 'sb-shots' });
  const page = h('div', { class: 'sb-page view' }, head, board, shots);
  watchFocus(page);
  last = { booking: booking.id, page, head, board, shots };
  return last;
}

export function stripboardPage(drawn: Booking, go: Navigate): HTMLElement {
  const booking = current(drawn);
  const plan = boardPlan(booking);
  const { page, head, board, shots } = pageOf(booking);
  head.replaceChildren(...nodes(headOf(booking, plan, go)));
  updateChildren(board, boardItems(plan));
  shots.replaceChildren(h('h2', null, 'Shot list'), blockCard(shotRows(booking)));
  restoreFocus(page);
  return page;
}

/** Renders everything above the board: the title, the totals and the tools. */
function headOf(booking: Booking, plan: BoardPlan, go: Navigate): Child {
  const { id, title, client } = booking;
  const { scenes, cast } = plan;
  return [
    h(
      'div',
      { class: 'page-head' },
      backBtn('Booking', () => go({ view: 'booking', id })),
    ),
    h(
      'div',
      { class: 'sb-title' },
      h('h1', null, 'Stripboard & shot list'),
      h('p', { class: 'muted' }, facts(title, client)),
    ),
    importReview(
      booking,
      its =>
        `⚠ ${its} came from a shot list: check the scene numbers, interior or exterior and time of day (guessed where the heading left them out) and the page counts (set to 1/8, as a shot list has no pages). `,
    ),
    h('p', { class: 'sb-status' }, scenes.length ? facts(boardSummary(plan)) : 'No scenes yet'),
    sidewaysRow('tools-row sb-tools', 'Add to the board', [
      tool('import', '📄 Scenes from a script', () => openImport(booking), !scenes.length),
      tool('add', '＋ Scene', () => editScene(booking)),
      tool('banner', '＋ Banner', () => editBanner(booking)),
      guardDoubleTap(tool('day', '＋ Day', () => addDay(booking))),
    ]),
    scenes.length > 0 &&
      sidewaysRow('tools-row sb-tools2', 'Arrange the board', [
        tool('spread', '⚖ Spread over the days', () => spread(booking)),
        tool('sort', '↕ Group unscheduled by location', () => sortPool(booking)),
        tool('cast', `👥 Cast (${cast.length})`, () => editCast(booking)),
        tool('print', '🖨 Print', () => printElement(boardDoc(current(booking)))),
      ]),
    h(
      'div',
      { class: 'sb-legend', role: 'group', 'aria-label': 'Strip colours' },
      h('span', { class: 'sb-int-day' }, 'INT · day'),
      h('span', { class: 'sb-ext-day' }, 'EXT · day'),
      h('span', { class: 'sb-int-night' }, 'INT · night'),
      h('span', { class: 'sb-ext-night' }, 'EXT · night'),
    ),
    notes(booking, plan),
  ];
}

const tool = (key: string, words: string, onclick: () => void, main = false): HTMLElement =>
  button(words, onclick, main ? 'primary' : '', { 'data-fk': key });

/** Renders the hint for an empty board, and warnings when the board's days differ from the booking's. */
function notes(booking: Booking, { scenes, days }: BoardPlan): Child {
  const wanted = shootDayCount(booking);
  const missing = wanted - days.length;
  return [
    !scenes.length &&
      h(
        'p',
        { class: 'muted' },
        marksInText(
          'Start from the script, and each scene becomes a strip under "Not scheduled yet". Drag strips by their ⠿ handle into a day (or tap the handle for options), or press ⚖ Spread over the days. Each "End of day" strip adds up its pages.',
        ),
      ),
    missing < 0 &&
      h(
        'p',
        { class: 'muted' },
        `The board has more shooting days than the booking's ${wanted}; days without a date follow on. Change the booking's end date to give them dates.`,
      ),
    missing > 0 &&
      days.length > 0 &&
      h(
        'div',
        { class: 'sb-missing' },
        h('p', null, `The booking has ${count(wanted, 'day')} but the board has ${days.length}. `),
        guardDoubleTap(
          tool('missing', missing === 1 ? 'Add the missing day' : 'Add the missing days', () =>
            addMissingDays(booking, missing),
          ),
        ),
      ),
    !days.length && h('p', { class: 'warn' }, marksInText('There are no shooting days: ＋ Day adds one.')),
  ];
}
