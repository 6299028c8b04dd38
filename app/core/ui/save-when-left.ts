/** Inputs outside a form that save on blur. */
import { keepLostText } from './lost-text';
import { INPUT_GONE, isDrawing, storedText } from './redraw';
import type { TextBox } from './text-box';

/** A phone's date or time picker fires one change event, whereas typing fires one for each segment. */
const isPicked = ({ type }: TextBox): boolean =>
  /^(date|time)$/.test(type) && matchMedia('(pointer: coarse)').matches;

const savers = new WeakMap<Element, () => void>();
/** The input that just lost the focus, until its delayed save has run. */
let justLeft: TextBox | null = null;

function saveNow(box: Element | null): void {
  if (box && !(box as TextBox).validity?.badInput) savers.get(box)?.();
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
export const saveIfInterrupted = (box: TextBox, save: () => void): void => void savers.set(box, save);

/** Shows another window's change in an input that stays in the document, unless the user has typed in it. */
export function showStored(box: TextBox, text: string): void {
  if (box.value === storedText.get(box)) box.value = text;
  storedText.set(box, text);
}

/** Returns an input's accessible name. */
const nameOf = (box: TextBox): string => box.ariaLabel ?? box.labels?.[0]?.textContent.trim() ?? '';

/**
 * Calls `save` with a changed value on blur, or on Enter in a single-line input. On blur it waits until the next
 * control has the focus, so that the re-render keeps the focus there. If `save` returns false because the record is
 * gone, the user gets the text back in a card.
 */
export function saveWhenLeft<T extends TextBox>(box: T, save: (value: string) => unknown): T {
  storedText.set(box, box.value);
  const settle = (): void => {
    const stored = storedText.get(box) ?? '';
    // A half-typed date has an empty `value`, which would erase the stored date.
    if (box.validity.badInput) box.value = stored;
    const { value } = box;
    if (value === stored) return;
    storedText.set(box, value);
    if (save(value) === false) keepLostText(value, nameOf(box));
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
  // The re-render that removed the input must end first, because a save starts another one.
  box.addEventListener(INPUT_GONE, () => setTimeout(settle));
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
