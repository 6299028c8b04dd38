/** Keeps the last import so that it can be undone until the app is closed, and shows the bar that offers it. */
import { h } from '../../../core/base/element';
import { button, iconButton } from '../../../core/ui/components';
import { announce, keepToastsClear, toast } from '../../../core/ui/messages';
import { undoGearImport } from './apply';
import type { ImportOutcome } from './carry';
import './undo-bar.css';
import { outcomeSummary, undoneSentence } from './wording';

interface LastImport {
  outcome: ImportOutcome;
  /** Where the list came from: a file's name, or "a shared link". */
  name: string;
}

const BAR_STAYS = 20_000;
const BAR_LOOKS_AGAIN = 4000;

let last: LastImport | null = null;
let bar: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

export const lastImport = (): LastImport | null => last;

/** Returns the Undo button for the caller to focus, or null when the import changed nothing. */
export function offerUndo(outcome: ImportOutcome, name: string): HTMLButtonElement | null {
  closeBar();
  const changed = outcome.added.length + outcome.updated.length + outcome.kits.length > 0;
  last = changed ? { outcome, name: name || 'a list' } : null;
  if (!last) return null;

  const summary = outcomeSummary(outcome);
  const undo = button('Undo', undoLast, 'small');
  bar = h(
    'div',
    { class: 'page-bar undo-bar', role: 'group', 'aria-label': 'Import finished' },
    h('span', null, summary),
    undo,
    iconButton('✕', 'Dismiss', closeBar),
  );
  document.body.append(bar);
  keepToastsClear();
  timer = setTimeout(timeUp, BAR_STAYS);
  announce(`${summary}. Undo is offered for a short while, and under Import… until Zarn is closed.`);
  return undo;
}

/** Returns false when there is no import to undo. */
export function undoLast(): boolean {
  if (!last) return false;
  const undone = undoGearImport(last.outcome);
  last = null;
  closeBar();
  toast(undoneSentence(undone));
  return true;
}

function timeUp(): void {
  // Don't take the button away from a user who is about to press it.
  if (bar?.contains(document.activeElement)) {
    timer = setTimeout(timeUp, BAR_LOOKS_AGAIN);
    return;
  }
  closeBar();
  if (last) toast('Undo is still under Import… until Zarn is closed');
}

function closeBar(): void {
  clearTimeout(timer);
  const hadFocus = bar?.contains(document.activeElement);
  bar?.remove();
  bar = null;
  if (hadFocus)
    document.querySelector<HTMLElement>('[data-fk="gear-import"]')?.focus({ preventScroll: true });
}
