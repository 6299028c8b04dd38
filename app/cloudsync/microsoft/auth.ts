/**
 * Microsoft's sign-in. One sign-in per device serves both OneDrive and the Outlook calendar link, with one access token
 * for each set of permissions. Microsoft ends a browser app's sign-in after 24 hours.
 */
import { fromB64url } from '../../core/base/base64';
import { utf8 } from '../../core/base/crypto';
import { joinWithDots } from '../../core/base/text';
import { isObject } from '../../core/base/value';
import { MICROSOFT_SIGN_IN } from '../../core/settings';
import { lsJson, lsSet } from '../../core/store/device';
import { setWho } from '../account';
import { messageOf, permissionError, StorageError, type SignOutOptions } from '../adapter';
import { settings } from '../registrations';
import { NOT_SAVED, notOn, STALE } from '../signin/errors';
import { asObject, asText, fetchJson, postForm, type Json, type JsonResponse } from '../signin/http';
import { newState, pkce, redirectUri, takeResponse } from '../signin/oauth';
import { openSignIn, type SignInRoute } from '../signin/open';
import { expiryOf, isLive, readTokens, type AccessToken } from '../signin/tokens';
import { MicrosoftHandoff, MicrosoftSignInError, msError, SIGN_IN_AGAIN, type SignInPurpose } from './errors';

/** A sign-in that has left for Microsoft's page. */
interface PendingSignIn {
  verifier: string;
  state: string;
  redirect: string;
  client: string;
  intent: SignInPurpose;
  /** The permissions that the caller asked for. */
  scopes: string[];
  /** This device held no Microsoft account before. */
  first: boolean;
}

interface MicrosoftSignIn {
  /** The client id that the sign-in was made with. */
  client: string;
  /** Null once Microsoft has refused it. */
  refresh: string | null;
  /** Every permission asked for on this device so far. */
  scopes: string[];
  username: string;
  name: string;
  /** Access tokens by `msKey`. */
  access: Map<string, AccessToken>;
}

export const MS_FILES = 'Files.ReadWrite.AppFolder';
export const MS_CAL = 'Calendars.ReadWrite';
const STANDARD_SCOPES = ['openid', 'profile', 'offline_access'];

const TOKEN = 'huvo-ms-token';
const PENDING = 'huvo-ms-pkce';
const ENDPOINT = `${MICROSOFT_SIGN_IN}/common/oauth2/v2.0`;

/** Starts a sign-in. `microsoftFinish` completes it at the next start of the app. */
export async function microsoftBegin(scopes: string[], intent: SignInPurpose): Promise<SignInRoute> {
  const client = settings.msId();
  if (!client) throw notOn('Microsoft');
  const { verifier, challenge } = await pkce();
  const state = newState('microsoft');
  const redirect = redirectUri('microsoft');
  const held = load();
  const pending: PendingSignIn = { verifier, state, redirect, client, intent, scopes, first: !held };
  if (!lsSet(PENDING, JSON.stringify(pending))) throw new Error(NOT_SAVED);
  const query = new URLSearchParams({
    client_id: client,
    response_type: 'code',
    response_mode: 'query',
    redirect_uri: redirect,
    // Earlier permissions are requested again, so that renewing the calendar doesn't lose the storage.
    scope: union(STANDARD_SCOPES, scopes, held?.scopes ?? []).join(' '),
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    ...(held?.username ? { login_hint: held.username } : { prompt: 'select_account' }),
  });
  return openSignIn(`${ENDPOINT}/authorize?${query}`);
}

/**
 * Completes a sign-in from the page's URL and returns what it was for. Returns false if the URL holds no response from
 * Microsoft. Every failure is a `MicrosoftSignInError`.
 */
export async function microsoftFinish(): Promise<SignInPurpose | false> {
  const query = takeResponse('microsoft');
  if (!query) return false;
  const pending = takePending();
  try {
    if (pending?.state !== query.get('state')) throw new Error(STALE('Microsoft'));
    const code = query.get('code');
    if (!code) throw new Error(msError(query.get('error'), query.get('error_description')));
    await exchangeCode(code, pending);
    return pending.intent;
  } catch (error) {
    throw new MicrosoftSignInError(messageOf(error), pending?.intent, pending?.first ?? false);
  }
}

/**
 * Returns an access token for the permissions. With `interactive`, a sign-in may start instead: the promise then never
 * settles because the page is leaving, or rejects with a `MicrosoftHandoff` in the desktop shell.
 */
export async function microsoftToken(
  scopes: string[],
  interactive: boolean,
  intent: SignInPurpose = 'onedrive',
): Promise<string> {
  const held = load();
  const token = held?.access.get(msKey(scopes));
  if (isLive(token)) return token.value;

  if (held?.refresh) {
    const { ok, status, body } = await requestToken({
      client_id: held.client,
      grant_type: 'refresh_token',
      refresh_token: held.refresh,
      scope: ['offline_access', ...scopes].join(' '),
    });
    if (ok && asText(body.access_token)) return keepRefreshed(held, scopes, body);
    if (isRefusal(status)) {
      // Missing consent concerns only these permissions: the sign-in still works for the others.
      if (!lacksConsent(body)) dropTokens(held);
    } else if (!interactive) {
      throw new StorageError('wait', `Microsoft is not answering just now (${status})`);
    }
  }

  if (!interactive) throw permissionError(SIGN_IN_AGAIN);
  if ((await microsoftBegin(scopes, intent)) === 'browser') throw new MicrosoftHandoff();
  return new Promise(() => {});
}

