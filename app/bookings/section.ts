/** The Bookings section: the month, a day, a booking's page and its tools, one at a time. */
import { byId } from '../core/store/database';
import type { Booking } from '../core/store/model';
import type { Section } from '../core/ui/section';
import { dayView } from './calendar/day';
import { monthView } from './calendar/month';
import { drawnIn, go, here, type Go, type View } from './navigation';
import { detail } from './page/page';

/** What is about one booking. */
const PAGES: Partial<Record<View, (booking: Booking, go: Go) => HTMLElement>> = {
  booking: detail,
};

function page(): HTMLElement {
  const ofBooking = PAGES[here.view];
  if (ofBooking) {
    const booking = byId('bookings', here.id);
    if (booking) return ofBooking(booking, go);
    // It was deleted: on its page, in another window or on another device.
    here.view = 'day';
  }
  return here.view === 'day' ? dayView(go) : monthView(go);
}

let drawn = '';

function draw(card: HTMLElement): void {
  card.replaceChildren(page());
  const { view, id, day, kind } = here;
  const key = [view, id, day, kind].join('|');
  // Once on arrival, not whenever something changed.
  if (key !== drawn) for (const back of card.querySelectorAll('.back-btn')) back.classList.add('shine');
  drawn = key;
}

export const bookings: Section = {
  id: 'bookings',
  label: 'Bookings',
  icon: '📅',
  render: card => drawnIn(card, draw),
};
