/** Guards against the slow taps and double taps of cold or hurried fingers. */
import { h } from '../base/element';
import './tap-guard.css';

/** Some phones treat a touch held this long as a long press, and fire no click when it ends. */
const LONG_PRESS_MS = 400;
const DOUBLE_TAP_MS = 400;

/** Swallows the next click if the browser counts it as the second of a double click. */
export const dropDoubleClick = (): void =>
  addEventListener(
    'click',
    event => {
      if (event.detail < 2) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true, once: true },
  );

/** Swallows the second half of a double tap, which would hit whatever the first one moved under the finger. */
export function guardDoubleTap<T extends HTMLElement>(control: T): T {
  // A click made by keyboard has `detail` 0.
  control.addEventListener('click', event => {
    if (!event.detail) return;
    addShield(event);
    // On a busy page, the second click can arrive after the element that blocks it has been removed.
    dropDoubleClick();
  });
  return control;
}

/** Makes a slow touch and a double tap on any button in this container each count as one click. */
export function normaliseTaps(buttons: HTMLElement): void {
  let downAt = 0;
  buttons.addEventListener('pointerdown', ({ timeStamp }) => (downAt = timeStamp));
  buttons.addEventListener('pointerup', event => {
    if (event.pointerType === 'mouse' || event.timeStamp - downAt < LONG_PRESS_MS) return;
    const button = (event.target as Element).closest('button');
    // Sliding off the button cancels the press.
    if (!button?.contains(document.elementFromPoint(event.clientX, event.clientY))) return;
    button.click();
    // If the phone fires its own click as well, the shield receives it.
    addShield(event);
  });
  buttons.addEventListener('contextmenu', event => event.preventDefault());
  guardDoubleTap(buttons);
}

/** Briefly covers the tapped spot with an invisible element. The rest of the page stays usable. */
function addShield({ clientX, clientY }: MouseEvent): void {
  let timer = 0;
  const removeSoon = (): void => void (timer = window.setTimeout(() => shield.remove(), DOUBLE_TAP_MS));
  const shield = h('div', {
    class: 'tap-shield',
    style: `left: ${clientX}px; top: ${clientY}px`,
    // Keep the shield until a tap that began on it has ended, however slow that tap is.
    onpointerdown: ({ pointerId }) => {
      clearTimeout(timer);
      shield.setPointerCapture(pointerId);
    },
    onlostpointercapture: removeSoon,
    // Keep the focus where it is.
    onmousedown: event => event.preventDefault(),
  });
  document.body.append(shield);
  removeSoon();
}
