/** Makes the browser ask before it leaves the page, for as long as something there isn't saved. */
import { subscribe, unsavedReason } from '../store/database';
import { pageLocation } from '../store/device';

const unsaved = new Set<unknown>();

function confirmLeaving(event: BeforeUnloadEvent): void {
  // Before the app itself reloads, it has asked the user or erased what was unsaved.
  if (!pageLocation.isReloading) event.preventDefault();
}

/** @param what identifies what would be lost, such as an open form */
export function guardLeaving(what: unknown, isUnsaved: boolean): void {
  if (isUnsaved) unsaved.add(what);
  else unsaved.delete(what);
  // Firefox keeps a page with a `beforeunload` listener out of its back/forward cache, so listen only when needed.
  if (unsaved.size) addEventListener('beforeunload', confirmLeaving);
  else removeEventListener('beforeunload', confirmLeaving);
}

/** Guards changes that exist only in memory because the browser refused to store them. */
export const guardRefusedChanges = (): unknown =>
  subscribe(() => guardLeaving('refused changes', !!unsavedReason()));
