/** The store has no UI. It reports failures here, and the shell shows them. */

export interface StoreFailure {
  /** "gone": the record was deleted meanwhile. "unsaved": localStorage refused the write. */
  code: 'gone' | 'unsaved';
  /** The finished sentence for the user. */
  message: string;
}

const listeners = new Set<(failure: StoreFailure) => void>();

/** @returns a function that removes the listener */
export function onStoreFailure(listener: (failure: StoreFailure) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function reportFailure(failure: StoreFailure): void {
  for (const listener of listeners) listener(failure);
}
