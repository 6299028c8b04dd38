/** The "Call sheets" list: every shoot, with the state of its sheet. */
import { hiredPeople } from '../../bookings/lists/lines';
import { fmtShort, todayISO } from '../../core/base/dates';
import { h, type Child } from '../../core/base/element';
import { subscribe } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { activeBookings, byDate, endOf } from '../../core/store/queries';
import { empty, keepFoldOpen, pill, type Tone } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { guarded } from '../../core/ui/guarded';
import { firstBooking } from '../../bookings/form/open';
import { onNewDay } from '../../core/ui/new-day';
import { selfDrawn } from '../../core/ui/redraw';
import { sheet } from '../../core/ui/sheet';
import { dateLabel } from './labels';
import './list.css';
import { sheetState, STATE_LABEL, type SheetState } from './state';

/**
 * Applied after the past shoots are put newest first, so the oldest ones drop off. The count in
 * the fold's title is taken after this cut and can't exceed 12.
 */
const MAX_PAST = 12;
const TONES: Record<SheetState, Tone> = { none: 'neutral', draft: 'pending', sent: 'ok', changed: 'danger' };

/** @param onOpen is called with the chosen booking, after the list has closed */
export function openCallSheets(onOpen: (booking: Booking) => void): void {
  // Lives outside the draw callback, so the "past" fold that the user has opened is still known
  // when the list is drawn again.
  const openFolds = new Set<string>();
  // Closing comes first: it ends the subscriptions below before `onOpen` moves on to the chosen
  // booking.
  const choose = (booking: Booking): void => {
    close();
    onOpen(booking);
  };
  // Filled in by the draw callback, because `selfDrawn` hands the function over there. The two
  // listeners below call it through arrows, so they read the variable when they fire.
  let redraw: () => void;
  const body = selfDrawn(h('div', { class: 'stack cs-list' }), draw => {
    redraw = draw;
    return content(choose, openFolds, () => close());
  });
  // Shoots become past ones at midnight.
  const stops = [subscribe(reason => reason !== 'status' && redraw()), onNewDay(() => redraw())];
  // `close` exists from here on, which is why the code above refers to it from inside functions.
  // Closing the sheet runs both stop functions; without that, store changes and midnight would go
  // on redrawing a list that is gone.
  const { close } = sheet('Call sheets', body, { onClose: () => stops.forEach(stop => stop()) });
}

function content(choose: (booking: Booking) => void, openFolds: Set<string>, close: () => void): Child {
  const today = todayISO();
  const shoots = activeBookings()
    .filter(({ status }) => status !== 'Archived')
    .sort(byDate);
  // A shoot counts as upcoming through its last day: one that began yesterday and ends today stays
  // here and moves to the past list tomorrow.
  const upcoming = shoots.filter(booking => endOf(booking) >= today);
  const past = shoots
    .filter(booking => endOf(booking) < today)
    .reverse()
    .slice(0, MAX_PAST);
  const list = (bookings: Booking[]): HTMLElement =>
    h(
      'div',
      { class: 'list' },
      bookings.map(booking =>
        guarded(booking.title, () => shootCard(booking, choose), { open: () => choose(booking) }),
      ),
    );
  return [
    h(
      'p',
      { class: 'hint' },
      'One call sheet per shoot, built in the app. Open one to fill in the schedule and details, then print it or send it to the crew. ✅ means it has gone out; ⚠ means it changed since.',
    ),
    upcoming.length ? list(upcoming) : empty('No upcoming shoots. Add a booking first.', firstBooking(close)),
    past.length > 0 &&
      keepFoldOpen(
        h('details', { class: 'twirl' }, h('summary', null, `Past shoots (${past.length})`), list(past)),
        openFolds,
        'past',
      ),
  ];
}

function shootCard(booking: Booking, choose: (booking: Booking) => void): HTMLElement {
  const state = sheetState(booking);
  // `||` rather than `??`, so an empty general call also falls back to the booking's start time.
  const call = booking.callSheet?.generalCall || booking.start;
  // Crew members and hired people are counted together: two crew and one hired person read "3
  // crew". With nobody booked the fact is `false` instead of "0 crew".
  const crew = (booking.crew?.length ?? 0) + hiredPeople(booking).length;
  return h(
    'button',
    {
      type: 'button',
      class: 'card tap',
      'data-fk': `callsheet:${booking.id}`,
      onclick: () => choose(booking),
    },
    h('b', null, booking.title),
    pill(STATE_LABEL[state], TONES[state]),
    h(
      'span',
      { class: 'muted' },
      facts(dateLabel(booking, fmtShort), call && `call ${call}`, crew > 0 && `${crew} crew`),
    ),
  );
}
