/** The clock on a booking's page. */
import { fmtShort, fmtTime, ymd } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, db } from '../../core/store/database';
import type { Booking } from '../../core/store/model';
import { covers, isEditDay } from '../../core/store/queries';
import { kindOf } from '../hours/shifts';
import { clockButtons, setText } from './clock-buttons';
import { breakSummary, seemsForgotten, stateFor, subLine, type ClockState } from './clock-state';
import './clock.css';
import { onTick } from './ticks';

/**
 * A running shift decides first, by its own kind, whatever the calendar says. After that a shoot
 * day wins over an edit day on the same date.
 */
function label(booking: Booking, { mine, now }: ClockState): string {
  const today = ymd(now);
  if (mine) return kindOf(mine) === 'edit' ? '✂ Editing' : 'Shoot day';
  if (covers(booking, today)) return 'Shoot day';
  return isEditDay(booking, today) ? '✂ Edit day' : 'Not a shoot day';
}

/**
 * `stateFor` sets `other` just when this booking has no running shift. The fallback title covers a
 * booking that is deleted or untitled.
 */
const elsewhere = ({ other }: ClockState): string =>
  other
    ? `The clock is running on “${byId('bookings', other.bookingId)?.title || 'another booking'}”: stop it there, or in the strip at the top, before starting here.`
    : '';

const stillRunning = (state: ClockState): string =>
  state.mine && seemsForgotten(state)
    ? `Still running since ${fmtShort(state.mine.date)} ${fmtTime(state.mine.start)}. Forgot to stop? Stop now, then fix the time under 📊.`
    : '';

/**
 * The elements are created once and a tick changes only their contents, so focus and a press in
 * progress survive the updates.
 */
export function clockCard({ id }: Booking): HTMLElement {
  const day = h('b');
  const time = h('span', { class: 'clock-time', role: 'timer' });
  const note = h('p', { class: 'muted small' });
  const buttons = clockButtons('clock', id);
  const breaks = h('p', { class: 'small clock-breaks' });
  const warning = h('p', { class: 'warn' });
  const face = [h('div', { class: 'clock-head' }, day, time), note, buttons.el, breaks, warning];
  const card = h('div', { class: 'clock', 'data-id': id }, face);

  const paint = (now: number): void => {
    // Fetched by id at each paint, because the booking may have been edited or deleted since the
    // card was built. A deleted one leaves the card empty.
    const booking = byId('bookings', id);
    if (!booking) return card.replaceChildren();
    const state = stateFor(booking, db.shifts, now);
    card.dataset.clock = state.breaking ? 'break' : state.mine ? 'work' : 'off';
    setText(day, label(booking, state));
    setText(time, subLine(state));
    setText(note, elsewhere(state));
    buttons.paint(booking, state);
    setText(breaks, breakSummary(state));
    // The allowance can be used up while work goes on, but the line is marked just during a break.
    breaks.classList.toggle('over', state.breaking && state.over >= 0);
    setText(warning, stillRunning(state));
  };
  // The first paint can't wait for a tick, as the card would be blank until then.
  paint(Date.now());
  // The card has no teardown call: the first tick that finds it outside the document ends the
  // subscription. So it must be inserted before a tick comes, and `onTick` mustn't call back
  // before it has returned, as `stop` isn't assigned until then.
  const stop = onTick(now => {
    if (card.isConnected) paint(now);
    else stop();
  });
  return card;
}
