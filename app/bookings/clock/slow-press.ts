/**
 * Some phones take a press of over half a second for a long press, and bring no click at its end. A cold finger is slow,
 * and means what it pressed.
 */

const LONG = 400;
/** By then the click has come, where one comes. */
export const CLICK_BY = 100;

export function hearSlowPress(button: HTMLButtonElement): void {
  let since = Infinity;
  let late = 0;
  button.addEventListener('pointerdown', event => {
    since = event.pointerType === 'touch' ? event.timeStamp : Infinity;
  });
  button.addEventListener('pointerup', event => {
    const inside = button.contains(document.elementFromPoint(event.clientX, event.clientY));
    if (inside && event.timeStamp - since > LONG) late = window.setTimeout(() => button.click(), CLICK_BY);
  });
  button.addEventListener('click', () => clearTimeout(late));
  button.addEventListener('contextmenu', event => event.preventDefault());
}
