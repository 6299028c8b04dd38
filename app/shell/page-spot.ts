/** Remembers how far a page is scrolled and which control was used last, and returns there when it is shown again. */
import '../core/ui/hooks';
import { leavingPage } from '../core/ui/pages';
import { controlKey } from '../core/ui/redraw';

export interface PageSpot {
  y: number;
  /** The first record or control below the section bar. The page may have grown above it when the user returns. */
  anchor?: { selector: string; top: number };
  /** The key of the focused control. Without it, the keyboard would start at the top of the page again. */
  focused?: string;
}

/** Returns a selector for a record's element or a control, by the keys that survive a re-render. */
const selectorOf = ({ dataset: { id, fk } }: HTMLElement): string =>
  id === undefined ? `[data-fk="${CSS.escape(fk ?? '')}"]` : `[data-id="${CSS.escape(id)}"]`;

/** Controls that can get the focus back. A text box can't, because that would open a phone's keyboard. */
const FOCUSABLE = 'button, a, summary';

function focusedKey(page: HTMLElement): string | undefined {
  const control = page.querySelector(`:is(${FOCUSABLE}):focus`);
  return control ? controlKey(control) : undefined;
}

export const currentSpot = (page: HTMLElement): PageSpot => ({
  ...scrolledTo(page),
  focused: focusedKey(page),
});

function scrolledTo(page: HTMLElement): PageSpot {
  const { scrollY: y, innerHeight } = window;
  if (y <= 0) return { y: 0 };
  const line = Number.parseFloat(document.documentElement.style.scrollPaddingTop) || 0;
  for (const element of page.querySelectorAll<HTMLElement>('[data-id], [data-fk]')) {
    const { top, height } = element.getBoundingClientRect();
    if (!height || top < line || top > innerHeight) continue;
    const selector = selectorOf(element);
    // A record can be listed twice.
    if (page.querySelectorAll(selector).length === 1) return { y, anchor: { selector, top } };
  }
  return { y };
}

/** Scrolls back to a spot, and again whenever the page's height changes, until the user acts: parts may load late. */
export function returnToSpot(page: HTMLElement, { y, anchor, focused }: PageSpot): void {
  const root = document.documentElement;
  const { activeElement } = document;
  // Whoever turns the drum by keyboard wants to go on turning it.
  let toFocus = activeElement === document.body || page.contains(activeElement) ? focused : undefined;
  const focus = (): void => {
    if (!toFocus) return;
    const controls = [...page.querySelectorAll<HTMLElement>(FOCUSABLE)];
    const control = controls.find(one => controlKey(one) === toFocus);
    if (!control) return;
    control.focus({ preventScroll: true });
    toFocus = undefined;
  };
  let reached = { y: 0, height: 0 };
  const scroll = (): void => {
    const element = anchor && page.querySelector(anchor.selector);
    const moved =
      anchor && element?.getClientRects().length
        ? element.getBoundingClientRect().top - anchor.top
        : y - window.scrollY;
    // Scrolling down would hide the section bar, which the user may be about to use again.
    window.huvoShowNav?.(true);
    window.scrollBy({ top: moved, behavior: 'instant' });
    reached = { y: window.scrollY, height: root.scrollHeight };
    focus();
  };
  scroll();
  const resized = new ResizeObserver(scroll);
  resized.observe(page);
  const ended = new AbortController();
  const options = { capture: true, passive: true, signal: ended.signal };
  const stop = (): void => {
    resized.disconnect();
    ended.abort();
    stopListening();
  };
  const stopListening = leavingPage.on(stop);
  for (const type of ['pointerdown', 'keydown']) addEventListener(type, stop, options);
  addEventListener(
    'scroll',
    () => {
      // A page that became shorter scrolls by itself.
      if (root.scrollHeight === reached.height && Math.abs(window.scrollY - reached.y) > 1) stop();
    },
    options,
  );
}
