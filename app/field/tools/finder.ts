/** The "Aim with phone" card, which tells the user how to turn and tilt the phone to point its camera at a target. */
import { h, nodes } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { announce } from '../../core/ui/messages';
import { aimAt, aimText } from '../aiming';
import { declination, saveDeclination } from '../defaults';
import { watchOrientation } from '../motion';
import { headingOf, pitchOf, type OrientationReading } from '../orientation';
import { signedAngle, type SkyPosition } from '../sky';
import { numberBox } from './number-box';
import { formatAngle } from './readouts';

interface Finder {
  el: HTMLElement;
  /** Switches aiming off and releases the sensor. */
  stop: () => void;
  /** Recalculates the guidance. Call it when the target has moved. */
  repaint: () => void;
}

const IDLE = 'Tap “Aim with phone” and hold the phone upright, back camera facing out.';

/** `target` returns the target's current position, and `label` names it in the guidance, such as "the sun". */
export function finder(target: () => SkyPosition, label: string): Finder {
  let aiming: AbortController | null = null;
  let heading: number | null = null;
  let pitch: number | null = null;
  let east = declination();
  let turned = 0;

  const arrow = h('span', { class: 'aim-arrow', 'aria-hidden': true, hidden: true }, '▲');
  const guidance = h('p', { class: 'aim-words' });
  const reading = h('p', { class: 'muted small' });
  const toggle = button('', () => (aiming ? stop() : start()), 'primary');

  /** Shows a message instead of the guidance. */
  const say = (sentence: string): void => {
    arrow.hidden = true;
    guidance.className = 'aim-words muted';
    guidance.textContent = sentence;
    reading.textContent = '';
  };

  function repaint(): void {
    if (heading === null) return;
    const aim = aimAt(target(), heading, pitch, east);
    // Accumulate the rotation, so that the arrow doesn't spin a full turn when going from 179° to -179°.
    turned += signedAngle(aim.turn - turned);
    if (arrow.hidden) {
      arrow.hidden = false;
      el.scrollIntoView({ block: 'nearest' });
    }
    arrow.style.transform = `rotate(${turned}deg)`;
    guidance.className = aim.onTarget ? 'aim-words on-target' : 'aim-words';
    guidance.replaceChildren(...nodes(facts(aimText(aim, label))));
    const trueHeading = formatAngle(Math.round(aim.trueHeading) % 360);
    reading.replaceChildren(
      ...nodes(facts(`Heading ${trueHeading} true`, `pitch ${formatAngle(pitch ?? 0)}`)),
    );
  }

  function onReading(sensor: OrientationReading): boolean {
    heading = headingOf(sensor) ?? heading;
    pitch = pitchOf(sensor) ?? pitch;
    repaint();
    return heading !== null;
  }

  function start(): void {
    aiming = new AbortController();
    toggle.textContent = 'Stop aiming';
    void watchOrientation({
      signal: aiming.signal,
      onReading,
      onProblem(problem) {
        say(problem);
        announce(problem);
      },
      missing: 'No compass sensor found on this device.',
    });
  }

  function stop(): void {
    aiming?.abort();
    aiming = heading = pitch = null;
    toggle.textContent = 'Aim with phone';
    say(IDLE);
  }

  stop();
  const el = h(
    'div',
    { class: 'card aim' },
    h('div', { class: 'aim-guide' }, arrow, guidance, reading),
    h(
      'div',
      { class: 'aim-row' },
      toggle,
      h(
        'label',
        null,
        h('span', { class: 'field-label' }, 'Declination° (E+) '),
        numberBox('Magnetic declination in degrees', east, degreesEast => {
          east = degreesEast;
          saveDeclination(east);
          repaint();
        }),
      ),
    ),
  );
  return { el, stop, repaint };
}
