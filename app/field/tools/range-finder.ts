/** The range finder tool, which measures distances and heights with AR or from the phone's tilt. */
import { h } from '../../core/base/element';
import { reason } from '../../core/base/text';
import { isApp } from '../../core/native';
import { button, choiceRow } from '../../core/ui/components';
import { toast } from '../../core/ui/messages';
import { arSupported, startAR } from '../ar/measure';
import { lengthUnits, saveLengthUnits } from '../defaults';
import { LENGTH_UNITS, type LengthUnits } from '../range';
import { tiltCard } from './tilt-card';

const ESTIMATE =
  'The tilt method works on most phones but is an estimate, about ±10%, and needs level ground.';
/**
 * Evaluated once when the module loads, because being the app or a browser page does not change
 * while it runs.
 */
const WARNING = isApp
  ? `⚠ Measuring by camera (AR) is not available here yet. ${ESTIMATE}`
  : `⚠ Not every phone can measure distance. AR measuring needs an Android phone with ARCore, in Chrome. iPhones can’t do it in a browser yet. ${ESTIMATE}`;

export function range(body: HTMLElement): () => void {
  // Does nothing at first, so that the first `draw` can call it like the later ones do.
  let stop = (): void => {};
  const draw = (units: LengthUnits): void => {
    // Ends the previous card's tilt sensor and AR session before new ones are built. Without this,
    // each change of units would leave the old card running behind the new one.
    stop();
    const left = new AbortController();
    const tilt = tiltCard(units);
    stop = () => {
      left.abort();
      tilt.stop();
    };
    // Replaces the whole tool, including the units button that was just pressed. That drops the
    // keyboard focus, so the callback below looks up the new button for the picked units and
    // focuses it.
    body.replaceChildren(
      h('p', { class: 'warn mild' }, WARNING),
      h(
        'div',
        { class: 'range-head' },
        h('h2', null, 'Range finder'),
        choiceRow('Units', 'units', LENGTH_UNITS, units, picked => {
          saveLengthUnits(picked);
          draw(picked);
          body.querySelector<HTMLElement>(`[data-fk="units:${picked}"]`)?.focus();
        }),
      ),
      arCard(units, left.signal),
      tilt.el,
    );
  };
  draw(lengthUnits());
  // Wrapped in a function because `stop` is reassigned on every `draw`. Returning its present
  // value would only release the card drawn first, not the one on screen when the user leaves.
  return () => stop();
}

function arCard(units: LengthUnits, signal: AbortSignal): HTMLElement {
  const note = h('p', { class: 'muted' }, 'Checking whether this phone can measure in AR…');
  // A failed start ends in a toast, so the promise handed to the button does not reject.
  const open = (): Promise<void> =>
    startAR(units, signal).catch((failure: unknown) => toast(`AR failed: ${reason(failure)}`));
  // Stays hidden until the support check answers, so that nobody can press it on a phone that
  // can't measure.
  const start = button('📐 Measure in AR', open, '', { hidden: true });
  void arSupported().then(can => {
    start.hidden = !can;
    note.textContent = can
      ? 'Point the phone at a surface: the reticle locks on and the distance from the camera is shown. Tap “Set point” twice to measure a length between two places.'
      : 'AR measuring is not available on this phone or browser. Use the tilt method below.';
  });
  return h('div', { class: 'card' }, h('h2', null, 'AR measure'), note, start);
}
