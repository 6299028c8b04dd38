/** Request and response validation helpers, shared by the Google and Microsoft services. */
import { signInAgain } from '../../cloudsync/adapter';
import { asObject, asText, fetchJson, type Json, type JsonResponse } from '../../cloudsync/signin/http';
import { isObject } from '../../core/base/value';
import { unreadable } from './service';

interface WebApiOptions {
  /** The service's name, used at the start of error messages. */
  name: string;
  base: string;
  /** Returns the current access token, without opening a sign-in. */
  token(): Promise<string>;
  /** Drops the token after a 401. */
  forgetToken(): void;
  /** The message for a 401. */
  expired: string;
  /** The statuses that mean "this doesn't exist". They are returned instead of thrown. */
  goneStatuses: number[];
  headers?: Record<string, string>;
  beforeRequest?: () => void;
}

/** A request that hangs would hold the lock that every window's sync waits for. */
const TIMEOUT = 60_000;

export function webApi({ name, base, beforeRequest, ...options }: WebApiOptions) {
  const failure = ({ status, body }: JsonResponse): Error =>
    new Error(`${name} ${status}: ${asText(asObject(body.error).message) || 'request failed'}`);

  async function send(method: string, path: string, body?: Json): Promise<JsonResponse> {
    const token = await options.token();
    beforeRequest?.();
    const response = await fetchJson(
      base + path,
      {
        method,
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...options.headers },
        body: body && JSON.stringify(body),
        signal: AbortSignal.timeout(TIMEOUT),
      },
      `${name} could not be reached; check the connection`,
    );
    if (response.status === 401) {
      options.forgetToken();
      throw signInAgain(options.expired);
    }
    if (!response.ok && !options.goneStatuses.includes(response.status)) throw failure(response);
    return response;
  }

  /** Returns the id in the response. Throws if it has none: a Wi-Fi login page also comes with status 200. */
  function idOf(response: JsonResponse): string {
    if (!response.ok) throw failure(response);
    const id = asText(response.body.id);
    if (!id) throw unreadable(name);
    return id;
  }

  /** Throws if the list is missing. Treating that as an empty calendar would create every event again. */
  function listOf(response: JsonResponse, field: string): Json[] {
    if (!response.ok) throw failure(response);
    const list = response.body[field];
    if (!Array.isArray(list) || !list.every(isObject)) throw unreadable(name);
    return list;
  }

  /** @param nextPath returns the path of the page after this one, or "" at the end */
  async function allPages(first: string, field: string, nextPath: (page: Json) => string): Promise<Json[]> {
    const items: Json[] = [];
    const requested = new Set<string>();
    for (let path = first; path;) {
      if (requested.has(path)) throw unreadable(name);
      requested.add(path);
      const response = await send('GET', path);
      items.push(...listOf(response, field));
      path = nextPath(response.body);
    }
    return items;
  }

  /** An event that was deleted meanwhile is no failure: the next run creates it again. */
  async function patch(path: string, body: Json): Promise<void> {
    const response = await send('PATCH', path, body);
    if (response.ok) idOf(response);
  }

  return { send, idOf, listOf, allPages, patch };
}
