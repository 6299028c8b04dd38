/** The Bookings section: the month, a day, a booking's page and its tools, one at a time. */
import { byId } from '../core/store/database';
import type { Section } from '../core/ui/section';
import { dayView } from './calendar/day';
import { monthView } from './calendar/month';
import { announceLeaving, mountIn, go, viewState, pageState } from './navigation';
import { views } from './slots';

function page(): HTMLElement {
  const ofBooking = views.entries().find(({ id }) => id === viewState.view);
  if (ofBooking) {
    const booking = byId('bookings', viewState.id);
    if (booking) return ofBooking.render(booking, go);
    // The booking was deleted, whether here, in another window or on another device.
    announceLeaving({ view: 'day' });
    viewState.view = 'day';
  }
  return viewState.view === 'day' ? dayView(go) : monthView(go);
}

/** The key of the last rendered page. */
let drawn = '';

function draw(card: HTMLElement): void {
  const content = page();
  // A view may update its existing element and return it. Re-attaching that would force a full layout.
  if (content.parentElement !== card) card.replaceChildren(content);
  const { view, id, day, kind } = viewState;
  const key = [view, id, day, kind].join('|');
  // The back button is highlighted once on arrival, not on every re-render.
  if (key !== drawn) for (const back of card.querySelectorAll('.back-btn')) back.classList.add('shine');
  drawn = key;
}

export const bookings: Section = {
  id: 'bookings',
  label: 'Bookings',
  icon: '📅',
  replaces: true,
  page: pageState,
  render(card) {
    mountIn(card, draw);
    return () => {
      // The cleanup also runs before each re-render. Only a move to another section removes the card.
      queueMicrotask(() => {
        if (!card.isConnected) announceLeaving(null);
      });
    };
  },
};
