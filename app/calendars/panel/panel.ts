/** The "Calendar & email" panel, shown in Settings and in a sheet of its own. */
import { preloadSignIn } from '../../cloudsync/google/preload';
import { note } from '../../cloudsync/panel/parts';
import { h, nodes } from '../../core/base/element';
import { count } from '../../core/base/text';
import { calendar } from '../../core/native';
import { subscribe } from '../../core/store/database';
import { calendarBookings } from '../events';
import { calmRedraws } from '../../core/ui/calm-redraws';
import { button } from '../../core/ui/components';
import { redrawKeeping } from '../../core/ui/redraw';
import type { LivePanel } from '../../core/ui/settings-section';
import { sheet } from '../../core/ui/sheet';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { shareAll } from '../add/share';
import { onCalChange } from '../sync/links';
import { card } from './card';
import { feedCard } from './feed-card';
import { accountCard, phoneCard } from './link-cards';
import './panel.css';

/**
 * The caller owns the panel and must call `destroy`, or the subscriptions keep redrawing an
 * element nobody sees.
 */
export function calendarPanel(): LivePanel {
  preloadSignIn();
  const el = h('div', { class: 'calendars-panel' });

  function render(): void {
    // Cards are matched with the shown ones by position, so their order must stay fixed. The phone
    // card is the one that depends on the device, and being last it shifts no other card.
    const cards = nodes(exportCard(), feedCard(), accountCard(), calendar.available() && phoneCard());
    redrawKeeping(el, () => {
      for (const [at, fresh] of cards.entries()) {
        const shown = el.childNodes[at];
        // A sync triggers many renders. Replacing an unchanged card would cancel a click or a text selection in it.
        if (!shown) el.append(fresh);
        else if (!shown.isEqualNode(fresh)) shown.replaceWith(fresh);
      }
    });
  }

  // Its signal is handed to the redraw scheduler, so that `destroy` ends the scheduler together
  // with both subscriptions.
  const ended = new AbortController();
  const renderSoon = calmRedraws(render, ended.signal);
  const subscriptions = [subscribe(renderSoon), onCalChange(renderSoon), () => ended.abort()];
  // Drawn directly, not through `renderSoon`, so the element already has its cards when it is
  // returned.
  render();
  return { el, destroy: () => subscriptions.forEach(end => end()) };
}

export function openCalendarSheet(): void {
  const { el, destroy } = calendarPanel();
  sheet('Calendar & email', el, { onClose: destroy });
}

/**
 * Built anew on each render, so the number follows the bookings: with one active and one cancelled
 * it reads "all 1 active booking".
 */
const exportCard = (): HTMLElement =>
  card(
    'Export once',
    note(
      `Save or share all ${count(calendarBookings().length, 'active booking')} as a calendar file. Any calendar app imports it.`,
    ),
    h('div', null, guardDoubleTap(button('📤 Share bookings (.ics)', shareAll))),
  );
