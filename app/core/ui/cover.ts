/** Tracks the overlays on the page, and keeps the page below them inert. */
import { signal } from '../base/signal';

/** The lock's full screens are direct children of the body, like the terms. */
const LOCK = ':scope > .lock';
const COVERS = `.sheet-back, .tour, .prompter, .ar-view, ${LOCK}, :scope > .terms-gate`;

/** Whether one of the lock's full-screen covers is up. */
export const covered = (): boolean => !!document.body.querySelector(LOCK);

/** Fires when the last of the lock's full screens has gone. */
export const uncovered = signal();

/** Fires when the app locks, before the lock screen is up. */
export const locking = signal();

/** A page that locks while it is hidden shows its lock screen only when it is visible again. */
let locked = false;
locking.on(() => (locked = true));
uncovered.on(() => (locked = false));

/** Whether the app must neither show data nor send it to another window or device. `uncovered` fires when it may. */
export const hidesData = (): boolean => locked || covered();

/** Resolves as soon as no lock screen is up. Toasts render above the lock, so any that show data must wait for this. */
export const whenUncovered = (): Promise<void> => uncovered.until(() => !covered());

/** Makes the page inert while an overlay is open. Every overlay calls this when it opens and closes. */
export function settleApp(): void {
  const app = document.getElementById('app');
  if (!app) return;
  const { classList } = document.body;
  const inert =
    !!document.body.querySelector(COVERS) ||
    classList.contains('menu-open') ||
    classList.contains('search-open');
  app.inert = inert;
  const skip = document.querySelector<HTMLElement>('a.skip');
  if (skip) skip.inert = inert;
}

/** Makes an overlay start inert and hidden if a lock screen is up. The lock restores it when that screen goes. */
export function underCover<T extends HTMLElement>(element: T): T {
  if (covered()) {
    element.inert = true;
    element.dataset.covered = '';
  }
  return element;
}

/** Runs when both press and release hit the backdrop itself, so that dragging a text selection out doesn't count. */
export function onBackdropClick(back: HTMLElement, operation: () => void): void {
  let beside = false;
  back.addEventListener('pointerdown', event => (beside = event.target === back));
  back.addEventListener('pointerup', event => (beside &&= event.target === back));
  back.addEventListener('click', event => {
    if (beside && event.target === back) operation();
  });
}

/**
 * Keeps an overlay's wheel and touch moves from scrolling the page behind it, which phones would pass them on to.
 * @param scrolling selects the parts of the overlay that scroll
 */
export function holdPageStill(back: HTMLElement, scrolling: string): void {
  const hold = (event: Event, right: number, down: number): void => {
    const box = (event.target as Element).closest(scrolling);
    if (event.cancelable && !(box && canScroll(box, right, down))) event.preventDefault();
  };
  let start = { x: 0, y: 0 };
  const pointOf = ({ touches: [touch] }: TouchEvent) => ({ x: touch?.clientX ?? 0, y: touch?.clientY ?? 0 });
  back.addEventListener('touchstart', event => (start = pointOf(event)), { passive: true });
  back.addEventListener(
    'touchmove',
    event => {
      // Leave pinching and Ctrl+wheel alone: they zoom.
      if (event.touches.length > 1) return;
      const { x, y } = pointOf(event);
      hold(event, start.x - x, start.y - y);
    },
    { passive: false },
  );
  back.addEventListener('wheel', event => event.ctrlKey || hold(event, event.deltaX, event.deltaY), {
    passive: false,
  });
}

/** Whether an element can scroll further in the main direction of a move. */
function canScroll(box: Element, right: number, down: number): boolean {
  const sideways = Math.abs(right) > Math.abs(down);
  const by = sideways ? right : down;
  const at = sideways ? box.scrollLeft : box.scrollTop;
  const most = sideways ? box.scrollWidth - box.clientWidth : box.scrollHeight - box.clientHeight;
  return by > 0 ? at < most - 1 : at > 0;
}
