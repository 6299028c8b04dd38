/** Cold fingers press long, and twice. Each press is one press all the same. */
import { h } from '../../core/base/element';

/** From this time on, some phones take a touch for a long press, and bring no click at its end. */
const LONG = 400;
/** The second half of a double tap comes within this time. */
const AGAIN = 400;

/** Keeps a second tap from pressing what the first one brought to its place. Beside it, everything can be pressed. */
export function shieldFrom({ clientX, clientY }: MouseEvent): void {
  const shield = h('div', { class: 'tap-shield', style: `left: ${clientX}px; top: ${clientY}px` });
  document.body.append(shield);
  setTimeout(() => shield.remove(), AGAIN);
}

/** Lets a slow touch on these buttons count. Where the phone does bring a click for it, that one meets the shield. */
export function hearSlowTouches(buttons: HTMLElement): void {
  let since = 0;
  buttons.addEventListener('pointerdown', ({ timeStamp }) => (since = timeStamp));
  buttons.addEventListener('pointerup', event => {
    if (event.pointerType === 'mouse' || event.timeStamp - since < LONG) return;
    const button = (event.target as Element).closest('button');
    // Outside, it slid off: that is how a press is taken back.
    if (!button?.contains(document.elementFromPoint(event.clientX, event.clientY))) return;
    button.click();
    shieldFrom(event);
  });
  buttons.addEventListener('contextmenu', event => event.preventDefault());
}
