/** The buttons that start a booking, at the head of the month and of a day. */
import { h } from '../core/base/element';
import { blankBooking, editBooking } from './edit-booking';
import type { Go } from './navigation';

export const newBooking = (day: string, go: Go): HTMLElement =>
  h(
    'div',
    { class: 'actions' },
    h(
      'button',
      {
        type: 'button',
        class: 'btn primary',
        'data-fk': 'new-booking',
        onclick: () => void editBooking(blankBooking(day), go),
      },
      '+ New',
    ),
  );
