/** Opens the search from the top bar, the section bar and the keyboard. The search itself loads on first use. */
import { onApple } from '../../core/platform';
import { iconButton } from '../../core/ui/blocks';
import '../../core/ui/hooks';
import { onUse } from '../../core/ui/load';
import { isSearchShortcut } from './shortcut';

type Panel = typeof import('./panel');

export function startSearch(): void {
  const [app, button] = ['app', 'searchBtn'].map(id => document.getElementById(id));
  if (!app || !button) return;
  let panel: Panel | undefined;
  const get = onUse('the search', () => import('./panel'));
  window.huvoSearch = {
    async open(options) {
      panel = (await get()) ?? panel;
      panel?.openSearch(options);
    },
    close: forget => panel?.closeSearch(forget),
    isOpen: () => panel?.isOpen() ?? false,
  };
  const open = (): void => void window.huvoSearch?.open();

  button.addEventListener('click', open);
  button.setAttribute('aria-keyshortcuts', onApple() ? '/ Meta+K' : '/ Control+K');
  document.addEventListener('keydown', event => {
    if (event.defaultPrevented || event.isComposing || app.inert || !asksForSearch(event)) return;
    event.preventDefault();
    open();
  });
  addToSectionBar(button, open);
}

function asksForSearch(event: KeyboardEvent): boolean {
  if (isSearchShortcut(event)) return true;
  const { key, ctrlKey, metaKey, altKey, target } = event;
  // `:read-write` leaves out check boxes, buttons and the like.
  const typing = target instanceof Element && target.matches(':read-write');
  return key === '/' && !ctrlKey && !metaKey && !altKey && !typing;
}

/** The section bar has its own button while the one in the top bar is scrolled out of view. */
function addToSectionBar(topButton: HTMLElement, open: () => void): void {
  const button = iconButton('⌕', 'Search everything', open, {
    id: 'navSearch',
    class: 'btn ghost icon nav-search',
    title: 'Search everything',
    'aria-haspopup': 'dialog',
    hidden: true,
  });
  document.querySelector('#rolodex .binder')?.append(button);
  new IntersectionObserver(([state]) => {
    if (state) button.hidden = state.isIntersecting;
  }).observe(topButton);
}
