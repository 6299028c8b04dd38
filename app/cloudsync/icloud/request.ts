/** Calls Apple's CloudKit web services directly, so that no Apple script runs in the page. */
import { CLOUD_APPS, CLOUDKIT_API } from '../../core/settings';
import { asText, fetchText, jsonIn, type Json } from '../signin/http';
import { CloudKitError, CloudKitSignedOut, errorCode } from './errors';
import { hasSession, rejectSession, rotateSession, useSession } from './session';

interface RequestOptions {
  /** Makes the request a POST. */
  body?: Json;
  /** Sends the page's whole URL as the referrer instead of its origin. */
  fullReferrer?: boolean;
}

/** Apple uses "421 Misdirected Request" for a missing or expired session. */
const SIGN_IN_REQUIRED = 421;

/** Returns a function that runs tasks one at a time, in order, whether or not the earlier ones fail. */
export function serialQueue(): <T>(task: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return task => {
    const result = last.then(task);
    last = result.catch(() => {});
    return result;
  };
}

/** Each response carries the session for the next request, so requests can't overlap. */
const ckChain = serialQueue();

export function ckToken(): string {
  const { apiToken, desktopToken } = CLOUD_APPS.icloud;
  return (globalThis.zarnDesktop ? desktopToken : apiToken).trim();
}

export const ckRequest = (
  database: 'public' | 'private',
  operation: string,
  options: RequestOptions = {},
): Promise<Json> => ckChain(() => send(`${database}/${operation}`, options));

async function send(path: string, options: RequestOptions, mayRetry = true): Promise<Json> {
  const { body, fullReferrer } = options;
  const use = useSession();
  let next: string | null = null;
  const request: RequestInit = {
    // "text/plain" avoids a CORS preflight.
    ...(body && { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body: JSON.stringify(body) }),
    credentials: 'omit',
    referrerPolicy: fullReferrer ? 'unsafe-url' : 'origin',
  };
  const response = await fetchText(urlOf(path, use.sent), request, {
    unreachable: 'Could not reach iCloud. Check the connection and try again',
    // The session is kept before the body is read, so that it survives a connection that breaks during a large body.
    onHeaders(headers) {
      next =
        headers.get('x-apple-cloudkit-web-auth-token') || headers.get('x-apple-cloudkit-session') || null;
      if (next) rotateSession(use, next);
    },
  });
  const result = jsonIn(response.body);
  if (response.status === SIGN_IN_REQUIRED || errorCode(result) === 'AUTHENTICATION_REQUIRED') {
    rejectSession(use, next);
    // Session tokens are single-use. If another window spent this one and stored its successor, retry with that.
    if (mayRetry && hasSession()) return send(path, options, false);
    throw new CloudKitSignedOut(asText(result.redirectURL));
  }
  if (!response.ok) throw new CloudKitError(result, response.status);
  return result;
}

function urlOf(path: string, session: string | null): string {
  const { container, environment } = CLOUD_APPS.icloud;
  const stage = environment === 'development' ? 'development' : 'production';
  const query = new URLSearchParams({ ckAPIToken: ckToken(), ...(session && { ckWebAuthToken: session }) });
  return `${CLOUDKIT_API}/database/1/${encodeURIComponent(container)}/${stage}/${path}?${query}`;
}
