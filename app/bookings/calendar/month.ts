/** The start screen: the month calendar and the upcoming bookings. */
import { todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { db } from '../../core/store/database';
import { endOf } from '../../core/store/queries';
import { empty } from '../../core/ui/components';
import { actionButtons } from '../../core/ui/secondary-action';
import { bookingCard } from '../booking-card';
import { nextUp } from './calendar';
import { calendarPanel } from './calendar-panel';
import { newBookingButtons } from '../form/open';
import type { Navigate } from '../navigation';
import { monthActions, tiles } from '../slots';

/**
 * The tiles are read from their slot at each draw. The focus key is made from the label, so two
 * tiles with the same label would share a key.
 */
const tileGrid = (go: Navigate): HTMLElement =>
  h(
    'div',
    { class: 'subactions tiles bk-tiles' },
    tiles
      .entries()
      .map(({ icon, label, open }) =>
        h(
          'button',
          { type: 'button', class: 'tile', 'data-fk': `tile:${label}`, onclick: () => open(go) },
          h('span', { 'aria-hidden': true }, icon),
          h('span', null, label),
        ),
      ),
  );

function upcoming(today: string, go: Navigate): HTMLElement {
  // `nextUp` returns the first day of a shoot that isn't over, otherwise an edit day. The card is
  // given the day just in the second case: for a shoot that ended on 9 March with an edit day on
  // the 16th, a list drawn on the 10th passes the 16th. Opening the booking passes the day in both
  // cases.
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

export function monthView(go: Navigate): HTMLElement {
  // Taken once and handed to the heading's buttons, the calendar and the list, so that a draw
  // around midnight can't mix two dates.
  const today = todayISO();
  const actions = actionButtons(monthActions.entries());
  return h(
    'div',
    { class: 'view bk-month' },
    h('div', { class: 'page-head' }, h('h1', null, 'Bookings'), newBookingButtons(today, go)),
    h('div', { class: 'bk-launch' }, tileGrid(go), actions),
    h('div', { class: 'two' }, calendarPanel(today, go), upcoming(today, go)),
  );
}
