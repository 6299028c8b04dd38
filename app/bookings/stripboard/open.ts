/** The way to the stripboard, which is fetched when one is first opened. */
import { h } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { byId } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { backBtn, button } from '../../core/ui/blocks';
import { once } from '../../core/ui/load';
import { redrawKeeping } from '../../core/ui/redraw';
import type { Go } from '../navigation';

let stripboard: typeof import('./stripboard') | undefined;

export const loadStripboard = once(async () => (stripboard = await import('./stripboard')));

/** Once it is loaded, the board is drawn at once: the page is drawn again after every change. */
export function stripsView(booking: Booking, go: Go): HTMLElement {
  if (stripboard) return stripboard.stripboardPage(booking, go);
  const words = h('p', { class: 'muted', role: 'status' }, 'Opening the stripboard…');
  const page = h(
    'div',
    { class: 'sb-page view' },
    h(
      'div',
      { class: 'page-head' },
      backBtn('Booking', () => go({ view: 'booking', id: booking.id })),
    ),
    words,
  );
  loadStripboard().then(
    ({ stripboardPage }) => {
      const parent = page.parentElement;
      if (!parent) return;
      const board = stripboardPage(byId('bookings', booking.id) ?? booking, go);
      for (const back of board.querySelectorAll('.back-btn')) back.classList.add('shine');
      redrawKeeping(parent, () => page.replaceWith(board));
    },
    (failure: unknown) => {
      words.replaceWith(
        h(
          'p',
          { class: 'warn' },
          `The stripboard could not be loaded. Check the connection and try again. ${reason(failure)}`,
        ),
        button('Try again', () => go({})),
      );
    },
  );
  return page;
}
