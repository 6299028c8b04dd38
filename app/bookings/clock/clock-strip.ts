/** The running clock on every page, under the section drum: the day can be stopped or paused from anywhere. */
import { h } from '../../core/base/element';
import { byId, db } from '../../core/store/database';
import { toast } from '../../core/ui/messages';
import { endBreak, extendBreak, running } from '../hours/clocking';
import { kindOf, onBreak } from '../hours/shifts';
import { sound, silence } from './alarms';
import { clockButtons, write } from './clock-buttons';
import { noBooking, stateFor, subLine } from './clock-state';
import './clock.css';
import { onAction, type Press } from './presses';
import { onTick } from './ticks';

/** A button of a notice, pressed in the notice itself. */
function pressed(press: Press): void {
  if (!onBreak(running())) return;
  if (press === 'break-end') {
    endBreak();
    toast('Back to work');
  } else if (extendBreak(5)) toast('5 more minutes');
}

export function initClockBar(holder: HTMLElement): void {
  const title = h('b');
  // The strip tells a screen reader of its changes, and the seconds would never end.
  const time = h('span', { class: 'clock-time', role: 'timer', 'aria-live': 'off' });
  const buttons = clockButtons('strip');
  holder.append(h('div', { class: 'clock-head' }, title, time), buttons.el);

  const paint = (now: number): void => {
    const shift = running();
    // The strip goes with its buttons: whoever pressed one goes on at the top of the page.
    if (!shift && holder.contains(document.activeElement))
      document.getElementById('page')?.focus({ preventScroll: true });
    holder.hidden = !shift;
    if (!shift) return silence();
    const booking = byId('bookings', shift.bookingId) ?? noBooking(shift);
    const state = stateFor(booking, db.shifts, now);
    sound(state);
    holder.dataset.clock = state.breaking ? 'break' : 'work';
    write(title, `${kindOf(shift) === 'edit' ? '✂ ' : ''}${booking.title ?? 'Deleted booking'}`);
    write(time, subLine(state));
    buttons.paint(booking, state);
  };
  onAction(pressed);
  paint(Date.now());
  onTick(paint);
}
