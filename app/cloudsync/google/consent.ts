/** Asks the user for a Google token, in the way each host needs. Unlike the other sign-ins, it never leaves the page. */
import type { GoogleSignInRequest, GoogleSignInResponse } from '../../core/desktop-shell';
import { auth } from '../../core/native';
import { toast } from '../../core/ui/messages';
import { AWAY, replaced } from '../signin/errors';
import { cameBack, desktopAway } from '../signin/open';
import { hasGIS, loadGIS, openGooglePopup } from './library';

type GoogleGrant = GoogleSignInResponse & { access_token: string };

const FAILED = 'Google sign-in did not work. Tap again to retry.';

const GOOGLE_ERR = new Map([
  ['address_taken', AWAY],
  ['access_denied', 'Google sign-in was cancelled'],
  ['popup_closed', 'The Google window was closed before signing in'],
  ['popup_failed_to_open', 'The Google window was blocked. Allow pop-ups for Zarn and tap again'],
  ['timed_out', 'The Google sign-in in your web browser wasn’t finished. Tap Connect to try again.'],
  ['failed', FAILED],
]);

export async function askGoogle(request: GoogleSignInRequest): Promise<GoogleGrant> {
  const response = (await askInHost(request)) ?? {};
  const { error, access_token } = response;
  if (error === 'replaced') throw replaced();
  if (error) throw new Error(GOOGLE_ERR.get(error) ?? (response.error_description || error));
  if (!access_token) throw new Error(FAILED);
  return { ...response, access_token };
}

async function askInHost(request: GoogleSignInRequest): Promise<GoogleSignInResponse | null | undefined> {
  const desktop = globalThis.zarnDesktop;
  if (desktop?.googleSignIn) {
    if (desktopAway()) throw new Error(AWAY);
    toast('Carry on in your web browser: sign in to Google there, then come back to Zarn.');
    return desktop.googleSignIn(request);
  }
  return auth.available() ? askOnPhone(request) : askInPopup(request);
}

/** Google refuses to sign in inside an app's web view, so a page of our own asks in the phone's sign-in window. */
async function askOnPhone({ client, scope, hint }: GoogleSignInRequest): Promise<GoogleSignInResponse> {
  const url = new URL(`signin-google.html?${new URLSearchParams({ client, scope })}`, location.href);
  // The address goes in the fragment, which never reaches a server's log.
  if (hint) url.hash = `hint=${encodeURIComponent(hint)}`;
  return Object.fromEntries(new URL(await cameBack(url.href)).searchParams);
}

async function askInPopup(request: GoogleSignInRequest): Promise<GoogleSignInResponse> {
  if (!hasGIS()) await loadGIS();
  const result = await openGooglePopup(request);
  if ('response' in result) return result.response;
  throw new Error(GOOGLE_ERR.get(result.failure) ?? (result.failure || 'Google sign-in blocked'));
}
