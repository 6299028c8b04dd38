/** Inputs outside a form that save on blur. */
import { isDrawing, storedText } from './redraw';

type Box = HTMLInputElement | HTMLTextAreaElement;

/** A phone's date or time picker fires one change event, whereas typing fires one for each segment. */
const isPicked = ({ type }: Box): boolean =>
  /^(date|time)$/.test(type) && matchMedia('(pointer: coarse)').matches;

const savers = new WeakMap<Element, () => void>();
/** The input that just lost the focus, until its delayed save has run. */
let justLeft: Box | null = null;

function saveNow(box: Element | null): void {
  if (box && !(box as Box).validity?.badInput) savers.get(box)?.();
}

// Closing or switching the app fires no blur, and a phone may end a hidden page at any time.
// The capture phase makes this run before the lock seals the store.
addEventListener('visibilitychange', () => document.hidden && saveNow(document.activeElement), true);

// A button must act on what was typed before it. A touch fires blur and click in one task, and iOS fires no blur at all.
addEventListener(
  'click',
  ({ target }) => {
    if (!(target instanceof Element) || !target.closest('button')) return;
    saveNow(justLeft);
    saveNow(document.activeElement);
  },
  true,
);

/** Runs `save` if the page is hidden, or a button is clicked, while this input has the focus. */
export const saveIfInterrupted = (box: Box, save: () => void): void => void savers.set(box, save);

/**
 * Calls `save` with a changed value on blur, or on Enter in a single-line input. On blur it waits until the next
 * control has the focus, so that the re-render keeps the focus there.
 */
export function saveWhenLeft<T extends Box>(box: T, save: (value: string) => void): T {
  storedText.set(box, box.value);
  const settle = (): void => {
    const stored = storedText.get(box) ?? '';
    // A half-typed date has an empty `value`, which would erase the stored date.
    if (box.validity.badInput) box.value = stored;
    const { value } = box;
    if (value === stored) return;
    storedText.set(box, value);
    save(value);
  };
  saveIfInterrupted(box, settle);
  box.addEventListener('blur', () => {
    if (isDrawing()) return;
    justLeft = box;
    setTimeout(() => {
      if (justLeft === box) justLeft = null;
      settle();
    });
  });
  box.addEventListener('change', () => {
    if (isPicked(box)) settle();
  });
  box.addEventListener('keydown', event => {
    if (!(event instanceof KeyboardEvent) || event.key !== 'Enter' || event.isComposing) return;
    if (box instanceof HTMLTextAreaElement) return;
    event.preventDefault();
    settle();
  });
  return box;
}
