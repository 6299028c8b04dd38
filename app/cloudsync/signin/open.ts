/** Opens a service's sign-in page in the way each host needs: the browser, the desktop shell or the phone shell. */
import { auth } from '../../core/native';
import { DESKTOP_PORT } from '../../core/settings';
import { pageLocation } from '../../core/store/device';
import { abortError } from '../adapter';
import { AWAY, CLOSED } from './errors';

/** "browser": the sign-in continues in the user's web browser. "page": this page is navigating away. */
export type SignInRoute = 'browser' | 'page';

/** Whether the desktop shell fell back to another port. The services would redirect to the usual one. */
export const desktopAway = (): boolean =>
  !!globalThis.zarnDesktop && pageLocation.port() !== '' && Number(pageLocation.port()) !== DESKTOP_PORT;

/** Whichever route it takes, the service's response arrives in the URL of a fresh start of the app. */
export async function openSignIn(url: string): Promise<SignInRoute> {
  if (desktopAway()) throw new Error(AWAY);
  const desktop = globalThis.zarnDesktop;
  if (desktop?.openSignIn) {
    if (!(await desktop.openSignIn(url))) throw new Error(AWAY);
    return 'browser';
  }
  pageLocation.goTo(auth.available() ? await cameBack(url) : url);
  return 'page';
}

/** Runs the phone's sign-in window, and returns the app's own URL with the query that the window ended on. */
export async function cameBack(url: string): Promise<string> {
  const ended = await auth.start(url);
  if (!ended) throw abortError(CLOSED);
  const query = ended.includes('?') ? ended.slice(ended.indexOf('?')) : '';
  return location.origin + location.pathname + query;
}
