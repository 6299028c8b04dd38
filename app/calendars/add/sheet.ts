/** The "Add to calendar" sheet, which offers a one-off copy of a booking to each kind of calendar. */
import { fmtLong } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { OUTSIDE_LINK } from '../../core/base/links';
import { reason } from '../../core/base/text';
import { calendar } from '../../core/native';
import { byId, subscribe } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { oneAtATime } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';
import { redrawKeeping } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { guardDoubleTap } from '../../core/ui/tap-guard';
import { eventOf, hasEvent, type CalendarEvent } from '../events';
import { phoneEventOf } from '../phone-event';
import { googleLink, outlookLink, yahooLink } from './quick-add';
import { shareForOwnCalendar } from './share';
import { mailtoLink } from './summary';

/** The sheet re-renders when the stored booking changes, so that its links never carry an outdated date. */
export function openAddToCalendar(booking: Booking): void {
  // The body holds exactly one child, the stack from `choices`. The subscription compares and
  // swaps that child, so the sheet itself stays open.
  const body = h('div', null, choices(booking));
  // The callback uses `close`, which is declared further down, so it must not run before `sheet`
  // has returned.
  const unsubscribe = subscribe(() => {
    const stored = byId('bookings', booking.id);
    // `choices` calls `eventOf`, which needs a real date. A booking that was deleted or whose date
    // became damaged therefore closes the sheet.
    if (!stored || !hasEvent(stored)) return close();
    const fresh = choices(stored);
    // `isEqualNode` compares text and attributes, including each link's address. Store events that
    // change nothing here leave the page as it is.
    if (!fresh.isEqualNode(body.firstChild)) redrawKeeping(body, () => body.replaceChildren(fresh));
  });
  // Without `onClose`, the subscription would outlive the sheet and go on building choices for it.
  const { close } = sheet('Add to calendar', body, { onClose: unsubscribe });
}

function choices(booking: Booking): HTMLElement {
  // The web links and the phone share this one event. The .ics and email choices take the booking,
  // because they build their own text from it.
  const event = eventOf(booking);
  return h(
    'div',
    { class: 'stack' },
    h('p', { class: 'muted small' }, facts(event.title, fmtLong(booking.date), booking.start)),
    calendar.available() && button('📱 This phone’s calendar', () => addOnPhone(event), 'primary'),
    webCalendar('Google Calendar', googleLink(event)),
    webCalendar('Outlook.com', outlookLink(event, 'personal')),
    webCalendar('Microsoft 365 / Office', outlookLink(event, 'work')),
    webCalendar('Yahoo Calendar', yahooLink(event)),
    guardDoubleTap(button('Apple Calendar / other (.ics file)', () => shareForOwnCalendar(booking))),
    h('a', { class: 'btn', href: mailtoLink(booking) }, '✉ Email the details'),
    h(
      'p',
      { class: 'muted small' },
      'These add a copy of the booking once. For a calendar that updates itself, use Calendar on the Bookings page.',
    ),
  );
}

/**
 * The event's details travel in the address, so an edited booking gives a different `href` and the
 * sheet is redrawn.
 */
const webCalendar = (name: string, href: string): HTMLElement =>
  h('a', { class: 'btn', href, ...OUTSIDE_LINK }, name);

const addOnPhone = oneAtATime(async (event: CalendarEvent): Promise<void> => {
  try {
    // A falsy result shows no message, because nothing is known to have been added.
    if (await calendar.prompt(phoneEventOf(event))) toast('Added to the calendar');
  } catch (error) {
    toast(`Could not add it: ${reason(error)}`);
  }
});
