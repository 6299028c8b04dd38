/** The buttons of the clock, the same on a booking's card and on the strip. */
import { ymd } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { covers } from '../../core/store/queries';
import { button, iconButton } from '../../core/ui/blocks';
import { announce, toast } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { normaliseTaps } from '../../core/ui/tap-guard';
import { endBreak, startShift, stopShift } from '../hours/clocking';
import { openHoursSheet } from '../hours/open';
import { fmtHm, workedMs } from '../hours/shifts';
import { timeIsUp, type ClockState } from './clock-state';
import { chooseBreak } from './take-break';
import { underPress } from './ticks';

function stop(booking: Booking): void {
  const stopped = stopShift();
  if (!stopped) return;
  toast(`Logged ${fmtHm(workedMs(stopped))} on ${booking.title || 'the booking'}`);
  haptic(30);
}

function start(booking: Booking, kind: 'shoot' | 'edit'): void {
  if (!startShift(booking.id, kind)) return;
  haptic(30);
  announce('Clock started');
}

function pause(booking: Booking, { breaking, allowance, breaksToday }: ClockState): void {
  if (!breaking) return chooseBreak(booking, allowance, breaksToday);
  endBreak();
  haptic();
}

/** Changes words only where they differ: what reads the page aloud is told of nothing else. */
export function write(element: HTMLElement, words: string): void {
  if (element.textContent !== words) element.textContent = words;
  element.hidden = !words;
}

/** The same for what a button says beside its words. */
function say(button: HTMLButtonElement, how: 'title' | 'ariaPressed', words: string): void {
  if (button[how] !== words) button[how] = words;
}

interface ClockButtons {
  el: HTMLElement;
  paint: (booking: Booking, state: ClockState) => void;
}

/**
 * The same three buttons all along. A tick changes their words at most, and never under a press.
 * @param place tells these buttons from those of another place when the focus comes back
 * @param hoursOf the booking whose hours the last button opens; none for all hours
 */
export function clockButtons(place: string, hoursOf?: string): ClockButtons {
  let press = { main: (): void => {}, pause: (): void => {} };
  const main = button('', () => press.main(), 'primary', { 'data-fk': `${place}:main` });
  const pauses = button('', () => press.pause(), '', { 'data-fk': `${place}:pause` });
  const hours = iconButton('📊', 'Hours and statistics', () => void openHoursSheet(hoursOf), {
    title: 'Hours and statistics',
    'data-fk': `${place}:hours`,
  });
  const el = h('div', { class: 'clock-btns' }, main, pauses, hours);
  normaliseTaps(el);
  // Held down, it would start and stop the clock again and again.
  el.addEventListener('keydown', event => {
    if (event.repeat && event.key === 'Enter') event.preventDefault();
  });

  const paint = (booking: Booking, state: ClockState): void => {
    if (underPress(el)) return;
    const { live, mine, breaking, over, now } = state;
    const kind = covers(booking, ymd(now)) ? 'shoot' : 'edit';
    press = {
      main: () => (mine ? stop(booking) : start(booking, kind)),
      pause: () => pause(booking, state),
    };
    write(main, mine ? '■ Stop work' : kind === 'edit' ? '✂ Start edit session' : '● Start work');
    main.disabled = !mine && !!live;
    say(main, 'title', main.disabled ? 'The clock is already running on another booking' : '');
    write(pauses, !mine ? '' : breaking ? '▶ Back to work' : '☕ Break');
    say(pauses, 'ariaPressed', String(breaking));
    pauses.classList.toggle('due', over >= 0 || timeIsUp(state));
  };
  return { el, paint };
}
