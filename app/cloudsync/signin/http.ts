/** Helpers for calling the services' HTTP APIs and reading their untrusted JSON. */
import { isObject } from '../../core/base/value';
import { isWebPage, NoAnswer, StorageError, webPageInstead } from '../adapter';

export type Json = Record<string, unknown>;

/** A `RequestInit` whose headers can be extended by spreading. */
export type ApiRequest = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> };

interface Received<Body> {
  ok: boolean;
  status: number;
  headers: Headers;
  body: Body;
}

export type TextResponse = Received<string>;
export type JsonResponse = Received<Json>;

export const asObject = (value: unknown): Json => (isObject(value) ? value : {});
export const asText = (value: unknown): string => (typeof value === 'string' ? value : '');
export const objectsIn = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isObject) : []);

/** A request fails after this long without a response, or without another piece of it. */
const SILENCE_MS = 30_000;
/** The slowest upload that is waited for, in characters per ms: a phone with a very weak signal. */
const SLOWEST_UPLOAD = 20;

interface FetchOptions {
  /** The message to throw when no complete response arrives. */
  unreachable?: string;
  /** Called before the body is read, whose connection may still break. */
  onHeaders?: (headers: Headers) => void;
}

/** Sends a request and reads the whole response. Unlike `fetch`, it never waits forever. */
export async function fetchText(
  url: string,
  request: RequestInit = {},
  {
    unreachable = 'Could not reach your storage. Check the connection and try again',
    onHeaders,
  }: FetchOptions = {},
): Promise<TextResponse> {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const allow = (ms: number): void => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(), ms);
  };
  const uploaded = typeof request.body === 'string' ? request.body.length : 0;
  try {
    allow(SILENCE_MS + uploaded / SLOWEST_UPLOAD);
    const response = await fetch(url, { ...request, signal: silence.signal });
    const { ok, status, headers } = response;
    onHeaders?.(headers);
    const progress = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform(piece, output) {
        allow(SILENCE_MS);
        output.enqueue(piece);
      },
    });
    const body = response.body ? await new Response(response.body.pipeThrough(progress)).text() : '';
    return { ok, status, headers, body };
  } catch (cause) {
    throw new NoAnswer(unreachable, { cause });
  } finally {
    clearTimeout(timer);
  }
}

export async function fetchJson(
  url: string,
  request: RequestInit,
  unreachable?: string,
): Promise<JsonResponse> {
  const response = await fetchText(url, request, { unreachable });
  return { ...response, body: jsonIn(response.body) };
}

/** Returns an empty object for a body that isn't a JSON object, such as a busy server's HTML page. */
export function jsonIn(body: string): Json {
  try {
    return asObject(JSON.parse(body));
  } catch {
    return {};
  }
}

export const postForm = (fields: Record<string, string>): RequestInit => ({
  method: 'POST',
  body: new URLSearchParams(fields),
});

export const postJson = (body: Json): ApiRequest => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
});

export const withToken = (token: string, request: ApiRequest = {}): ApiRequest => ({
  ...request,
  headers: { ...request.headers, Authorization: `Bearer ${token}` },
});

/** Throws a message such as "Dropbox read failed (503). The server is busy…" unless the service reports success. */
export function requireOk({ ok, status, body }: TextResponse, failure: string): void {
  if (!ok) throw statusError(`${failure} (${status})`, status);
  if (isWebPage(body)) throw webPageInstead();
}

/** An error that adds to `failure` what its HTTP status means for the user. */
export function statusError(failure: string, status: number): Error {
  if (status === 507) return new Error(`${failure}. The storage is full: free up some space there`);
  if (status === 413) return new Error(`${failure}. The copy is too large for this storage`);
  if (status === 423)
    return new StorageError('wait', `${failure}. Another program is using the file. ${LATER}`);
  if (BUSY.has(status) || status >= 500)
    return new StorageError('wait', `${failure}. The server is busy. ${LATER}`);
  if (status === 403)
    return new Error(`${failure}. It no longer lets Zarn in: tap Disconnect, then connect again`);
  return new Error(`${failure}. Tap Sync now to try again`);
}

const BUSY = new Set([408, 425, 429]);
const LATER = 'Zarn will try again shortly';
