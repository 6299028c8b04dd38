/** A booking's own page. */
import { fmtLong, fmtShort } from '../core/base/dates';
import { h } from '../core/base/element';
import type { Booking } from '../core/store/model';
import { onDay } from '../core/store/queries';
import { backBtn } from '../core/ui/blocks';
import { holdToDelete } from './delete-booking';
import { dateRange, pill, timesText } from './display';
import { editBooking } from './edit-booking';
import { here, type Go } from './navigation';

export function detail(booking: Booking, go: Go): HTMLElement {
  // The day last shown wins while the booking falls on it, so Back leads to the day the user came
  // from. If the booking is not on that day, its own date is used instead, because the other day
  // would not list it.
  const day = onDay(booking, here.day) ? here.day : booking.date;
  const summary = h(
    'div',
    { class: 'card hero', title: 'Press and hold to delete this booking' },
    h('h1', null, booking.title),
    pill(booking.status),
    h('p', { class: 'muted' }, [dateRange(booking, fmtLong), timesText(booking)].filter(Boolean).join(' · ')),
  );
  // The card is finished before this point because holdToDelete takes the built element, and what
  // it returns is placed in the page.
  return h(
    'div',
    { class: 'bk-detail' },
    h(
      'div',
      { class: 'page-head' },
      backBtn(fmtShort(day), () => go({ view: 'day', day })),
      h('button', { type: 'button', class: 'btn', onclick: () => void editBooking(booking, go) }, 'Edit'),
    ),
    holdToDelete(summary, booking),
  );
}
