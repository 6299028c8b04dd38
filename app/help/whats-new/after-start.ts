/** Opens the what's-new notes by themselves, once after a large update. */
import { lsGet, lsSet, tabGet } from '../../core/store/device';
import { PARKED_LINK_KEY } from '../../sharing/receive/parked';
import { RELEASE_NOTES } from './notes';

/** Holds the newest release whose notes this device has seen. */
const SEEN = 'huvo-news';

/** @param first whether the set-up walkthrough was never seen here, so that everything is new */
export async function afterStart({ first }: { first: boolean }): Promise<void> {
  const seen = lsGet(SEEN);
  if (seen === RELEASE_NOTES.release) return;
  const isUpdate = !first && seen !== null;
  // Try again at the next start.
  if (isUpdate && isBusy()) return;
  // Where storage is blocked, the notes would open at every start.
  if (lsSet(SEEN, RELEASE_NOTES.release) && isUpdate) (await import('./sheet')).openReleaseNotes();
}

/** Whether anything covers the page, a shared link is about to, or the user is typing. */
const isBusy = (): boolean =>
  !!document.getElementById('app')?.inert ||
  tabGet(PARKED_LINK_KEY) !== null ||
  !!document.activeElement?.matches('input, select, textarea, [contenteditable]');
