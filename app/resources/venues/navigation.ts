/** Which venue's page the Venues section shows, and the way to another. */
import { byId } from '../../core/store/database';
import type { Venue } from '../../core/store/model';
import '../../core/ui/hooks';
import { redrawKeeping } from '../../core/ui/redraw';

/** Empty for the list. */
let here = '';
let holder: HTMLElement | null = null;
let draw: (card: HTMLElement) => void;

/** The venue whose page is open. None once it was deleted, here or on another device. */
export function openPage(): Venue | undefined {
  const venue = byId('venues', here);
  if (!venue) here = '';
  return venue;
}

/** The section says where it is drawn, and how. */
export function drawnIn(card: HTMLElement, drawing: (card: HTMLElement) => void): void {
  holder = card;
  draw = drawing;
  draw(card);
}

/** Shows a venue's page, or the list. */
export function show(id = ''): void {
  const from = here;
  here = id;
  const card = holder;
  // Whoever turned to another section meanwhile finds the page when they come back.
  if (!card?.isConnected) return;
  redrawKeeping(card, () => draw(card), { typed: false });
  // The focus goes to the way back, or to what the person came from.
  const control =
    card.querySelector<HTMLElement>(`.back-btn, [data-fk="venue:${CSS.escape(from)}"]`) ??
    card.querySelector('button');
  control?.focus({ preventScroll: true });
  window.scrollTo({ top: 0, behavior: 'instant' });
}

/** Opens a venue's page from anywhere in the app. */
export function openVenue(id: string): void {
  here = id;
  void window.huvoGo?.('venues').then(() => show(id));
}
