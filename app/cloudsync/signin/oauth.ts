/** The parts of the OAuth authorisation-code flow with PKCE (RFC 7636) that Dropbox and Microsoft share. */
import { toB64url } from '../../core/base/base64';
import { bytes, sha256 } from '../../core/base/crypto';
import { auth } from '../../core/native';
import { REDIRECT_SIGN_INS, type RedirectSignIn } from '../../core/settings';
import { signIn, type OwnService } from '../registrations';

export async function pkce(): Promise<{ verifier: string; challenge: string }> {
  const verifier = toB64url(bytes(48));
  return { verifier, challenge: toB64url(await sha256(verifier)) };
}

/** Tells `inline/signin-return.js` that a response in the phone's sign-in window belongs to the app. */
const APP_MARK = (): string => (auth.available() ? '~app' : '');

export const newState = (service: RedirectSignIn): string =>
  REDIRECT_SIGN_INS[service].statePrefix + toB64url(bytes(16)) + APP_MARK();

/**
 * The built-in registrations list the app's folder, so it doesn't matter whether the app was opened with or without
 * "index.html". A developer registers the page's own URL, which the storage panel shows.
 */
export const redirectUri = (service: OwnService): string =>
  signIn.usingOwn(service) ? location.origin + location.pathname : new URL('.', location.href).href;

/**
 * Returns the query of a sign-in response for this service, or null if the URL holds none. The response is removed from
 * the history at once, so that neither a reload nor the back button replays it.
 */
export function takeResponse(service: RedirectSignIn): URLSearchParams | null {
  const query = new URLSearchParams(location.search);
  if (!query.get('state')?.startsWith(REDIRECT_SIGN_INS[service].statePrefix)) return null;
  history.replaceState(null, '', location.pathname);
  return query;
}