/** Drops the access token for these permissions after a 401, so that the next `microsoftToken` doesn't reuse it. */
export function forgetMicrosoftToken(scopes: string[]): void {
  const held = load();
  if (held?.access.delete(msKey(scopes))) save(held);
}

export function microsoftAccount(): { name: string; username: string } | null {
  const held = load();
  return held && { name: held.name, username: held.username };
}

export function microsoftSignOut({ keepToken = false, keepWho = false }: SignOutOptions = {}): void {
  if (!keepWho) setWho('');
  if (!keepToken) lsSet(TOKEN, null);
}

async function exchangeCode(code: string, pending: PendingSignIn): Promise<void> {
  const { ok, body } = await requestToken({
    client_id: pending.client,
    grant_type: 'authorization_code',
    code,
    redirect_uri: pending.redirect,
    code_verifier: pending.verifier,
    scope: union(STANDARD_SCOPES, pending.scopes).join(' '),
  });
  if (!ok || !asText(body.access_token))
    throw new Error(msError(asText(body.error), asText(body.error_description)));
  const account = claims(asText(body.id_token));
  const [name, username] = [asText(account.name), asText(account.preferred_username)];
  const held = load();
  const saved = save({
    client: pending.client,
    refresh: asText(body.refresh_token) || null,
    scopes: union(held?.scopes ?? [], pending.scopes),
    username: username || held?.username || '',
    name: name || held?.name || '',
    access: new Map([[msKey(pending.scopes), accessTokenOf(body)]]),
  });
  if (!saved) throw new Error(NOT_SAVED);
  if (pending.intent === 'onedrive') setWho(joinWithDots(name, username));
}

/** Stores a refreshed token over the record as it is now: another refresh or a sign-out may have come in between. */
function keepRefreshed(used: MicrosoftSignIn, scopes: string[], response: Json): string {
  const token = accessTokenOf(response);
  const held = load();
  if (held?.client === used.client && held.username === used.username) {
    held.access.set(msKey(scopes), token);
    save({ ...held, refresh: asText(response.refresh_token) || held.refresh });
  }
  return token.value;
}

/** Keeps the account and its permissions for the next sign-in. A newer refresh token is left alone. */
function dropTokens(refused: MicrosoftSignIn): void {
  const held = load();
  if (held?.refresh === refused.refresh) save({ ...held, refresh: null, access: new Map() });
}

/** 408 and 429 mean that Microsoft is busy, like the 5xx statuses. */
const isRefusal = (status: number): boolean =>
  status >= 400 && status < 500 && status !== 408 && status !== 429;

const lacksConsent = (body: Json): boolean =>
  /AADSTS65001|consent_required/.test(`${asText(body.error)} ${asText(body.error_description)}`);

/** Reads an ID token's claims without verifying them: they are only displayed and used as the next account hint. */
function claims(idToken: string): Json {
  try {
    return asObject(JSON.parse(utf8(fromB64url(idToken.split('.')[1] ?? ''))));
  } catch {
    return {};
  }
}

const msKey = (scopes: string[]): string => scopes.toSorted().join(' ');
const union = (...lists: string[][]): string[] => [...new Set(lists.flat())];
const asTexts = (value: unknown): string[] => (Array.isArray(value) ? value.map(asText).filter(Boolean) : []);

const accessTokenOf = (response: Json): AccessToken => ({
  value: asText(response.access_token),
  exp: expiryOf(response.expires_in),
});

const requestToken = (fields: Record<string, string>): Promise<JsonResponse> =>
  fetchJson(`${ENDPOINT}/token`, postForm(fields), 'Microsoft could not be reached; check the connection');

function takePending(): PendingSignIn | null {
  const stored = lsJson(PENDING);
  lsSet(PENDING, null);
  if (!isObject(stored)) return null;
  return {
    verifier: asText(stored.verifier),
    state: asText(stored.state),
    redirect: asText(stored.redirect),
    client: asText(stored.client),
    intent: stored.intent === 'calendar' ? 'calendar' : 'onedrive',
    scopes: asTexts(stored.scopes),
    first: stored.first === true,
  };
}

function load(): MicrosoftSignIn | null {
  const stored = lsJson(TOKEN);
  if (!isObject(stored)) return null;
  return {
    client: asText(stored.client),
    refresh: asText(stored.refresh) || null,
    scopes: asTexts(stored.scopes),
    username: asText(stored.username),
    name: asText(stored.name),
    access: readTokens(stored.access),
  };
}

const save = (signIn: MicrosoftSignIn): boolean =>
  lsSet(TOKEN, JSON.stringify({ ...signIn, access: Object.fromEntries(signIn.access) }));
