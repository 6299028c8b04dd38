/** Re-renders part of the page while keeping the focus and the text being typed. */
import { nodes, type Child } from '../base/element';
import { groupBy } from '../base/text';

const CONTROLS = 'button, input, select, textarea, a[href], summary, [tabindex]';
const NOT_TYPED = /^(checkbox|radio|file|button|submit|range|color)$/;

type Box = HTMLInputElement | HTMLTextAreaElement;

/**
 * Returns a key that identifies a control across re-renders: its `data-fk`, or else its type, name, label and
 * description. A control that is repeated on every card needs a `data-fk` or a description, because cards can be
 * reordered.
 */
function controlKey(element: Element): string {
  const own = element.getAttribute('data-fk');
  if (own !== null) return own;
  const name = element.id || element.getAttribute('aria-label') || element.getAttribute('name') || '';
  const words = (element.closest('label') ?? element).textContent.trim().slice(0, 80);
  const about = element.getAttribute('aria-description') ?? '';
  return [element.tagName, element.getAttribute('type') ?? '', name, words, about].join('|');
}

const controlsIn = (root: HTMLElement): HTMLElement[] => [...root.querySelectorAll<HTMLElement>(CONTROLS)];

const isTyped = (element: Element): element is Box =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !NOT_TYPED.test(element.type));

let drawing = false;
/** Whether a re-render is in progress, in which case a blur event doesn't mean that the user left the input. */
export const isDrawing = (): boolean => drawing;

/**
 * Browsers fire `change` only for text that the user typed. Fire it on blur for text that a re-render restored, so
 * that it is still saved.
 */
function fireChangeOnBlur(box: Box): void {
  const told = new AbortController();
  const { signal } = told;
  box.addEventListener('change', () => told.abort(), { signal });
  box.addEventListener(
    'blur',
    () => {
      // Chromium fires blur when a re-render removes the input. Ignore that: the focus is restored afterwards.
      if (!drawing) box.dispatchEvent(new Event('change', { bubbles: true }));
    },
    { signal },
  );
}

/** The stored value of each self-saving input. If the input still shows this value, the user has typed nothing. */
export const storedText = new WeakMap<Element, string>();

/** Captures an input's typed text and selection. Returns a function that restores them in its replacement. */
function typingIn(from: Box): (box: Box) => void {
  const { value, selectionStart, selectionEnd, scrollTop, validity } = from;
  // A half-typed date or time can't be restored, because its `value` is empty.
  const typed = !validity.badInput && storedText.get(from) !== value;
  // Number and e-mail inputs don't report their selection. Tab selects all of the value, so that typing replaces it.
  const allSelected = !!value && getSelection()?.toString() === value;
  return box => {
    if (typed && box.value !== value) {
      box.value = value;
      fireChangeOnBlur(box);
    }
    // Date and time inputs have no selection range.
    if (selectionStart !== null) box.setSelectionRange(selectionStart, selectionEnd);
    else if (allSelected) box.select();
    box.scrollTop = scrollTop;
  };
}

/**
 * Focuses the nearest remaining control after the focused one was removed, looking forwards first and then backwards.
 */
function focusNear(root: HTMLElement, gone: HTMLElement, before: HTMLElement[]): void {
  const drawn = groupBy(controlsIn(root), controlKey);
  const at = before.indexOf(gone);
  for (const old of [...before.slice(at + 1), ...before.slice(0, at).reverse()]) {
    const [control, twin] = drawn.get(controlKey(old)) ?? [];
    // Skip controls with duplicate keys, as we can't tell which one was adjacent, and text inputs, which would open a
    // phone's keyboard.
    if (!control || twin || isTyped(control)) continue;
    control.focus({ preventScroll: true });
    if (document.activeElement === control) return;
  }
}

/**
 * Runs `draw`, then restores the focus and the typed text. If the number of controls with the same key changed, only
 * the focus is restored, so that text never lands in the wrong input.
 * @param options.typed false if `draw` renders a different page, which must not inherit typed text
 */
export function redrawKeeping(root: HTMLElement, draw: () => void, { typed = true } = {}): void {
  const focused = document.activeElement;
  const inside = focused && focused !== document.body && root.contains(focused) && focused !== root;
  const key = inside ? controlKey(focused) : null;
  const controls = key === null ? [] : controlsIn(root);
  const before = controls.filter(control => controlKey(control) === key);
  const place = before.indexOf(focused as HTMLElement);
  const putBack = inside && typed && isTyped(focused) ? typingIn(focused) : null;
  drawing = true;
  try {
    draw();
  } finally {
    drawing = false;
  }
  if (key === null) return;
  const after = controlsIn(root).filter(control => controlKey(control) === key);
  const matched = after.length === before.length && place >= 0;
  const control = matched ? after[place] : after[0];
  if (!control) return typed ? focusNear(root, focused as HTMLElement, controls) : undefined;
  control.focus({ preventScroll: true });
  if (matched && isTyped(control)) putBack?.(control);
}

/**
 * Replaces an element's children, leaving in place those that are already there. This keeps re-rendering a long list
 * fast.
 */
export function fill(element: HTMLElement, wanted: Node[]): void {
  const kept = new Set(wanted);
  for (const node of Array.from(element.childNodes)) if (!kept.has(node)) node.remove();
  let next = element.firstChild;
  for (const node of wanted) {
    // Remove a node that moved down and reinsert it later, instead of moving every other node past it.
    if (next && next.nextSibling === node) {
      next.remove();
      next = node as ChildNode;
    }
    if (node === next) next = next.nextSibling;
    else element.insertBefore(node, next);
  }
}

/** Fills an element with content that receives a function for re-rendering itself. */
export function selfDrawn<T extends HTMLElement>(element: T, content: (draw: () => void) => Child): T {
  const draw = (): void => redrawKeeping(element, () => fill(element, nodes(content(draw))));
  draw();
  return element;
}

/** Resolves once the browser has painted the next frame. */
export const afterPaint = (): Promise<void> =>
  new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
