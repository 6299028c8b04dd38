/** Where the person is in Bookings, and the way to anywhere else in it. A reload starts on this month again. */
import { todayISO } from '../core/base/dates';
import { byId } from '../core/store/database';
import { redrawKeeping } from '../core/ui/redraw';
import { monthOf } from './calendar/calendar';
import { beforeLeaving } from './slots';

export type View = 'month' | 'day' | 'booking' | 'callsheet' | 'money' | 'strips';

interface ViewState {
  view: View;
  /** The first day of the month that the calendar shows. */
  cursor: string;
  /** The day that the day view shows, and that a booking's page goes back to. */
  day: string;
  /** The booking whose page or tool is open. */
  id?: string;
  kind?: 'quote' | 'invoice';
}

/** Lays a part of the view state over the current one, and draws at once. `go({})` draws the page again in place. */
export type Go = (patch: Partial<ViewState>) => void;

export const here: ViewState = { view: 'month', cursor: monthOf(todayISO()), day: todayISO() };

let holder: HTMLElement | null = null;
let draw: (holder: HTMLElement) => void;

/** The section says where it is drawn, and how. */
export function drawnIn(card: HTMLElement, drawing: (holder: HTMLElement) => void): void {
  holder = card;
  draw = drawing;
  draw(card);
}

export function announceLeaving(next: { view: View; id?: string } | null): void {
  for (const listener of beforeLeaving.entries()) listener(next);
}

export const go: Go = patch => {
  const samePage = (patch.view ?? here.view) === here.view && (patch.id ?? here.id) === here.id;
  if (!samePage) announceLeaving({ view: patch.view ?? here.view, id: patch.id ?? here.id });
  Object.assign(here, patch);
  const card = holder;
  // Whoever turned to another section meanwhile finds the page when they come back.
  if (!card?.isConnected) return;
  const hadFocus = card.contains(document.activeElement);
  // Text half typed about one booking must not turn up in the same box of another.
  redrawKeeping(card, () => draw(card), { typed: samePage });
  // Another month, or the day after, comes in place: the button for the next one stays under the finger.
  if (!patch.view) return;
  if (hadFocus && !card.contains(document.activeElement)) arrive(card);
  window.scrollTo({ top: 0, behavior: 'instant' });
};

/** The focus goes to what the person came from, or to the way back. */
function arrive(card: HTMLElement): void {
  const from = [`day:${here.day}`, `booking:${here.id}`].map(key => `[data-fk="${CSS.escape(key)}"]`);
  const control = [...from, '.back-btn'].map(mark => card.querySelector<HTMLElement>(mark)).find(Boolean);
  control?.focus({ preventScroll: true });
}

/**
 * Opens a booking's page, or one of its tools. Callers turn to the Bookings section first.
 * @returns whether it was shown: not when the booking is gone, or another section is open
 */
export function openBooking(id: string, patch: Partial<ViewState> = {}): boolean {
  const booking = byId('bookings', id);
  if (!booking || !holder?.isConnected) return false;
  go({ view: 'booking', id, day: booking.date, cursor: monthOf(booking.date), kind: 'quote', ...patch });
  return true;
}

export function showMonth(): void {
  if (holder?.isConnected) go({ view: 'month', cursor: monthOf(todayISO()) });
}
