/** Opens and closes the side menu, and traps the keyboard focus while it is open. */
import { holdPageStill, onBackdropClick, settleApp } from '../core/ui/cover';
import { focusable, keepTabInside } from '../core/ui/sheet';
import { versionLine } from './version-line';

const byId = (id: string): HTMLElement => document.getElementById(id) as HTMLElement;
const back = byId('menuBack');
const panel = byId('menu');

let open = false;
/** Whether the menu is open only for a walkthrough to point at, and isn't interactive. */
let shown = false;

export const isOpen = (): boolean => open;

export function openMenu({ show = false }: { show?: boolean } = {}): void {
  // A sheet or the lock screen may have opened while this module was loading.
  if (open || (byId('app').inert && !show)) return;
  open = true;
  shown = show;
  byId('menuVersion').textContent = versionLine();
  back.classList.toggle('shown', show);
  back.inert = show;
  back.hidden = false;
  panel.scrollTop = 0;
  byId('menuBtn').setAttribute('aria-expanded', 'true');
  document.body.classList.add('menu-open');
  settleApp();
  if (show) return;
  document.addEventListener('keydown', onKey, true);
  // The panel is still sliding in: scrolling to its row would break the slide.
  focusable(panel)
    .find(item => item.matches('.menu-row'))
    ?.focus({ preventScroll: true });
}

export function closeMenu(): void {
  if (!open) return;
  open = false;
  back.hidden = true;
  back.inert = false;
  back.classList.remove('shown');
  byId('menuBtn').setAttribute('aria-expanded', 'false');
  document.body.classList.remove('menu-open');
  document.removeEventListener('keydown', onKey, true);
  settleApp();
  // Focus the menu button even if a sheet opens next, so that the sheet returns the focus there when it closes.
  if (!shown) byId('menuBtn').focus({ preventScroll: true });
}

/** Runs in the capture phase, so that arrow keys don't turn the drum behind the menu. */
function onKey(event: KeyboardEvent): void {
  const { key } = event;
  if (event.altKey || event.ctrlKey || event.metaKey) return;
  if (key === 'Tab') keepTabInside(panel, event);
  else if (key === 'Escape' || key.startsWith('Arrow')) {
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Escape') closeMenu();
    else if (key === 'ArrowDown') step(1);
    else if (key === 'ArrowUp') step(-1);
  }
}

function step(by: 1 | -1): void {
  const items = focusable(panel);
  const at = items.indexOf(document.activeElement as HTMLElement);
  const next = at < 0 && by < 0 ? -1 : (at + by) % items.length;
  items.at(next)?.focus();
}

onBackdropClick(back, closeMenu);
// Close the menu before the row's own handler runs, so that the page is no longer inert.
panel.addEventListener(
  'click',
  event => {
    if ((event.target as Element).closest('.menu-row, #menuClose, button#menuStatus')) closeMenu();
  },
  true,
);

holdPageStill(back, '.menu');
