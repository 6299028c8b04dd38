/** The day view, which lists one day's bookings. */
import { addDays, fmtLong } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { bookingsOn } from '../../core/store/queries';
import { backBtn, button, empty } from '../../core/ui/components';
import { commaList } from '../../core/ui/facts';
import { announce } from '../../core/ui/messages';
import { bookingCard } from '../booking-card';
import { monthOf } from './calendar';
import { calendarNav } from './calendar-nav';
import { blankBooking, editBooking, newBookingButtons } from '../form/open';
import { viewState, type Navigate } from '../navigation';
import { sunLine } from '../sun-line';

export function dayView(go: Navigate): HTMLElement {
  // Read once per draw. The handlers below close over this value, so they act on the day that is
  // on screen even if the view state has changed since.
  const { day } = viewState;
  const bookings = bookingsOn(day);
  // Steps from the drawn day, across month ends too, and speaks the new date because the heading
  // changes without receiving focus.
  const turn = (by: number): void => {
    const next = addDays(day, by);
    go({ day: next });
    announce(fmtLong(next));
  };
  // The way back takes its month from the day shown, not from where the user came: after turning
  // from 31 March to 1 April, it opens April.
  return h(
    'div',
    { class: 'view bk-day' },
    h(
      'div',
      { class: 'page-head' },
      backBtn('Calendar', () => go({ view: 'month', cursor: monthOf(day) })),
      newBookingButtons(day, go),
    ),
    calendarNav(commaList(fmtLong(day).split(', ')), 'day', turn),
    sunLine(day),
    bookings.length
      ? h(
          'div',
          { class: 'list cards' },
          bookings.map(booking =>
            bookingCard(booking, () => go({ view: 'booking', id: booking.id }), { day }),
          ),
        )
      : empty(
          'No bookings on this day.',
          button('Add one', () => editBooking(blankBooking(day), go)),
        ),
  );
}
