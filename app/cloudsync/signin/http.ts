/** Helpers for calling the services' HTTP APIs and reading their untrusted JSON. */
import { isObject } from '../../core/base/value';

export type Json = Record<string, unknown>;

/** A `RequestInit` whose headers can be extended by spreading. */
export type ApiRequest = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> };

export interface JsonResponse {
  ok: boolean;
  status: number;
  headers: Headers;
  body: Json;
}

export const asObject = (value: unknown): Json => (isObject(value) ? value : {});
export const asText = (value: unknown): string => (typeof value === 'string' ? value : '');
export const asObjects = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isObject) : []);

/**
 * Returns an empty object for a body that isn't a JSON object, such as a busy server's HTML page. A connection that
 * breaks during the body still throws: an empty result would read as "no such file".
 */
export async function jsonOf(response: Response): Promise<Json> {
  const text = await response.text();
  try {
    return asObject(JSON.parse(text));
  } catch {
    return {};
  }
}

/** @param unreachable the message to throw when no complete response arrives */
export async function fetchJson(
  url: string,
  request: RequestInit,
  unreachable: string,
): Promise<JsonResponse> {
  try {
    const response = await fetch(url, request);
    return {
      ok: response.ok,
      status: response.status,
      headers: response.headers,
      body: await jsonOf(response),
    };
  } catch (cause) {
    throw new Error(unreachable, { cause });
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

/** Throws a message such as "Dropbox read failed (503)" unless the response is a success. */
export function requireOk({ ok, status }: { ok: boolean; status: number }, failure: string): void {
  if (!ok) throw new Error(`${failure} (${status})`);
}
