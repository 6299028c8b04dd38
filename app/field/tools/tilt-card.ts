/** The tilt method of the range finder: it estimates distances and heights on level ground from the phone's pitch. */
import { h, nodes } from '../../core/base/element';
import { button } from '../../core/ui/components';
import { facts } from '../../core/ui/facts';
import { openMedia, rearCamera } from '../../core/ui/media';
import { announce } from '../../core/ui/messages';
import { haptic } from '../../core/ui/prefs';
import { cameraHeight, saveCameraHeight } from '../defaults';
import { watchOrientation } from '../motion';
import { pitchOf } from '../orientation';
import {
  lengthForInput,
  fmtLen,
  type LengthUnits,
  lineOfSight,
  metresIn,
  tiltDistance,
  tiltHeight,
} from '../range';
import { numberBox } from './number-box';

/**
 * Sensor readings set `live`, Freeze sets `frozen`, and `paint` turns them into text. While not
 * frozen, the angle to the subject's foot gives its distance. Once frozen, that distance is fixed
 * and the live angle is used for the subject's top.
 */
export function tiltCard(units: LengthUnits): { el: HTMLElement; stop: () => void } {
  let running = new AbortController();
  // Kept in metres whatever units are displayed. The input converts in both directions.
  let height = cameraHeight();
  /** The current angle below the horizontal in degrees, or null before the first reading. */
  let live: number | null = null;
  /** The angle to the subject's base, captured by Freeze. It is null while not frozen. */
  let frozen: number | null = null;

  const picture = h('video', { muted: true, playsInline: true, autoplay: true });
  const view = h(
    'div',
    { class: 'viewfinder', hidden: true },
    picture,
    h('span', { class: 'crosshair', 'aria-hidden': true }),
  );
  const distance = h('p', { class: 'big' }, '—');
  const angle = h(
    'p',
    null,
    'Tap Start, hold the phone upright and aim the crosshair at the point where your subject meets the ground.',
  );
  const subject = h('p', { class: 'tilt-subject' });
  const begin = button('Start', start, 'primary');
  const turn = (): void => {
    // NaN marks the card as frozen although no angle has arrived yet, which null could not
    // express.
    frozen = frozen === null ? (live ?? NaN) : null;
    freeze.textContent = frozen === null ? 'Freeze' : 'Unfreeze';
    if (frozen !== null) haptic(12);
    paint();
  };
  const freeze = button('Freeze', turn, '', { disabled: true });

  function paint(): void {
    // A frozen angle takes precedence over new readings. Before the first reading neither branch
    // applies, so the instructions stay on screen.
    if (frozen !== null) paintTop(frozen);
    else if (live !== null) paintFoot(live);
  }

  function paintFoot(below: number): void {
    const away = tiltDistance(height, below);
    // Without a distance, the angle tells which way to move: at 0.3° the camera points almost
    // level and must go lower, and any angle above 0.5° without a result is too steep.
    distance.textContent = away !== null ? fmtLen(away, units) : below <= 0.5 ? 'aim lower' : 'aim higher';
    const sight = away !== null ? fmtLen(lineOfSight(height, below), units) : '—';
    angle.replaceChildren(...nodes(facts(`Tilt ${below.toFixed(1)}° below level`, `line of sight ${sight}`)));
    subject.textContent = '';
  }

  function paintTop(foot: number): void {
    const away = tiltDistance(height, foot);
    if (away === null) {
      angle.textContent = 'No reading to freeze';
      return;
    }
    distance.textContent = fmtLen(away, units);
    angle.textContent = `Frozen at ${foot.toFixed(1)}° · now aim at the top of the subject for its height`;
    // Flips the sign, because `live` counts downwards and the height needs degrees above level: a
    // `live` of −20 means the top is 20° above. Until another reading exists, the frozen angle
    // stands in.
    const top = -(live ?? foot);
    subject.textContent =
      top > -89
        ? `Subject height ≈ ${fmtLen(tiltHeight(height, away, top), units)} (top is ${Math.abs(top).toFixed(1)}° ${top >= 0 ? 'above' : 'below'} level)`
        : '';
  }

  async function start(): Promise<void> {
    // Read before the button is disabled, because disabling it drops the focus.
    const focused = document.activeElement === begin;
    begin.disabled = true;
    // Ends an earlier attempt, so that a retry does not leave two sensor watchers or cameras
    // running.
    running.abort();
    running = new AbortController();
    const { signal } = running;
    await watchOrientation({
      signal,
      onReading(sensor) {
        const pitch = pitchOf(sensor);
        // Rejects a sensor event that yields no pitch and keeps the last angle.
        if (pitch === null) return false;
        // Pitch is positive above the horizon and `live` is positive below it, so a pitch of −12
        // is stored as 12.
        live = -pitch;
        // Also covers a reading that arrives after a problem was reported and the button had come
        // back.
        begin.hidden = true;
        paint();
        return true;
      },
      onProblem(problem) {
        angle.textContent = problem;
        announce(problem);
        begin.hidden = begin.disabled = false;
      },
      missing: 'No motion sensor found on this device.',
    });
    // The user may have left while the sensor was starting. Going on would open the camera for a
    // card that is gone.
    if (signal.aborted) return;
    freeze.disabled = false;
    begin.hidden = true;
    // Start is now hidden and can't hold the focus, so a keyboard user continues on Freeze.
    if (focused) freeze.focus({ preventScroll: true });
    try {
      const stream = await openMedia(rearCamera(), signal);
      // If the camera is switched off, only the picture goes. The tilt readings carry on.
      for (const track of stream.getTracks()) track.onended = () => void (view.hidden = true);
      picture.srcObject = stream;
      view.hidden = false;
      view.scrollIntoView();
    } catch {
      // The camera is only an aiming aid. The distance comes from the tilt, so carry on without it.
    }
  }

  const el = h(
    'div',
    { class: 'card' },
    h('h2', null, 'Tilt method (any phone)'),
    h(
      'label',
      { class: 'height-row' },
      `Camera height (${units})`,
      numberBox(
        'Camera height above the ground',
        lengthForInput(height, units),
        typed => {
          // Written as a negation so that it rejects NaN as well as zero and negative numbers.
          // Typing "0.5" passes through "0", which is ignored here, and the last usable height
          // stays in force.
          if (!(typed > 0)) return;
          height = typed * metresIn(units);
          saveCameraHeight(height);
          // Applies the new height to the angle already held, without waiting for the phone to
          // move.
          paint();
        },
        { min: 0.1 },
      ),
    ),
    h(
      'div',
      { class: 'tilt' },
      view,
      h(
        'div',
        { class: 'tilt-reading' },
        distance,
        h('div', { class: 'tilt-words' }, angle, subject),
        h('div', { class: 'actions' }, begin, freeze),
        h(
          'p',
          { class: 'muted small' },
          'Works for subjects on the same level ground as you. Hold the phone upright in portrait; a 1° tilt error is roughly 2% of the distance.',
        ),
      ),
    ),
  );
  // `start` replaces `running`, so it is looked up when `stop` is called.
  return { el, stop: () => running.abort() };
}
