/** The view state of the Bookings section, and navigation within it. It is not stored, so a reload shows this month. */
import { todayISO } from '../core/base/dates';
import { byId } from '../core/store/database';
import { leavingPage, type PageState } from '../core/ui/pages';
import { redrawKeeping } from '../core/ui/redraw';
import { dropDoubleClick } from '../core/ui/tap-guard';
import { monthOf } from './calendar/calendar';
import { beforeLeaving } from './slots';

export type View = 'month' | 'day' | 'booking' | 'callsheet' | 'money' | 'strips';

interface ViewState {
  view: View;
  /** The first day of the month that the calendar shows. Today's month if omitted. */
  cursor?: string;
  /** The day that the day view shows, and that a booking's page goes back to. */
  day: string;
  /** The booking whose page or tool is open. */
  id?: string;
  kind?: 'quote' | 'invoice';
}

/** Merges a patch into the view state and renders synchronously. `go({})` re-renders the current page. */
export type Navigate = (patch: Partial<ViewState>) => void;

export const viewState: ViewState = { view: 'month', day: todayISO() };

let holder: HTMLElement | null = null;
let draw: (holder: HTMLElement) => void;

/** Registers the section's container and render function for `go`, and renders once. */
export function mountIn(card: HTMLElement, drawing: (holder: HTMLElement) => void): void {
  holder = card;
  draw = drawing;
  draw(card);
}

export function announceLeaving(next: { view: View; id?: string } | null): void {
  for (const listener of beforeLeaving.entries()) listener(next);
}

export const go: Navigate = patch => {
  const samePage =
    (patch.view ?? viewState.view) === viewState.view && (patch.id ?? viewState.id) === viewState.id;
  if (!samePage) {
    announceLeaving({ view: patch.view ?? viewState.view, id: patch.id ?? viewState.id });
    leavingPage.emit();
  }
  Object.assign(viewState, patch);
  // The user can be away for days. A calendar that was left on the current month then shows the new one.
  if (viewState.cursor === monthOf(todayISO())) viewState.cursor = undefined;
  const card = holder;
  // Another section is showing. The new view is rendered when the user returns to Bookings.
  if (!card?.isConnected) return;
  const hadFocus = card.contains(document.activeElement);
  // Unsaved text typed for one booking must not be restored into the same input of another.
  redrawKeeping(card, () => draw(card), { typed: samePage });
  // Changing only the month or day doesn't scroll, so the next and previous buttons stay under the finger.
  if (!patch.view) return;
  // The second half of a double tap would press whatever the new page has there, such as the clock.
  dropDoubleClick();
  if (hadFocus && !card.contains(document.activeElement)) restoreFocus(card);
  window.scrollTo({ top: 0, behavior: 'instant' });
};

/** Focuses the day or booking that the user came from, or else the back button. */
function restoreFocus(card: HTMLElement): void {
  const from = [`day:${viewState.day}`, `booking:${viewState.id}`].map(
    key => `[data-fk="${CSS.escape(key)}"]`,
  );
  const control = [...from, '.back-btn'].map(mark => card.querySelector<HTMLElement>(mark)).find(Boolean);
  control?.focus({ preventScroll: true });
}

/** Returns the open page, to which Back can return. */
export function pageState(): PageState {
  const state = { ...viewState };
  const { view, day, id } = state;
  const isCalendar = view === 'month' || view === 'day';
  return {
    key: view === 'month' ? view : `${view} ${isCalendar ? day : id}`,
    exists: () => isCalendar || !!byId('bookings', id),
    open: () => go(state),
  };
}

/**
 * Opens a booking's page, or one of its tools. Callers must switch to the Bookings section first.
 * @returns false if the booking doesn't exist or another section is showing
 */
export function openBooking(id: string, patch: Partial<ViewState> = {}): boolean {
  const booking = byId('bookings', id);
  if (!booking || !holder?.isConnected) return false;
  go({ view: 'booking', id, day: booking.date, cursor: monthOf(booking.date), kind: 'quote', ...patch });
  return true;
}

export function showMonth(): void {
  if (holder?.isConnected) go({ view: 'month', cursor: undefined });
}
