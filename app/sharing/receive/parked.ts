/**
 * Keeps a link from the address (`#add=…`) until it can be shown. It waits in sessionStorage, so that it survives the lock
 * screen, a reload and a sign-in redirect. This file is part of the first screen.
 */
import { tabGet, tabSet } from '../../core/store/device';
import '../../core/ui/hooks';
import { couldNotLoad } from '../../core/ui/load';
import { toast } from '../../core/ui/messages';

export const PARKED_LINK_KEY = 'zarn-add';
export const NOT_OPENED = 'The shared link could not be opened. Check the connection and try again.';

/** Returns the shared link in the address bar, if there is one. */
export const linkInAddress = (): string | undefined => /^#add=(.+)/.exec(location.hash)?.[1];

/** Moves the link out of the address bar and the history. Returns false if the address has none. */
export function parkAdd(): boolean {
  const link = linkInAddress();
  if (!link) return false;
  window.__zarnAdd = tabSet(PARKED_LINK_KEY, link) ? undefined : link;
  history.replaceState(null, '', location.pathname + location.search);
  return true;
}

export function showAdd(): void {
  const link = window.__zarnAdd ?? tabGet(PARKED_LINK_KEY);
  window.__zarnAdd = undefined;
  if (link) import('./share-add').then(({ arrived }) => arrived(link)).catch(notOpened);
}

export function notOpened(error: unknown): void {
  console.error(error);
  toast(couldNotLoad('the shared link', NOT_OPENED));
}
