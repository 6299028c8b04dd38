/** The side menu: opens and closes the panel that stands in the page, and keeps the keyboard inside while it is open. */
import { onTapBeside, settleApp } from '../core/ui/cover';
import { focusable, keepTabInside } from '../core/ui/sheet';
import { versionLine } from './version-line';

const byId = (id: string): HTMLElement => document.getElementById(id) as HTMLElement;
const back = byId('menuBack');
const panel = byId('menu');

let open = false;
/** Open only for a walkthrough to point at: to look at, not to use. */
let shown = false;

export const isOpen = (): boolean => open;

export function openMenu({ show = false }: { show?: boolean } = {}): void {
  // A sheet or the lock may have come up while this module was on its way.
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
  // Also where a sheet follows: it gives the focus back to where it found it.
  if (!shown) byId('menuBtn').focus({ preventScroll: true });
}

/** Heard before the page hears it, so that no key turns the section drum behind. */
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

onTapBeside(back, closeMenu);
// First of all, so that what a row opens finds the page in reach, and the focus on the menu button.
panel.addEventListener(
  'click',
  event => {
    if ((event.target as Element).closest('.menu-row, #menuClose, button#menuStatus')) closeMenu();
  },
  true,
);

/** Whether the panel can still scroll that way. */
const hasMore = (down: number): boolean =>
  down > 0 ? panel.scrollTop < panel.scrollHeight - panel.clientHeight - 1 : panel.scrollTop > 0;

/** The page behind never scrolls, also where a phone lets it: a movement that the panel has no use for ends here. */
function holdStill(event: Event, down: number): void {
  if (event.cancelable && (event.target === back || !hasMore(down))) event.preventDefault();
}

let touchedAt = 0;
back.addEventListener('touchstart', event => (touchedAt = event.touches[0]?.clientY ?? 0), { passive: true });
back.addEventListener(
  'touchmove',
  event => {
    // Two fingers zoom, as does the wheel with Control.
    if (event.touches.length === 1) holdStill(event, touchedAt - (event.touches[0]?.clientY ?? 0));
  },
  { passive: false },
);
back.addEventListener('wheel', event => event.ctrlKey || holdStill(event, event.deltaY), { passive: false });
