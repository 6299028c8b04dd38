/** The clock strip below the drum. It shows the running clock on every page, so it can be stopped from anywhere. */
import { h } from '../../core/base/element';
import { byId, db } from '../../core/store/database';
import { toast } from '../../core/ui/messages';
import { endBreak, extendBreak, running } from '../hours/clocking';
import { kindOf, onBreak } from '../hours/shifts';
import { raiseAlarms, cancelAlarms } from './alarms';
import { clockButtons, setText } from './clock-buttons';
import { placeholderBooking, stateFor, subLine } from './clock-state';
import './clock.css';
import { onAction, type Press } from './presses';
import { onTick } from './ticks';

/** Handles an action button of a break notification. */
function handleAction(press: Press): void {
  if (!onBreak(running())) return;
  if (press === 'break-end') {
    endBreak();
    toast('Back to work');
  } else if (extendBreak(5)) toast('5 more minutes');
}

export function initClockBar(holder: HTMLElement): void {
  const title = h('b');
  // The strip is a live region. The timer opts out, or a screen reader would announce every second.
  const time = h('span', { class: 'clock-time', role: 'timer', 'aria-live': 'off' });
  const buttons = clockButtons('strip');
  holder.append(h('div', { class: 'clock-head' }, title, time), buttons.el);

  const paint = (now: number): void => {
    const shift = running();
    // The strip is about to be hidden, so move the focus to the page instead of losing it.
    if (!shift && holder.contains(document.activeElement))
      document.getElementById('page')?.focus({ preventScroll: true });
    holder.hidden = !shift;
    if (!shift) return cancelAlarms();
    const booking = byId('bookings', shift.bookingId) ?? placeholderBooking(shift);
    const state = stateFor(booking, db.shifts, now);
    raiseAlarms(state);
    holder.dataset.clock = state.breaking ? 'break' : 'work';
    setText(title, `${kindOf(shift) === 'edit' ? '✂ ' : ''}${booking.title ?? 'Deleted booking'}`);
    setText(time, subLine(state));
    buttons.paint(booking, state);
  };
  onAction(handleAction);
  paint(Date.now());
  onTick(paint);
}
