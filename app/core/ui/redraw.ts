/** Drawing a part of the page again without taking the person's place in it. */

const CONTROLS = 'button, input, select, textarea, a[href], summary, [tabindex]';
const NOT_TYPED = /^(checkbox|radio|file|button|submit|range|color)$/;

type Box = HTMLInputElement | HTMLTextAreaElement;

/**
 * What makes a control the same one after a redraw: its own focus key, or its kind, its name and the words beside it. A
 * control that every card of a list has needs the key: cards change places.
 */
function controlKey(element: Element): string {
  const own = element.getAttribute('data-fk');
  if (own !== null) return own;
  const name = element.id || element.getAttribute('aria-label') || element.getAttribute('name') || '';
  const words = (element.closest('label') ?? element).textContent.trim().slice(0, 80);
  return [element.tagName, element.getAttribute('type') ?? '', name, words].join('|');
}

const twins = (root: HTMLElement, key: string): HTMLElement[] =>
  [...root.querySelectorAll<HTMLElement>(CONTROLS)].filter(element => controlKey(element) === key);

const isTyped = (element: Element): element is Box =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !NOT_TYPED.test(element.type));

interface Typing {
  text: string;
  start: number | null;
  end: number | null;
}

function typingIn(element: Element): Typing | null {
  if (!isTyped(element)) return null;
  try {
    return { text: element.value, start: element.selectionStart, end: element.selectionEnd };
  } catch {
    return { text: element.value, start: null, end: null };
  }
}

/**
 * Runs a draw and gives the focus back to the same control, with what was being typed in it. Where the number of like
 * controls changed, only the focus comes back, so that no text ends in another box.
 */
export function redrawKeeping(root: HTMLElement, draw: () => void, { typed = true } = {}): void {
  const focused = document.activeElement;
  const inside = focused && focused !== document.body && root.contains(focused) && focused !== root;
  const key = inside ? controlKey(focused) : null;
  const before = key === null ? [] : twins(root, key);
  const place = before.indexOf(focused as HTMLElement);
  const typing = inside && typed ? typingIn(focused) : null;
  draw();
  if (key === null) return;

  const after = twins(root, key);
  const matched = after.length === before.length && place >= 0;
  const control = matched ? after[place] : after[0];
  if (!control) return;
  control.focus({ preventScroll: true });
  if (!typing || !matched || !isTyped(control) || control.value === typing.text) return;
  control.value = typing.text;
  try {
    if (typing.start !== null) control.setSelectionRange(typing.start, typing.end);
  } catch {
    // A date or time box has no cursor to put back.
  }
}
