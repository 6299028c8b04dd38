/** A press held still. */

const CONTROLS = 'button, a, input, select, textarea, summary';
const HELD_FOR = 1500;
const SLACK = 10;

/** Runs an operation when a press on the element is held still for so long. */
export function hold(
  element: HTMLElement,
  ms: number,
  operation: (event: PointerEvent) => void,
  { ignore = CONTROLS }: { ignore?: string } = {},
): void {
  let timer = 0;
  let from = { x: 0, y: 0 };

  const cancel = (): void => {
    clearTimeout(timer);
    timer = 0;
    element.classList.remove('holding');
  };
  element.addEventListener('pointerdown', event => {
    const control = event.target instanceof Element ? event.target.closest(ignore) : null;
    if (timer || event.button !== 0 || (control && control !== element && element.contains(control))) return;
    from = { x: event.clientX, y: event.clientY };
    // A finger that held leaves no click behind. This press is the next tap.
    delete element.dataset.held;
    element.classList.add('holding');
    timer = window.setTimeout(() => {
      cancel();
      // Drawn away during the press, it never hears that it was let go.
      if (!element.isConnected) return;
      element.dataset.held = '1';
      setTimeout(() => delete element.dataset.held, HELD_FOR);
      swallowClick();
      operation(event);
    }, ms);
  });
  element.addEventListener('pointermove', event => {
    if (timer && Math.hypot(event.clientX - from.x, event.clientY - from.y) > SLACK) cancel();
  });
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'] as const)
    element.addEventListener(end, cancel);
  element.addEventListener('contextmenu', event => {
    // The browser's own long-press menu would end the hold early.
    if (timer || element.dataset.held) event.preventDefault();
  });
}

/**
 * Some browsers make a click of a finger that held and is lifted. It lands on whatever the hold has opened under it, where
 * a button must not take it for a press.
 */
function swallowClick(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  addEventListener(
    'click',
    event => {
      over.abort();
      // One without a pointer is a key's, or a screen reader's.
      if (!event.detail) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    options,
  );
  // The next press makes its own.
  addEventListener('pointerdown', () => over.abort(), options);
}

/** True once after a hold fired: the tap that ends a hold is no tap. */
export function wasHeld(element: HTMLElement): boolean {
  if (!element.dataset.held) return false;
  delete element.dataset.held;
  return true;
}
