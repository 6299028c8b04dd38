/** Routes arrow keys to the focused input, a list of choices, or the section drum. */
import { sheetOpen } from '../core/ui/sheet';

const STEPS = new Map([
  ['ArrowRight', 1],
  ['ArrowDown', 1],
  ['ArrowLeft', -1],
  ['ArrowUp', -1],
]);

/** Inputs that handle arrow keys themselves. */
const BOXES =
  'input:not([type=checkbox], [type=button], [type=submit], [type=reset], [type=file], [type=color]), textarea, select';
const CHOICES = '[role=tab], [role=radio], [role=option], [role=slider]';

/** Turns the drum on arrow keys that nothing else handles. */
export function turnByArrowKeys(bar: HTMLElement, turn: (by: number) => void): void {
  document.addEventListener('keydown', event => {
    const by = STEPS.get(event.key);
    // Leave arrow keys with a modifier to the browser.
    if (!by || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey)
      return;
    const target = event.target instanceof HTMLElement ? event.target : document.body;
    if (target.matches(BOXES) || target.isContentEditable) return;

    const choice = target.closest<HTMLElement>(CHOICES);
    if (choice && !bar.contains(choice)) {
      if (focusNext(choice, by)) event.preventDefault();
    } else if (!sheetOpen() && !bar.closest('[inert]')) turn(by);
  });
}

const canFocus = (item: HTMLElement): boolean =>
  !item.matches(':disabled, [aria-disabled=true]') && item.getClientRects().length > 0;

/** Moves the focus to the next or previous item of a tab or radio list, wrapping at the ends. */
function focusNext(item: HTMLElement, by: number): boolean {
  const list = item.closest('[role=tablist], [role=radiogroup]');
  if (!list) return false;
  const items = [...list.querySelectorAll<HTMLElement>(`[role=${item.getAttribute('role')}]`)].filter(
    canFocus,
  );
  items.at((items.indexOf(item) + by) % items.length)?.focus();
  return true;
}
