/**
 * Text that was typed into an add row but not added yet. It survives re-renders and section changes. If its record is
 * deleted first, the user gets the text back in a card.
 */
import { byId, isSealed, subscribe } from '../store/database';
import type { ListName } from '../store/model';
import { holdDraft } from './held-drafts';
import { keepLostText } from './lost-text';

interface Draft {
  text: string;
  /** The record that the text will be added to. */
  record: readonly [list: ListName, id: string];
  /** The input's accessible name. */
  label: string;
}

/** By the input's focus key. */
const drafts = new Map<string, Draft>();

export const draftText = (key: string): string => drafts.get(key)?.text ?? '';

export function keepDraft(key: string, draft: Draft): void {
  const isHeld = !!draft.text.trim();
  if (isHeld) drafts.set(key, draft);
  else drafts.delete(key);
  holdDraft(key, isHeld);
}

function giveBackLost(): void {
  if (isSealed()) return;
  const focused = (document.activeElement as HTMLElement | null)?.dataset.fk;
  for (const [key, draft] of drafts) {
    // The user is still typing. The next re-render removes the input, and then calls this again.
    if (byId(...draft.record) || focused === key) continue;
    keepDraft(key, { ...draft, text: '' });
    keepLostText(draft.text, draft.label);
  }
}

/** Waits for the re-render that a deletion causes, so that the focus can go on to the card. */
export const checkDrafts = (): void => {
  if (drafts.size) setTimeout(giveBackLost);
};
subscribe(checkDrafts);
