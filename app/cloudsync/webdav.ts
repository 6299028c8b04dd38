/** A folder on Nextcloud, ownCloud or any other WebDAV server, reached with GET, PUT and MKCOL under Basic authentication. */
import { toB64 } from '../core/base/base64';
import { COPY_NAME, parse, type StorageAdapter } from './adapter';
import { settings, type WebdavSettings } from './registrations';

interface DavRequest {
  method: 'GET' | 'PUT' | 'MKCOL';
  headers?: Record<string, string>;
  body?: string;
}

const NO_ANSWER = 'WebDAV: the server did not answer or does not allow this site (CORS)';

const REFUSALS = new Map([
  [401, 'WebDAV: wrong username or password'],
  [403, 'WebDAV: no permission for that folder'],
  [507, 'WebDAV: the server has no room left'],
]);

/** The folder's address without a trailing slash, or an empty string if the settings give no usable one. */
export function webdavFolder(link: WebdavSettings = settings.webdav()): string {
  const typed = link.url?.trim() ?? '';
  if (!typed) return '';
  // Without a scheme the address would be a path on the app's own site, which would receive the password and the data.
  const url = httpUrl(/^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? typed : `https://${typed}`);
  if (!url) return '';
  if (link.kind !== 'nextcloud') return withoutTrailingSlashes(url.href);
  // Users often paste the address of the page that they have open in Nextcloud.
  const root = withoutTrailingSlashes(url.pathname.replace(/\/(index\.php|remote\.php|apps\/).*$/, ''));
  return `${url.origin}${root}/remote.php/dav/files/${encodeURIComponent(link.user ?? '')}/Zarn`;
}

export function webdavAdapter(): StorageAdapter {
  const link = settings.webdav();
  const folder = webdavFolder(link);
  const nextcloud = link.kind === 'nextcloud';
  const ask = authenticatedFetch(link);
  const addressOf = (name: string): string => `${folder}/${encodeURIComponent(name)}`;

  async function get(name: string): Promise<string | null> {
    const response = await ask(addressOf(name), { method: 'GET' });
    if (response.status === 404) return null;
    throwIfRefused(response);
    return response.text().catch(noAnswer);
  }

  async function put(name: string, body: string, type = 'application/json'): Promise<void> {
    throwIfRefused(await ask(addressOf(name), { method: 'PUT', headers: { 'Content-Type': type }, body }));
  }

  return {
    id: 'webdav',
    label: `${nextcloud ? 'Nextcloud' : 'WebDAV'} (${httpUrl(folder)?.host ?? 'WebDAV'})`,
    where: nextcloud ? 'the folder Zarn in your files' : 'the folder you gave',
    ready: async () => !!folder && !!link.user,
    read: async () => parse(await get(COPY_NAME)),
    write: text => put(COPY_NAME, text),
    writeExtra: (name, text) => put(name, text),
    readExtra: get,
    writeAux: ({ name, text }) => put(name, text, 'text/calendar'),
    async ensureFolder() {
      // The folder usually exists already (405). Any real problem is reported by the first read.
      await ask(`${folder}/`, { method: 'MKCOL' }).catch(() => {});
    },
    signOut: () => settings.setWebdav(),
  };
}

/**
 * Returns a `fetch` that sends the link's credentials. Servers disagree on whether a password such as "pä" is encoded as
 * UTF-8 or as Latin-1, so a 401 is retried in the other form.
 */
function authenticatedFetch(link: WebdavSettings): (url: string, request: DavRequest) => Promise<Response> {
  const credentials = `${link.user ?? ''}:${link.pass ?? ''}`;
  const utf8Form = toB64(new TextEncoder().encode(credentials));
  const hasLatin1Form = /[\u0080-\u00ff]/.test(credentials) && !/[\u0100-\uffff]/.test(credentials);
  let useLatin1 = hasLatin1Form && link.latin1 === true;
  let bothRefused = false;

  const send = (url: string, request: DavRequest, latin1: boolean): Promise<Response> =>
    fetch(url, {
      ...request,
      headers: { Authorization: `Basic ${latin1 ? btoa(credentials) : utf8Form}`, ...request.headers },
      // A cached copy would hide what other devices saved, and the next write would replace it.
      cache: 'no-store',
      // Otherwise a 401 from the app's own origin opens the browser's login dialog.
      credentials: 'omit',
    }).catch(noAnswer);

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

function throwIfRefused({ ok, status }: Response): void {
  if (!ok) throw new Error(REFUSALS.get(status) ?? `WebDAV ${status}`);
}

function noAnswer(cause: unknown): never {
  throw new Error(NO_ANSWER, { cause });
}

function httpUrl(address: string): URL | null {
  try {
    const url = new URL(address);
    return /^https?:$/.test(url.protocol) ? url : null;
  } catch {
    return null;
  }
}

const withoutTrailingSlashes = (text: string): string => text.replace(/\/+$/, '');
