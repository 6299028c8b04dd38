/** The first thing that a person sees: the month, and what comes next. */
import { todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { db } from '../../core/store/database';
import { endOf } from '../../core/store/queries';
import { empty } from '../../core/ui/blocks';
import { onUse } from '../../core/ui/load';
import { bookingCard } from '../booking-card';
import { nextUp } from './calendar';
import { calendarPanel } from './calendar-panel';
import { newBooking } from '../form/open';
import { openHoursSheet } from '../hours/open';
import type { Go } from '../navigation';

const pipeline = onUse('the pipeline', () => import('../workflow/pipeline'));

async function openPipeline(go: Go): Promise<void> {
  const part = await pipeline();
  part?.openPipeline(({ id, date }) => go({ view: 'booking', id, day: date }));
}

/** The tools over all bookings, in their order. */
const TILES: readonly (readonly [icon: string, label: string, open: (go: Go) => unknown])[] = [
  ['🗂', 'Pipeline', openPipeline],
  ['📊', 'Hours & statistics', () => openHoursSheet()],
];

const tiles = (go: Go): HTMLElement =>
  h(
    'div',
    { class: 'subactions tiles bk-tiles' },
    TILES.map(([icon, label, open]) =>
      h(
        'button',
        { type: 'button', class: 'tile', onclick: () => open(go) },
        h('span', { 'aria-hidden': true }, icon),
        h('span', null, label),
      ),
    ),
  );

function upcoming(today: string, go: Go): HTMLElement {
  const next = nextUp(db.bookings, today).map(({ booking, day }) =>
    bookingCard(booking, () => go({ view: 'booking', id: booking.id, day }), {
      dates: true,
      day: endOf(booking) < today ? day : undefined,
    }),
  );
  return h(
    'section',
    null,
    h('h2', null, 'Next up'),
    next.length
      ? h('div', { class: 'list' }, next)
      : empty('Nothing upcoming. Tap a date or “+ New” to add a booking.'),
  );
}

export function monthView(go: Go): HTMLElement {
  const today = todayISO();
  return h(
    'div',
    { class: 'view bk-month' },
    h('div', { class: 'page-head' }, h('h1', null, 'Bookings'), newBooking(today, go)),
    tiles(go),
    h('div', { class: 'two' }, calendarPanel(today, go), upcoming(today, go)),
  );
}
