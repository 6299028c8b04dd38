/** Dropbox's sign-in. It asks for offline access, so a refresh token keeps the link alive without asking again. */
import { joinWithDots } from '../../core/base/text';
import { isObject } from '../../core/base/value';
import { DROPBOX_API, DROPBOX_WEB } from '../../core/settings';
import { lsGet, lsJson, lsSet } from '../../core/store/device';
import { setWho } from '../account';
import { permissionError, StorageError } from '../adapter';
import { settings } from '../registrations';
import { NOT_SAVED, notOn, STALE } from '../signin/errors';
import { asObject, asText, fetchJson, postForm, withToken, type JsonResponse } from '../signin/http';
import { newState, pkce, redirectUri, takeResponse } from '../signin/oauth';
import { openSignIn, type SignInRoute } from '../signin/open';
import { expiryOf } from '../signin/tokens';

interface DropboxSignIn {
  refresh: string;
  access: string;
  /** When to stop using `access`, in epoch ms. */
  exp: number;
  /** The app key that the sign-in was made with. Older sign-ins lack it. */
  client?: string;
}

const TOKEN = 'huvo-dbx-token';
const CLIENT = 'huvo-dbx-client';
const STATE = 'huvo-dbx-state';
const VERIFIER = 'huvo-dbx-verifier';
const REDIRECT = 'huvo-dbx-redirect';

const CANCELLED = 'Dropbox sign-in was cancelled. Tap Connect when you’re ready to try again.';
const UNFINISHED = 'Dropbox sign-in didn’t finish. Tap Connect to try again.';

/** Starts a sign-in. `dropboxFinish` completes it at the next start of the app. */
export async function dropboxBegin(): Promise<SignInRoute> {
  const client = settings.dropboxKey();
  if (!client) throw notOn('Dropbox');
  const redirect = redirectUri('dropbox');
  const { verifier, challenge } = await pkce();
  const state = newState('dropbox');
  const saved =
    lsSet(REDIRECT, redirect) && lsSet(VERIFIER, verifier) && lsSet(STATE, state) && lsSet(CLIENT, client);
  if (!saved) throw new Error(NOT_SAVED);
  const query = new URLSearchParams({
    client_id: client,
    response_type: 'code',
    code_challenge: challenge,
    code_challenge_method: 'S256',
    token_access_type: 'offline',
    redirect_uri: redirect,
    state,
  });
  return openSignIn(`${DROPBOX_WEB}/oauth2/authorize?${query}`);
}

/** Completes a sign-in from the page's URL. Returns false if the URL holds no response from Dropbox. */
export async function dropboxFinish(): Promise<boolean> {
  const query = takeResponse('dropbox');
  if (!query) return false;
  const expected = lsGet(STATE);
  lsSet(STATE, null);
  if (query.get('state') !== expected) throw new Error(STALE('Dropbox'));
  const code = query.get('code');
  if (!code) throw new Error(query.get('error') === 'access_denied' ? CANCELLED : UNFINISHED);

  const client = currentClient();
  const { ok, body } = await requestToken({
    code,
    grant_type: 'authorization_code',
    client_id: client,
    code_verifier: lsGet(VERIFIER) ?? '',
    redirect_uri: lsGet(REDIRECT) ?? redirectUri('dropbox'),
  });
  const access = asText(body.access_token);
  if (!ok || !access) throw new Error(UNFINISHED);
  lsSet(VERIFIER, null);
  lsSet(REDIRECT, null);
  if (!save({ refresh: asText(body.refresh_token), access, exp: expiryOf(body.expires_in), client }))
    throw new Error(NOT_SAVED);
  // The account's name is only for display, so the link doesn't wait for it or depend on it.
  dropboxWho().catch(() => {});
  return true;
}

/** Returns a usable access token, refreshing the stored one if it has expired. */
export async function dropboxToken(): Promise<string> {
  const signIn = load();
  if (!signIn) throw new Error('Not signed in to Dropbox');
  if (signIn.exp > Date.now()) return signIn.access;

  const { ok, status, body } = await requestToken({
    grant_type: 'refresh_token',
    refresh_token: signIn.refresh,
    client_id: signIn.client || currentClient(),
  });
  // The user may have disconnected or signed in again during the request. That newer state must stay.
  const isCurrent = load()?.refresh === signIn.refresh;
  if (status === 400 || status === 401) {
    if (isCurrent) lsSet(TOKEN, null);
    throw permissionError('Dropbox wants you to sign in again');
  }
  const access = asText(body.access_token);
  if (!ok || !access) throw new StorageError('wait', `Dropbox is not answering just now (${status})`);
  if (isCurrent) save({ ...signIn, access, exp: expiryOf(body.expires_in) });
  return access;
}

/** Makes the next `dropboxToken` refresh, after Dropbox rejected this access token. */
export function expireDropboxToken(access: string): void {
  const signIn = load();
  if (signIn?.access === access) save({ ...signIn, exp: 0 });
}

/** Fetches, stores and returns the account line. Returns an empty string if Dropbox refuses. */
async function dropboxWho(): Promise<string> {
  const request = withToken(await dropboxToken(), { method: 'POST' });
  const { ok, body: account } = await fetchJson(`${DROPBOX_API}/2/users/get_current_account`, request);
  if (!ok) return '';
  const line = joinWithDots(asText(asObject(account.name).display_name), asText(account.email));
  if (hasDropboxSignIn()) setWho(line);
  return line;
}

export const hasDropboxSignIn = (): boolean => load() !== null;

export function dropboxSignOut(): void {
  lsSet(TOKEN, null);
  lsSet(CLIENT, null);
  setWho('');
}

/** A sign-in keeps the app key it began with, even if the configured key changes. */
const currentClient = (): string => lsGet(CLIENT) || settings.dropboxKey();

const requestToken = (fields: Record<string, string>): Promise<JsonResponse> =>
  fetchJson(
    `${DROPBOX_API}/oauth2/token`,
    postForm(fields),
    'Dropbox could not be reached; check the connection',
  );

function load(): DropboxSignIn | null {
  const stored = lsJson(TOKEN);
  if (!isObject(stored)) return null;
  return {
    refresh: asText(stored.refresh),
    access: asText(stored.access),
    exp: Number(stored.exp) || 0,
    client: asText(stored.client) || undefined,
  };
}

const save = (signIn: DropboxSignIn): boolean => lsSet(TOKEN, JSON.stringify(signIn));
