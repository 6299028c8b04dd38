/** Which keys a full-screen prompter and a remote take, and where they put the focus. */
import { covered } from '../core/ui/cover';
import { focusable, sheetOpen } from '../core/ui/sheet';
import { hasModifier, promptKey, wouldReloadPage, type RunPrompterAction } from './keys';

/** Whether a sheet or a walkthrough covers the prompter. */
const behindOthers = (): boolean => sheetOpen() || !!document.querySelector('.tour');

interface KeyHost {
  root: HTMLElement;
  act: RunPrompterAction;
  signal: AbortSignal;
  /** Called when Tab moves the focus. */
  onTab?: () => void;
  /** Closes what Escape has to close before the prompter itself. Returns false if there is nothing. */
  closeFront?: () => boolean;
}

/** Handles the keys of a full-screen prompter or remote, ahead of everything else on the page. */
export function handlePrompterKeys({ root, act, signal, onTab, closeFront }: KeyHost): void {
  const onKey = (event: KeyboardEvent): void => {
    if (!keyFor(event, root)) return;
    if (event.key === 'Tab') {
      onTab?.();
      return trapTab(event, root);
    }
    const closed = event.key === 'Escape' && closeFront?.();
    if (!closed && !promptKey(event, act) && !wouldReloadPage(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', onKey, { capture: true, signal });
}

/** Whether a key is meant for the prompter, and not for what covers it or for the focused control. */
function keyFor(event: KeyboardEvent, root: HTMLElement): boolean {
  if (!root.isConnected || covered() || behindOthers() || hasModifier(event) || event.isComposing)
    return false;
  const focused = document.activeElement;
  if (focused?.matches('input, select, textarea, [contenteditable]')) return event.key === 'Escape';
  return !(/^( |Enter)$/.test(event.key) && focused?.matches('button, summary'));
}

/** Moves the focus to the next control, or with Shift to the previous one, and keeps it inside. */
function trapTab(event: KeyboardEvent, root: HTMLElement): void {
  const items = focusable(root).filter(element => !element.closest('[inert]'));
  if (!items.length) return;
  event.preventDefault();
  const at = items.indexOf(document.activeElement as HTMLElement);
  const next = event.shiftKey ? (at < 0 ? -1 : at - 1) : at + 1;
  items.at(next % items.length)?.focus();
}

/**
 * Returns the focus from a clicked button to the prompter. A clicker's Space then plays, instead of pressing the button
 * again.
 */
export function giveBackFocus(root: HTMLElement): void {
  setTimeout(() => {
    if (root.isConnected && !behindOthers()) root.focus({ preventScroll: true });
  });
}

/** Gives back the focus after each click by pointer. A button that was pressed by key keeps it. */
export const giveBackFocusAfterClicks = (root: HTMLElement): void =>
  root.addEventListener('click', ({ detail, target }) => {
    if (detail && (target as Element).closest('button')) giveBackFocus(root);
  });
