/*
 * Builds the buttons that take a booking out of the app: into a calendar, through sharing as a
 * calendar file, or into an email.
 */
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { hasEvent } from '../events';
import { shareBooking } from './share';
import { openAddToCalendar } from './sheet';
import { mailtoLink } from './summary';

/** The buttons at the foot of a booking's summary. */
export function calendarActions(booking: Booking): HTMLElement[] {
  // Without an event there are no dates to pass on, so the caller gets an empty list and can
  // insert it without a check.
  if (!hasEvent(booking)) return [];
  return [
    button('📆 Add to calendar', () => openAddToCalendar(booking), '', { 'data-fk': 'add-to-calendar' }),
    guardDoubleTap(
      button('📤 Share calendar event', () => shareBooking(booking), '', {
        title: 'Shares the dates and times as a calendar file (.ics), not the project itself',
      }),
    ),
    h('a', { class: 'btn', href: mailtoLink(booking) }, '✉ Email'),
  ];
}
