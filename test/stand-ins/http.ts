/** Helpers for writing a strict stand-in. */
import { UnknownRequest, type Call, type Reply } from './network';

export const json = (status: number, body: unknown, headers: Record<string, string> = {}): Reply => ({
  status,
  headers: { 'content-type': 'application/json', ...headers },
  body: JSON.stringify(body),
});

export function demand(condition: unknown, problem: string): asserts condition {
  if (!condition) throw new UnknownRequest(problem);
}

/** Checks that an object has every required key, and none that is neither required nor optional. */
export function only<Value, Required extends string, Optional extends string = never>(
  given: Record<string, Value>,
  required: Required[],
  optional: Optional[] = [],
): Record<Required, Value> & Partial<Record<Optional, Value>> {
  const known: string[] = [...required, ...optional];
  for (const key of required) demand(key in given, `"${key}" is missing`);
  for (const key of Object.keys(given)) demand(known.includes(key), `"${key}" is not known`);
  return given as Record<Required, Value> & Partial<Record<Optional, Value>>;
}

export const queryOf = (call: Call): Record<string, string> =>
  Object.fromEntries(new URL(call.url).searchParams);

/** The method, origin and path, as in "GET https://example.com/files". */
export const routeOf = ({ method, url }: Call): string => `${method} ${url.split('?')[0]}`;

export function demandType(call: Call, type: string): void {
  demand(call.headers['content-type']?.split(';')[0] === type, `Content-Type must be ${type}`);
}

export function formOf(call: Call): Record<string, string> {
  demandType(call, 'application/x-www-form-urlencoded');
  return Object.fromEntries(new URLSearchParams(call.body));
}

export function objectIn(text: string | undefined): Record<string, unknown> {
  try {
    return { ...(JSON.parse(text ?? '') as object) };
  } catch {
    throw new UnknownRequest('not JSON');
  }
}

export function bodyOf(call: Call, type = 'application/json'): Record<string, unknown> {
  demandType(call, type);
  return objectIn(call.body);
}

export const bearerOf = (call: Call): string =>
  /^Bearer (.+)$/.exec(call.headers.authorization ?? '')?.[1] ?? '';

export const newId = (prefix: string): string => `${prefix}-${crypto.randomUUID()}`;

/** A service's sign-in page. Its links "Allow" and "Cancel" lead back to the app. */
export function consentPage(
  returnTo: string,
  allow: Record<string, string>,
  cancel: Record<string, string>,
): Reply {
  const link = (words: string, query: Record<string, string>): string =>
    `<a href="${returnTo}?${new URLSearchParams(query).toString().replaceAll('&', '&amp;')}">${words}</a>`;
  return {
    status: 200,
    headers: { 'content-type': 'text/html' },
    body: `<!doctype html><title>Sign in</title>${link('Allow', allow)} ${link('Cancel', cancel)}`,
  };
}

/** Gives a file a new version whenever its content is replaced, whether by a request or by the test itself. */
export class Versions {
  readonly #last = new Map<string, { content: unknown; version: string }>();
  #count = 0;

  /** @param content what the file holds, compared by identity */
  of(name: string, content: unknown): string {
    const last = this.#last.get(name);
    if (last && last.content === content) return last.version;
    const version = `${++this.#count}a`;
    this.#last.set(name, { content, version });
    return version;
  }
}
