/** Drawing a part of the page again without taking the person's place in it. */
import { nodes, type Child } from '../base/element';
import { groupBy } from '../base/text';

const CONTROLS = 'button, input, select, textarea, a[href], summary, [tabindex]';
const NOT_TYPED = /^(checkbox|radio|file|button|submit|range|color)$/;

type Box = HTMLInputElement | HTMLTextAreaElement;

/**
 * What makes a control the same one after a redraw: its own focus key, or its kind, its name, the words beside it and what
 * describes it. A control that every card of a list has needs the key, or a description: cards change places.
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
/** Whether a box that loses the focus now is being drawn away, not left. */
export const isDrawing = (): boolean => drawing;

/**
 * A browser tells that a box changed only where the person typed since the text was put there. A box that saves what
 * changed must hear it too when it is left with text that a redraw put back.
 */
function tellWhenLeft(box: Box): void {
  const told = new AbortController();
  const { signal } = told;
  box.addEventListener('change', () => told.abort(), { signal });
  box.addEventListener(
    'blur',
    () => {
      // Some browsers take the focus off a box that is drawn away. It comes back.
      if (!drawing) box.dispatchEvent(new Event('change', { bubbles: true }));
    },
    { signal },
  );
}

/** What is stored of the boxes that save by themselves. One that still shows it has the focus, but nothing typed in it. */
export const storedText = new WeakMap<Element, string>();

/** Remembers what is being typed, and where. Gives the way to put it back into another box. */
function typingIn(from: Box): (box: Box) => void {
  const { value, selectionStart, selectionEnd, scrollTop, validity } = from;
  // Half a date or a time can't be put back: it reads as none.
  const typed = !validity.badInput && storedText.get(from) !== value;
  // Number and e-mail inputs don't report their selection. Tab selects all of the value, so that typing replaces it.
  const allSelected = !!value && getSelection()?.toString() === value;
  return box => {
    if (typed && box.value !== value) {
      box.value = value;
      tellWhenLeft(box);
    }
    // A date or a time box has no cursor.
    if (selectionStart !== null) box.setSelectionRange(selectionStart, selectionEnd);
    else if (allSelected) box.select();
    box.scrollTop = scrollTop;
  };
}

/**
 * Goes on from the nearest control that is still there, first after the one that had the focus, then before it: where a
 * card was deleted, that is the next one.
 */
function focusNear(root: HTMLElement, gone: HTMLElement, before: HTMLElement[]): void {
  const drawn = groupBy(controlsIn(root), controlKey);
  const at = before.indexOf(gone);
  for (const old of [...before.slice(at + 1), ...before.slice(0, at).reverse()]) {
    const [control, twin] = drawn.get(controlKey(old)) ?? [];
    // Of several alike, nobody knows which was the near one. And a box would bring up a phone's keyboard.
    if (!control || twin || isTyped(control)) continue;
    control.focus({ preventScroll: true });
    if (document.activeElement === control) return;
  }
}

/**
 * Runs a draw and gives the focus back to the same control, with what was being typed in it. Where the number of like
 * controls changed, only the focus comes back, so that no text ends in another box.
 * @param options.typed false where something else is drawn than before: nothing typed, and no place among the controls,
 * is taken over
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
 * Puts these nodes into an element in place of what it holds. Those that are there already stay untouched, which is what
 * makes drawing a long list again fast.
 */
export function fill(element: HTMLElement, wanted: Node[]): void {
  const kept = new Set(wanted);
  for (const node of Array.from(element.childNodes)) if (!kept.has(node)) node.remove();
  let next = element.firstChild;
  for (const node of wanted) {
    // One that moved down the list is taken out until its turn comes: the others need not move up past it.
    if (next && next.nextSibling === node) {
      next.remove();
      next = node as ChildNode;
    }
    if (node === next) next = next.nextSibling;
    else element.insertBefore(node, next);
  }
}

/** Draws an element whose content can draw it again, after what was done in it. */
export function selfDrawn<T extends HTMLElement>(element: T, content: (draw: () => void) => Child): T {
  const draw = (): void => redrawKeeping(element, () => fill(element, nodes(content(draw))));
  draw();
  return element;
}

/** Resolves once the browser has painted the next frame. */
export const afterPaint = (): Promise<void> =>
  new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
