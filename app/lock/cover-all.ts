/**
 * Makes everything except one full screen unreachable, and restores it afterwards. Screens can overlap (the lock screen
 * over the PIN set-up) and can close in any order, so the page is restored only when the last one has gone.
 */
import { h, type Attributes, type Child } from '../core/base/element';
import { settleApp, underCover } from '../core/ui/cover';

/** The open screens, topmost last. */
const screens: HTMLElement[] = [];
let restorePage: (() => void) | undefined;

/** The frame that all of the lock's screens share. */
export const fullScreen = (attributes: Attributes, card: HTMLElement): HTMLElement =>
  h('div', { class: 'lock', role: 'dialog', 'aria-modal': true, ...attributes }, card);

export const wordMark = (): Child => h('p', { class: 'lock-mark' }, 'ZARN');

/** Call with the screen already in the body. Returns the undo, to be called after removing the screen. */
export function coverAll(screen: HTMLElement): () => void {
  const focused = document.activeElement;
  if (!screens.length) restorePage = coverPage(screen);
  for (const below of screens) below.inert = true;
  screens.push(screen);

  return () => {
    if (!screens.includes(screen)) return;
    const wasTop = screens.at(-1) === screen;
    screens.splice(screens.indexOf(screen), 1);
    const top = screens.at(-1);
    if (top) top.inert = false;
    else restorePage?.();
    // The page root is excluded because it may have been rendered again. The caller focuses the main region instead.
    if (wasTop && focused instanceof HTMLElement && focused !== document.body && !focused.closest('#app'))
      focused.focus({ preventScroll: true });
  };
}

/** Has no effect while a sheet keeps the page root inert, so the focus then stays where `coverAll` restored it. */
export const focusPage = (): void => document.getElementById('page')?.focus({ preventScroll: true });

function coverPage(screen: HTMLElement): () => void {
  const all = (selector: string): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(selector)];
  const wasInert = new Map(all('body > *').flatMap(el => (el === screen ? [] : [[el, el.inert] as const])));
  for (const element of wasInert.keys()) element.inert = true;
  const app = document.getElementById('app');
  app?.setAttribute('aria-hidden', 'true');
  for (const back of all('.sheet-back')) back.classList.add('behind-lock');

  // Catches overlays that open under the lock without calling underCover themselves.
  const added = new MutationObserver(changes => {
    for (const node of changes.flatMap(change => [...change.addedNodes]))
      if (node instanceof HTMLElement && !node.inert && !node.matches('.lock, .toast')) underCover(node);
  });
  added.observe(document.body, { childList: true });

  return () => {
    added.disconnect();
    for (const [element, inert] of wasInert) element.inert = inert;
    // A walkthrough shows the menu or the search for display only.
    for (const shown of all('#menuBack.shown, #searchBack.shown')) shown.inert = true;
    for (const overlay of all('[data-covered]')) {
      overlay.inert = false;
      delete overlay.dataset.covered;
    }
    settleApp();
    app?.removeAttribute('aria-hidden');
    for (const back of all('.behind-lock')) back.classList.remove('behind-lock');
  };
}
