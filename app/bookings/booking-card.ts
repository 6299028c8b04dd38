/** The card that represents a booking in a list. */
import { fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import { count } from '../core/base/text';
import { byId } from '../core/store/database';
import type { Booking, ListName } from '../core/store/model';
import { editDaysOf, endOf } from '../core/store/queries';
import { facts } from '../core/ui/facts';
import { guarded } from '../core/ui/guarded';
import { wasHeld } from '../core/ui/hold';
import './booking-card.css';
import { isOnlyEditDay } from './calendar/calendar';
import { holdToDelete } from './delete-booking';
import { dateRange, pill, timesText } from './display';
import { hiredPeople } from './lists/lines';

interface CardOptions {
  /** Always show the dates. Otherwise only a multi-day booking shows them. */
  dates?: boolean;
  /** The day being listed. If it is one of the booking's edit days, the card shows that day's times. */
  day?: string;
}

const countExisting = (list: ListName, ids: readonly string[] = []): number =>
  ids.filter(id => byId(list, id)).length;

export const bookingCard = (booking: Booking, open: () => void, options?: CardOptions): HTMLElement =>
  guarded(booking.title, () => card(booking, open, options), { open });

function card(booking: Booking, open: () => void, { dates = false, day }: CardOptions = {}): HTMLElement {
  const { id, title, client, status, address = '' } = booking;
  const place = address.trim().split('\n')[0];
  const editDay =
    day && isOnlyEditDay(booking, day) ? editDaysOf(booking).find(({ date }) => date === day) : null;
  const when = editDay
    ? [dates && fmtShort(editDay.date), '✂ Edit day', timesText(editDay)]
    : [(dates || endOf(booking) > booking.date) && dateRange(booking, fmtShort), timesText(booking)];
  const crew = countExisting('crew', booking.crew) + hiredPeople(booking).length;
  const element = h(
    'button',
    {
      type: 'button',
      class: 'card tap',
      title: 'Tap to open; press and hold to delete',
      'data-fk': `booking:${id}`,
      onclick: () => {
        if (!wasHeld(element)) open();
      },
    },
    h('b', null, title),
    h('span', { class: 'pills' }, editDay && h('span', { class: 'pill st-edit' }, 'Edit day'), pill(status)),
    h('span', { class: 'muted' }, facts(...when, client)),
    place && h('span', { class: 'muted' }, `📍 ${place}`),
    h(
      'span',
      { class: 'muted' },
      `🎥 ${count(countExisting('gear', booking.gear), 'item')} · 👥 ${crew} crew`,
    ),
  );
  return holdToDelete(element, booking);
}
