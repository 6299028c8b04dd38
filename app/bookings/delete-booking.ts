/** Deletes a booking by long press. Keyboard users have the Delete button in the booking form. */
import { fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import { remove } from '../core/store/delete';
import type { Booking } from '../core/store/model';
import { current } from '../core/store/queries';
import { button } from '../core/ui/components';
import { facts } from '../core/ui/facts';
import { hold } from '../core/ui/hold';
import { toast } from '../core/ui/messages';
import { haptic } from '../core/ui/prefs';
import { sheet, sheetFoot } from '../core/ui/sheet';
import { dateRange } from './display';

const HOLD_MS = 3000;

export function holdToDelete<T extends HTMLElement>(element: T, booking: Booking): T {
  hold(element, HOLD_MS, () => {
    haptic(20);
    deleteSheet(current(booking));
  });
  return element;
}

function deleteSheet(booking: Booking): void {
  const { id, title, client } = booking;
  const erase = (): void => {
    close();
    remove('bookings', id);
    toast('Booking deleted');
    haptic(30);
  };
  const { close } = sheet('Delete this booking?', [
    h(
      'div',
      null,
      h('b', null, title),
      h('p', { class: 'muted' }, facts(dateRange(booking, fmtShort), client)),
    ),
    h(
      'p',
      null,
      'Its call sheet, stripboard, shot list, budget, quote and invoice go with it, and it leaves your calendar and your cloud copy. Hours logged on it stay in your statistics, unassigned. This cannot be undone.',
    ),
    sheetFoot(
      button('🗑 Delete booking', erase, 'primary danger'),
      button('Keep it', () => close()),
    ),
  ]);
}
