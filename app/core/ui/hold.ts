/** The press-and-hold gesture. */

const CONTROLS = 'button, a, input, select, textarea, summary';
const HELD_FOR = 1500;
const SLACK = 10;

/** Runs an operation when the element is pressed for the given time without moving. */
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
    // A touch hold fires no click, so `data-held` may still be set from the previous hold. Clear it for this tap.
    delete element.dataset.held;
    element.classList.add('holding');
    timer = window.setTimeout(() => {
      cancel();
      // An element that was re-rendered during the press never receives pointerup.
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
 * Some browsers fire a click when the finger lifts after a hold. Swallow it, or it would hit whatever the hold has
 * just opened.
 */
function swallowClick(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  addEventListener(
    'click',
    event => {
      over.abort();
      // A click with `detail` 0 comes from the keyboard or a screen reader.
      if (!event.detail) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    options,
  );
  // Stop swallowing clicks at the next press, whose click must count.
  addEventListener('pointerdown', () => over.abort(), options);
}

/** Returns true once after a hold fired, so that a click handler can ignore the click that ends the hold. */
export function wasHeld(element: HTMLElement): boolean {
  if (!element.dataset.held) return false;
  delete element.dataset.held;
  return true;
}
