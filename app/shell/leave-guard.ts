import { subscribe, unsavedReason } from '../core/store/database';

function confirmLeaving(event: BeforeUnloadEvent): void {
  if (unsavedReason()) event.preventDefault();
}

/** Makes the browser ask before leaving while changes exist only in memory. */
export function guardUnsaved(): void {
  // Firefox keeps a page with a `beforeunload` listener out of its back/forward cache, so listen only when needed.
  subscribe(() => {
    if (unsavedReason()) addEventListener('beforeunload', confirmLeaving);
    else removeEventListener('beforeunload', confirmLeaving);
  });
}
