/** The store has no UI. It reports failures here, and the shell shows them. */
import type { WriteRefusal } from './disk';

interface StoreFailure {
  /** "gone": the record was deleted meanwhile. "unsaved": localStorage refused the write. */
  code: 'gone' | 'unsaved';
  /** The finished sentence for the user. */
  message: string;
}

export const UNSAVED: Record<WriteRefusal, string> = {
  full: 'Not enough storage to save your last change: free some space, or erase old logs and bookings. Until then, changes may be gone when Zarn is closed.',
  blocked:
    'This browser is not letting Zarn store anything, so your last change is not saved. Changes may be gone when Zarn is closed.',
};

export const RESTORE_REFUSED: Record<WriteRefusal, string> = {
  full: 'Not enough storage on this device for that data. Nothing was changed.',
  blocked: 'This browser is not letting Zarn store anything. Nothing was changed.',
};

const MINUTE = 60_000;
let unsavedReportedAt = 0;

const listeners = new Set<(failure: StoreFailure) => void>();

/** @returns a function that removes the listener */
export function onStoreFailure(listener: (failure: StoreFailure) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function reportFailure(failure: StoreFailure): void {
  for (const listener of listeners) listener(failure);
}

/** Reports a refused write at most once a minute. In between, the menu's status shows it. */
export function reportUnsaved(refusal: WriteRefusal): void {
  if (Date.now() - unsavedReportedAt < MINUTE) return;
  unsavedReportedAt = Date.now();
  reportFailure({ code: 'unsaved', message: UNSAVED[refusal] });
}
