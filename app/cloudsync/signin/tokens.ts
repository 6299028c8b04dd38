/** Access tokens and their expiry, as Dropbox, Google and Microsoft all store them. */
import { isObject } from '../../core/base/value';

export interface AccessToken {
  value: string;
  /** When to stop using the token, in epoch ms. */
  exp: number;
}

const DEFAULT_LIFETIME_SECONDS = 3600;
/** A token is retired this early, so that it can't expire during a request. */
const MARGIN_MS = 60_000;

/** @param lifetime the response's `expires_in`, in seconds */
export const expiryOf = (lifetime: unknown): number =>
  Date.now() + (Number(lifetime) || DEFAULT_LIFETIME_SECONDS) * 1000 - MARGIN_MS;

export const isLive = (token: AccessToken | undefined): token is AccessToken =>
  !!token && token.exp > Date.now();

/** Reads a stored table of tokens, skipping malformed entries. */
export function readTokens(stored: unknown): Map<string, AccessToken> {
  const tokens = new Map<string, AccessToken>();
  for (const [key, token] of Object.entries(isObject(stored) ? stored : {}))
    if (isObject(token) && typeof token.value === 'string' && typeof token.exp === 'number')
      tokens.set(key, { value: token.value, exp: token.exp });
  return tokens;
}
