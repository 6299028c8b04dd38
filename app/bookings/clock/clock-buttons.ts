/** The clock's buttons, shared by the booking's clock card and the clock strip. */
import { ymd } from '../../core/base/dates';
import { h } from '../../core/base/element';
import type { Booking } from '../../core/store/model';
import { covers } from '../../core/store/queries';
import { button, iconButton } from '../../core/ui/components';
import { announce, toast } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { normaliseTaps } from '../../core/ui/tap-guard';
import { discardMistake, endBreak, startShift, stopShift } from '../hours/clocking';
import { openHoursSheet } from '../hours/open';
import { fmtHm, workedMs } from '../hours/shifts';
import { timeIsUp, type ClockState } from './clock-state';
import { chooseBreak } from './take-break';
import { isPressed } from './ticks';

function stop(booking: Booking): void {
  if (discardMistake(booking.id)) toast('Nothing logged: the clock ran for less than a minute');
  else {
    const stopped = stopShift(booking.id);
    if (!stopped) return;
    toast(`Logged ${fmtHm(workedMs(stopped))} on ${booking.title || 'the booking'}`);
  }
  haptic(30);
}

function start(booking: Booking, kind: 'shoot' | 'edit'): void {
  if (!startShift(booking.id, kind)) return;
  haptic(30);
  announce('Clock started');
}

function pause(booking: Booking, { breaking, allowance, breaksToday }: ClockState): void {
  if (!breaking) return chooseBreak(booking, allowance, breaksToday);
  endBreak(booking.id);
  haptic();
}

/** Sets the text only if it differs, so that screen readers don't announce it on every tick. Hides empty elements. */
export function setText(element: HTMLElement, words: string): void {
  if (element.textContent !== words) element.textContent = words;
  element.hidden = !words;
}

/** Sets a button's property only if it differs, so that screen readers don't announce it on every tick. */
function setProperty(button: HTMLButtonElement, property: 'title' | 'ariaPressed', words: string): void {
  if (button[property] !== words) button[property] = words;
}

interface ClockButtons {
  el: HTMLElement;
  paint: (booking: Booking, state: ClockState) => void;
}

/**
 * Creates the three buttons once. A tick only changes their labels, and never while a pointer is down on them.
 * @param place the prefix of the buttons' focus keys, which differs between the card and the strip
 * @param hoursOf the id of the booking whose hours the statistics button opens; all hours if omitted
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
  // Holding Enter would start and stop the clock repeatedly.
  el.addEventListener('keydown', event => {
    if (event.repeat && event.key === 'Enter') event.preventDefault();
  });

  const paint = (booking: Booking, state: ClockState): void => {
    if (isPressed(el)) return;
    const { mine, other, breaking, over, now } = state;
    const kind = covers(booking, ymd(now)) ? 'shoot' : 'edit';
    press = {
      main: () => (mine ? stop(booking) : start(booking, kind)),
      pause: () => pause(booking, state),
    };
    setText(main, mine ? '■ Stop work' : kind === 'edit' ? '✂ Start edit session' : '● Start work');
    main.disabled = !!other;
    setProperty(main, 'title', main.disabled ? 'The clock is already running on another booking' : '');
    setText(pauses, !mine ? '' : breaking ? '▶ Back to work' : '☕ Break');
    setProperty(pauses, 'ariaPressed', String(breaking));
    pauses.classList.toggle('due', over >= 0 || timeIsUp(state));
  };
  return { el, paint };
}
