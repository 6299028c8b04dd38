/** What lies over the page, and keeping the page under it out of reach. */

/** The lock's full-screen covers, and the terms, stand directly in the body. */
const LOCK = ':scope > .lock';
const COVERS = `.sheet-back, .tour, .prompter, .ar-view, ${LOCK}, :scope > .terms-gate`;

/** Whether one of the lock's full-screen covers is up. */
export const covered = (): boolean => !!document.body.querySelector(LOCK);

/** Makes the page reachable or not, from what is over it now. Whatever covers the page calls it as it comes and goes. */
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

/** Something put up while a full-screen cover is on the page starts out of reach; the cover's way out gives it back. */
export function underCover<T extends HTMLElement>(element: T): T {
  if (covered()) {
    element.inert = true;
    element.dataset.covered = '';
  }
  return element;
}

/** Runs when a whole tap, its press and its release, is beside what a backdrop holds: a text selected out of it is no tap. */
export function onTapBeside(back: HTMLElement, operation: () => void): void {
  let beside = false;
  back.addEventListener('pointerdown', event => (beside = event.target === back));
  back.addEventListener('pointerup', event => (beside &&= event.target === back));
  back.addEventListener('click', event => {
    if (beside && event.target === back) operation();
  });
}
