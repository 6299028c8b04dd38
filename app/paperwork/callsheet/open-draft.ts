/**
 * Holds the call sheet draft that is open in this window, and saves it when the app is hidden or left. This module loads
 * at start; the editor itself loads with the call sheet page.
 */
import { touch } from '../../core/store/database';
import type { Editor } from './editor';

let editor: Editor | null = null;

export const openEditor = (): Editor | null => editor;

export const setOpenEditor = (next: Editor | null): void => void (editor = next);

export const isEditing = (bookingId?: string): boolean =>
  !!editor && (!bookingId || editor.bookingId === bookingId);

/** Saves the open draft as a new version and closes the editor. Returns whether the draft had changes. */
export const commitDraft = (): boolean => editor?.commit() ?? false;

/** Saves the open draft without a toast and leaves the editor open. */
export const saveDraftNow = (): void => editor?.saveInBackground();

/**
 * Listens in the capture phase, to save before the lock seals the store on the same events. Both are needed: a phone can
 * end a page in the background without firing `pagehide`.
 */
export function saveDraftOnLeaving(): void {
  addEventListener('visibilitychange', () => document.hidden && saveDraftNow(), { capture: true });
  addEventListener(
    'pagehide',
    () => {
      if (!editor) return;
      commitDraft();
      // The page can return from the back-forward cache, and must not show the inputs of a closed editor then.
      touch();
    },
    { capture: true },
  );
}
