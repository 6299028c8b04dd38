/** Boxes outside a form, which save by themselves. */
import { isDrawing, storedText } from './redraw';

type Box = HTMLInputElement | HTMLTextAreaElement;

/** A phone's picker gives a date or a time as one change. Typed, each part of it is one. */
const isPicked = ({ type }: Box): boolean =>
  /^(date|time)$/.test(type) && matchMedia('(pointer: coarse)').matches;

/** What saves each box. */
const savers = new WeakMap<Element, () => void>();

// Whoever closes the app, or turns to another one, leaves no box first, and a phone may end what is behind.
addEventListener('visibilitychange', () => {
  const box = document.activeElement as Box | null;
  if (box && document.hidden && !box.validity?.badInput) savers.get(box)?.();
});

/**
 * Hands over what a box holds once the person leaves it, or presses Enter in a box of one line, where that differs from
 * what was there. The save waits until the next control has the focus: the redraw that follows leaves it there.
 */
export function saveWhenLeft<T extends Box>(box: T, save: (value: string) => void): T {
  storedText.set(box, box.value);
  const settle = (): void => {
    const stored = storedText.get(box) ?? '';
    // Half a date reads as none, which would take away the one that is stored.
    if (box.validity.badInput) box.value = stored;
    const { value } = box;
    if (value === stored) return;
    storedText.set(box, value);
    save(value);
  };
  savers.set(box, settle);
  box.addEventListener('blur', () => {
    if (!isDrawing()) setTimeout(settle);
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
