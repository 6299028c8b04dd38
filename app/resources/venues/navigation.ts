/** The venue list's search, and the navigation between the list and a venue's page. */
import { byId } from '../../core/store/database';
import type { Venue } from '../../core/store/model';
import '../../core/ui/hooks';
import { restFocus } from '../../core/ui/key-guard';
import { leavingPage, type PageState } from '../../core/ui/pages';
import { redrawKeeping } from '../../core/ui/redraw';
import { searchList } from '../../core/ui/search-list';
import { dropDoubleClick } from '../../core/ui/tap-guard';

export const search = searchList({ label: 'Search venues', above: 4 });

/** The id of the open venue, or an empty string while the list is shown. */
let here = '';
let holder: HTMLElement | null = null;
let draw: (card: HTMLElement) => void;

/** Returns the open venue. If it was deleted, here or on another device, this falls back to the list. */
export function openedVenue(): Venue | undefined {
  const venue = byId('venues', here);
  if (!venue) here = '';
  return venue;
}

/** Renders the section, and remembers its container and render function for `show`. */
export function mountIn(card: HTMLElement, drawing: (card: HTMLElement) => void): void {
  holder = card;
  draw = drawing;
  draw(card);
}

/** Shows a venue's page, or the list if `id` is empty. */
export function show(id = ''): void {
  const from = here;
  if (id !== from) leavingPage.emit();
  here = id;
  const card = holder;
  // If another section is open, the venue's page is rendered when the user returns.
  if (!card?.isConnected) return;
  redrawKeeping(card, () => draw(card), { typed: false });
  dropDoubleClick();
  // On a venue's page, focus the back button. In the list, focus the card of the venue that was just closed, or the
  // heading if it was deleted.
  const control = card.querySelector<HTMLElement>(`.back-btn, [data-fk="venue:${CSS.escape(from)}"]`);
  if (control) control.focus({ preventScroll: true });
  else restFocus(card.querySelector('h1') ?? card, false);
  window.scrollTo({ top: 0, behavior: 'instant' });
}

/** Opens a venue's page from anywhere in the app, and resolves once it is rendered. */
export async function openVenue(id: string): Promise<void> {
  // If another section is open, Venues then starts with this page.
  if (!holder?.isConnected) here = id;
  await window.huvoGo?.('venues');
  show(id);
}

/** Returns the open page, to which Back can return. */
export function pageState(): PageState {
  const id = here;
  return { key: id, exists: () => !id || !!byId('venues', id), open: () => show(id) };
}
