/** Basic authentication, for servers that disagree on how to encode a password. */
import { toB64 } from '../../core/base/base64';
import { settings, type WebdavSettings } from '../registrations';
import { fetchText, type TextResponse } from '../signin/http';

interface DavRequest {
  method: 'GET' | 'HEAD' | 'PUT' | 'MKCOL';
  headers?: Record<string, string>;
  body?: string;
}

const NO_ANSWER = 'WebDAV: the server did not answer or does not allow this site (CORS)';

/**
 * Returns a `fetch` that sends the link's credentials. Servers disagree on whether a password such as "pä" is encoded as
 * UTF-8 or as Latin-1, so a 401 is retried in the other form.
 */
export function authenticatedFetch(
  link: WebdavSettings,
): (url: string, request: DavRequest) => Promise<TextResponse> {
  const credentials = `${link.user ?? ''}:${link.pass ?? ''}`;
  const utf8Form = toB64(new TextEncoder().encode(credentials));
  const hasLatin1Form = /[\u0080-\u00ff]/.test(credentials) && !/[\u0100-\uffff]/.test(credentials);
  let useLatin1 = hasLatin1Form && link.latin1 === true;
  let bothRefused = false;

  function send(url: string, request: DavRequest, latin1: boolean): Promise<TextResponse> {
    const authorised: RequestInit = {
      ...request,
      headers: { Authorization: `Basic ${latin1 ? btoa(credentials) : utf8Form}`, ...request.headers },
      // A cached copy would hide what other devices saved, and the next write would replace it.
      cache: 'no-store',
      // Otherwise a 401 from the app's own origin opens the browser's login dialog.
      credentials: 'omit',
    };
    return fetchText(url, authorised, { unreachable: NO_ANSWER });
  }

  function accept(latin1: boolean): void {
    useLatin1 = latin1;
    bothRefused = false;
    keepForm(link, latin1);
  }

  return async (url, request) => {
    const latin1 = useLatin1;
    const response = await send(url, request, latin1);
    if (!hasLatin1Form) return response;
    if (response.status !== 401) {
      if (bothRefused) accept(latin1);
      return response;
    }
    if (bothRefused) {
      // Alternate instead of retrying: some servers lock an account after repeated failures.
      useLatin1 = !latin1;
      return response;
    }
    const retry = await send(url, request, !latin1);
    if (retry.status === 401) {
      bothRefused = true;
      return response;
    }
    accept(!latin1);
    return retry;
  };
}

/** Stores which form the server accepted, unless the link was removed or changed since the adapter was created. */
function keepForm(link: WebdavSettings, latin1: boolean): void {
  const stored = settings.webdav();
  const sameLink = (['kind', 'url', 'user', 'pass'] as const).every(field => stored[field] === link[field]);
  if (!sameLink || (stored.latin1 ?? false) === latin1) return;
  settings.setWebdav({ ...stored, latin1 });
  dispatchEvent(new Event('zarn-secrets'));
}
