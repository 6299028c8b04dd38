/**
 * The script of `signin-google.html`. The phone shell opens that page in the phone's sign-in window, because Google
 * refuses to sign in inside an app's web view. The page gets a token and hands it to the app at `zarn://signin`.
 */
import type { GoogleSignInRequest, GoogleSignInResponse } from '../../core/desktop-shell';
import { GOOGLE_SIGN_IN } from '../../core/settings';
import { tabSet, tabTake } from '../../core/store/device';
import { hasGIS, loadGIS, openGooglePopup } from './library';

const STATE = 'zarn-google-state';

/** The pop-up failures that the user can work around here. Any other one goes back to the app. */
const POPUP_FAILURES = new Map([
  ['popup_closed', 'The Google window was closed before signing in. Try again, or sign in the other way.'],
  ['popup_failed_to_open', 'Google’s window could not open here. Sign in the other way.'],
]);

const line = document.getElementById('t') as HTMLElement;
const go = document.getElementById('go') as HTMLButtonElement;
const alt = document.getElementById('alt') as HTMLElement;
const other = document.getElementById('other') as HTMLButtonElement;

function start(): void {
  const query = new URLSearchParams(location.search);
  const fragment = new URLSearchParams(location.hash.slice(1));
  const isRedirect = fragment.has('state');
  const request = {
    client: query.get('client') ?? '',
    scope: query.get('scope') ?? '',
    hint: isRedirect ? '' : (fragment.get('hint') ?? ''),
  };
  // The fragment holds the user's address or a token. Neither should stay in the history.
  if (isRedirect || request.hint) history.replaceState(null, '', location.pathname + location.search);

  if (isRedirect && tabTake(STATE) === fragment.get('state')) {
    handOver(Object.fromEntries(fragment), request.scope);
  } else if (!request.client || !request.scope) {
    line.textContent =
      'The Zarn app opens this page when you connect Google Drive or Google Calendar; on its own it does nothing.';
    go.hidden = true;
  } else {
    preload();
    go.addEventListener('click', () => void signInByPopup(request));
    other.addEventListener('click', () => signInByRedirect(request));
    go.disabled = false;
  }
}

function preload(): void {
  // A failure is reported at the next tap.
  loadGIS().catch(() => {});
}

async function signInByPopup(request: GoogleSignInRequest): Promise<void> {
  go.disabled = true;
  if (!hasGIS()) {
    preload();
    return fail(
      'Google’s sign-in did not load. Check the connection and try again, or sign in the other way.',
    );
  }
  const result = await openGooglePopup(request);
  if ('response' in result) return handOver(result.response, request.scope);
  const message = POPUP_FAILURES.get(result.failure);
  if (message) fail(message);
  else handOver({ error: result.failure }, request.scope);
}

/** OAuth's implicit flow. Google redirects back to this page with its response in the fragment. */
function signInByRedirect({ client, scope, hint }: GoogleSignInRequest): void {
  const random = crypto.getRandomValues(new Uint8Array(16));
  const state = `zarng-${Array.from(random, byte => byte.toString(16).padStart(2, '0')).join('')}`;
  tabSet(STATE, state);
  const query = new URLSearchParams({
    client_id: client,
    redirect_uri: location.origin + location.pathname,
    response_type: 'token',
    scope,
    include_granted_scopes: 'true',
    state,
    prompt: '',
    ...(hint && { login_hint: hint }),
  });
  location.assign(`${GOOGLE_SIGN_IN}/o/oauth2/v2/auth?${query}`);
}

function fail(message: string): void {
  alt.hidden = false;
  line.textContent = message;
  go.disabled = false;
}

function handOver(
  { access_token, expires_in, scope, error }: GoogleSignInResponse,
  askedScope: string,
): void {
  const fields: Record<string, string> =
    access_token && !error
      ? { access_token, expires_in: String(expires_in || 3600), scope: scope || askedScope }
      : { error: error || 'failed' };
  const url = `zarn://signin?${new URLSearchParams({ google: '1', ...fields })}`;
  const hook = (window as { __zarnSignin?: (url: string) => void }).__zarnSignin;
  if (hook) hook(url);
  else location.replace(url);
}

start();
