/**
 * Google's access tokens, held per scope. Google gives a browser app a token for one hour and no refresh token, so every
 * renewal costs the user a tap. Tokens therefore survive a reload, and one renewal covers every scope granted so far.
 */
import { lsGet, lsJson, lsSet } from '../../core/store/device';
import { permissionError } from '../adapter';
import { settings } from '../registrations';
import { notOn } from '../signin/errors';
import { expiryOf, isLive, readTokens, type AccessToken } from '../signin/tokens';
import { askGoogle } from './consent';

const SCOPE_BASE = 'https://www.googleapis.com/auth/';
/** The scope for Drive's hidden app-data folder. */
export const DRIVE_APP = `${SCOPE_BASE}drive.appdata`;
/** The scope for those of the user's Drive files that the app created or the user picked in Google's file picker. */
export const DRIVE_FILE = `${SCOPE_BASE}drive.file`;
/** The scope for those of the user's calendars that the app created. */
export const CALENDAR_SCOPE = `${SCOPE_BASE}calendar.app.created`;

export const SIGN_IN_AGAIN = 'Google wants you to sign in again';

const TOKENS = 'huvo-google-tokens';
const GRANTED = 'huvo-google-scopes';

/** Tokens by scope. */
const gTokens = new Map<string, AccessToken>();
/** localStorage refused the last save, so the tokens in memory are the only copy. */
let unsaved = false;

/**
 * Returns one token that covers all the scopes. Call it straight from a tap when `interactive`: it may open a window.
 * @param scope one scope identifier, or several separated by spaces
 */
export async function googleToken(scope: string, interactive: boolean): Promise<string> {
  const held = liveToken(scope);
  if (held) return held;
  if (!interactive) throw permissionError(SIGN_IN_AGAIN);
  const client = settings.gdriveId();
  if (!client) throw notOn('Google');

  const wanted = scopesIn(scope, lsGet(GRANTED)).join(' ');
  const grant = await askGoogle({ client, scope: wanted, hint: lsGet('huvo-google-email') ?? '' });
  const granted = scopesIn(grant.scope || wanted);
  if (!scopesIn(scope).every(asked => granted.includes(asked)))
    throw new Error('Google didn’t give Zarn the permission it needs. Try again and leave the boxes ticked.');

  const token = { value: grant.access_token, exp: expiryOf(grant.expires_in) };
  loadStoredTokens();
  for (const id of granted) gTokens.set(id, token);
  saveGTokens();
  lsSet(GRANTED, scopesIn(lsGet(GRANTED), ...granted).join(' '));
  lsSet('huvo-gdrive-on', '1');
  return token.value;
}

/** Returns an unexpired token that covers all the scopes, or null. Tokens from separate grants don't add up. */
export function liveToken(scope: string): string | null {
  loadStoredTokens();
  const tokens = scopesIn(scope).map(id => gTokens.get(id));
  const [first] = tokens;
  return isLive(first) && tokens.every(token => token?.value === first.value) ? first.value : null;
}

/** Drops the tokens of these scopes, after a 401 or at a sign-out. */
export function forgetGoogleToken(scope: string): void {
  loadStoredTokens();
  for (const id of scopesIn(scope)) gTokens.delete(id);
  saveGTokens();
}

/** Drops Drive's tokens and stops requesting its scopes at renewals. The calendar keeps its token and its grant. */
export function forgetDriveGrants(): void {
  forgetGoogleToken(`${DRIVE_APP} ${DRIVE_FILE}`);
  const others = scopesIn(lsGet(GRANTED)).filter(id => !id.startsWith(`${SCOPE_BASE}drive`));
  lsSet(GRANTED, others.join(' ') || null);
}

/** Reloads the tokens from localStorage, where another window may have renewed or removed them. */
function loadStoredTokens(): void {
  if (!unsaved) gTokens.clear();
  for (const [id, token] of readTokens(lsJson(TOKENS))) if (!isLive(gTokens.get(id))) gTokens.set(id, token);
}

function saveGTokens(): void {
  for (const [id, token] of gTokens) if (!isLive(token)) gTokens.delete(id);
  unsaved = !lsSet(TOKENS, gTokens.size ? JSON.stringify(Object.fromEntries(gTokens)) : null);
}

/** Splits space-separated scope lists into identifiers, in order and without repeats. */
const scopesIn = (...lists: (string | null)[]): string[] => [
  ...new Set(lists.join(' ').split(' ').filter(Boolean)),
];
