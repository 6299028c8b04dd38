/** Cold fingers press long, and twice. Each press is one press all the same. */
import { h } from '../../core/base/element';

/** From this time on, some phones take a touch for a long press, and bring no click at its end. */
const LONG = 400;
/** The second half of a double tap comes within this time. */
const AGAIN = 400;

/** Makes each press on these buttons one press: a slow touch counts, and the second half of a double tap does not. */
export function hearColdFingers(buttons: HTMLElement): void {
  let since = 0;
  buttons.addEventListener('pointerdown', ({ timeStamp }) => (since = timeStamp));
  buttons.addEventListener('pointerup', event => {
    if (event.pointerType === 'mouse' || event.timeStamp - since < LONG) return;
    const button = (event.target as Element).closest('button');
    // Outside, it slid off: that is how a press is taken back.
    if (!button?.contains(document.elementFromPoint(event.clientX, event.clientY))) return;
    button.click();
    // Where the phone brings a click for it all the same, that one meets the shield.
    shieldFrom(event);
  });
  // A key's click has no detail, and there is no finger to shield from.
  buttons.addEventListener('click', event => event.detail > 0 && shieldFrom(event));
  buttons.addEventListener('contextmenu', event => event.preventDefault());
}

/** Keeps a second tap from pressing what the first one brought to its place. Beside it, everything can be pressed. */
function shieldFrom({ clientX, clientY }: MouseEvent): void {
  let timer = 0;
  const rest = (): void => void (timer = window.setTimeout(() => shield.remove(), AGAIN));
  const shield = h('div', {
    class: 'tap-shield',
    style: `left: ${clientX}px; top: ${clientY}px`,
    // A tap that began on it also ends on it, however slow.
    onpointerdown: ({ pointerId }) => {
      clearTimeout(timer);
      shield.setPointerCapture(pointerId);
    },
    onlostpointercapture: rest,
  });
  document.body.append(shield);
  rest();
}
