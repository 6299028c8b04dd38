/** Request and response validation helpers, shared by the Google and Microsoft services. */
import { permissionError } from '../../cloudsync/adapter';
import {
  asObject,
  objectsIn,
  asText,
  fetchJson,
  type Json,
  type JsonResponse,
} from '../../cloudsync/signin/http';
import { isObject } from '../../core/base/value';
import { RequestRefused, unreadableCalendar } from './service';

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

/** How often a request is repeated after a rate limit. The waits double from one second, so they add up to two minutes. */
const MOST_RETRIES = 7;
const LONGEST_WAIT = 600;

const RATE_LIMITS = ['rateLimitExceeded', 'userRateLimitExceeded'];

/** Returns how many seconds the service wants the app to wait, or 0 if it hasn't set a limit. */
function secondsToWait({ status, headers, body }: JsonResponse, retries: number): number {
  const isLimited = status === 429 || (status === 403 && RATE_LIMITS.includes(reasonIn(body)));
  if (!isLimited || retries === MOST_RETRIES) return 0;
  return Math.min(Number(headers.get('Retry-After')) || 2 ** retries, LONGEST_WAIT);
}

/** Google's code for an error, such as "insufficientPermissions". */
const reasonIn = (body: Json): string => asText(objectsIn(asObject(body.error).errors)[0]?.reason);

export function calendarWebApi({ name, base, beforeRequest, ...options }: WebApiOptions) {
  function failure({ status, body }: JsonResponse): Error {
    const message = `${name} ${status}: ${asText(asObject(body.error).message) || 'request failed'}`;
    const isRefusal =
      status >= 400 && status < 500 && status !== 429 && !options.goneStatuses.includes(status);
    return isRefusal ? new RequestRefused(message) : new Error(message);
  }

  async function request(method: string, path: string, body?: Json): Promise<JsonResponse> {
    const token = await options.token();
    beforeRequest?.();
    return fetchJson(
      base + path,
      {
        method,
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...options.headers },
        body: body && JSON.stringify(body),
      },
      `${name} could not be reached; check the connection`,
    );
  }

  /** Waits in short steps, so that a run whose link was removed ends at once. */
  async function wait(seconds: number): Promise<void> {
    for (let left = seconds; left > 0; left--) {
      await new Promise(resolve => setTimeout(resolve, 1000));
      beforeRequest?.();
    }
  }

  async function send(method: string, path: string, body?: Json): Promise<JsonResponse> {
    let response = await request(method, path, body);
    for (let retries = 0, seconds; (seconds = secondsToWait(response, retries)); retries++) {
      await wait(seconds);
      response = await request(method, path, body);
    }
    if (response.status === 401 || reasonIn(response.body) === 'insufficientPermissions') {
      options.forgetToken();
      throw permissionError(options.expired);
    }
    if (!response.ok && !options.goneStatuses.includes(response.status)) throw failure(response);
    return response;
  }

  /** Returns the id in the response. Throws if it has none: a Wi-Fi login page also comes with status 200. */
  function idOf(response: JsonResponse): string {
    if (!response.ok) throw failure(response);
    const id = asText(response.body.id);
    if (!id) throw unreadableCalendar(name);
    return id;
  }

  /** Throws if the list is missing. Treating that as an empty calendar would create every event again. */
  function listOf(response: JsonResponse, field: string): Json[] {
    if (!response.ok) throw failure(response);
    const list = response.body[field];
    if (!Array.isArray(list) || !list.every(isObject)) throw unreadableCalendar(name);
    return list;
  }

  /** @param nextPath returns the path of the page after this one, or "" at the end */
  async function allPages(first: string, field: string, nextPath: (page: Json) => string): Promise<Json[]> {
    const items: Json[] = [];
    const requested = new Set<string>();
    for (let path = first; path;) {
      if (requested.has(path)) throw unreadableCalendar(name);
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
