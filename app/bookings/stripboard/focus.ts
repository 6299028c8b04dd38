/**
 * Where the keyboard is on the board. Every change draws the page again, and may take away the control that had the
 * focus: it then goes on from the one remembered here.
 */
import type { Booking } from '../../core/store/model';
import { boardOf } from '../board';
import { current } from './board-changes';

/**
 * The focus key of a control: "h" and an item's id for its handle, "b" for the item itself, "x" for a day's ✕, or the
 * name of a tool.
 */
let remembered = '';
let moves = false;
let follows = false;

export const forgetFocus = (): void => void (remembered = '');

/** Once the page is drawn again, the focus goes to this control. With `follow`, the page scrolls along. */
export function focusNext(key: string, { follow = false } = {}): void {
  remembered = key;
  moves = true;
  follows = follow;
}

/** For an item about to go: the focus goes to the one after it, or before it. */
export function focusNeighbour(booking: Booking, id: string): void {
  const { list } = boardOf(current(booking));
  const at = list.findIndex(item => item.id === id);
  const next = list[at + 1] ?? list[at - 1];
  focusNext(next ? `h${next.id}` : 'add');
}

/** Hears where the focus goes in a page. */
export function watchFocus(page: HTMLElement): void {
  page.addEventListener('focusin', ({ target }) => {
    remembered = (target as HTMLElement).closest<HTMLElement>('[data-fk]')?.dataset.fk ?? '';
  });
}

/** Once the page is drawn: where nothing has the focus any more, it goes on from what is remembered. */
export function restoreFocus(page: HTMLElement): void {
  const [key, moved, follow] = [remembered, moves, follows];
  moves = follows = false;
  queueMicrotask(() => {
    const at = document.activeElement ?? document.body;
    if (at !== document.body && !(moved && page.contains(at))) return;
    const control = key && page.querySelector<HTMLElement>(`[data-fk="${CSS.escape(key)}"]`);
    if (!control) return;
    control.focus({ preventScroll: true });
    // By keyboard, nobody is to look for it. A finger that adds scenes one after another stays at the button for the next.
    if (follow || (moved && control.matches(':focus-visible')))
      control.closest('li')?.scrollIntoView({ block: 'nearest' });
  });
}
