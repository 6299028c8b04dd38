/** A folder on Nextcloud, ownCloud or any other WebDAV server. */
import {
  COPY_NAME,
  isWebPage,
  NoAnswer,
  parse,
  StorageError,
  UnreadCopy,
  webPageInstead,
  type StorageAdapter,
} from '../adapter';
import { settings, type WebdavSettings } from '../registrations';
import { statusError, type TextResponse } from '../signin/http';
import { authenticatedFetch } from './credentials';

/** Modification times are whole seconds, so two writes in one second can't be told apart. */
const SAME_TIME_MS = 2000;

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
  const kind = nextcloud ? 'Nextcloud' : 'WebDAV';
  const ask = authenticatedFetch(link);
  const copy = copyOn(ask, `${folder}/${COPY_NAME}`);
  const addressOf = (name: string): string => `${folder}/${encodeURIComponent(name)}`;

  const replace = async (name: string, body: string, type = 'application/json'): Promise<void> =>
    requireStored(await ask(addressOf(name), { method: 'PUT', headers: { 'Content-Type': type }, body }));

  return {
    id: 'webdav',
    label: `${kind} (${httpUrl(folder)?.host ?? 'WebDAV'})`,
    kind,
    where: nextcloud ? 'the folder Zarn in your files' : 'the folder you gave',
    ready: async () => !!folder && !!link.user,
    ...copy,
    writeExtra: (name, text) => replace(name, text),
    readExtra: async name => textOf(await ask(addressOf(name), { method: 'GET' })),
    writeAux: ({ name, text }) => replace(name, text, 'text/calendar'),
    async ensureFolder() {
      // The folder usually exists already (405). Any real problem is reported by the first read.
      await ask(`${folder}/`, { method: 'MKCOL' }).catch(() => {});
    },
    signOut: () => settings.setWebdav(),
  };
}

/** Reads and writes the copy, and keeps track of its version: its ETag or, from servers that hide that, its time and size. */
function copyOn(
  ask: ReturnType<typeof authenticatedFetch>,
  url: string,
): Required<Pick<StorageAdapter, 'read' | 'write' | 'hasChanged'>> {
  /** The version that was read or written last. Null if there was no copy, undefined if that is unknown. */
  let version: string | null | undefined;
  /** When the newest version was first seen. */
  let newest = { version: '', seenAt: 0 };
  /** The copy may have been written again since it was read, without a new version. */
  let isUncertain = false;
  let takesConditions = true;

  /** Returns null if there is no copy, and undefined if the server doesn't tell. */
  async function lookUp(): Promise<string | null | undefined> {
    const response = await ask(url, { method: 'HEAD' });
    if (response.status === 401) requireOk(response);
    if (response.status === 404) return null;
    const found = response.ok ? versionIn(response.headers) : '';
    if (found !== newest.version) newest = { version: found, seenAt: Date.now() };
    return found || undefined;
  }

  async function read(): Promise<object | null> {
    // Looked up first, so that the content can only be newer than the version.
    const found = await lookUp();
    isUncertain = !isETag(found) && Math.abs(Date.now() - newest.seenAt) < SAME_TIME_MS;
    const text = textOf(await ask(url, { method: 'GET' }));
    version = text === null ? null : (found ?? undefined);
    return parse(text);
  }

  const hasChanged = async (): Promise<boolean> => !version || isUncertain || (await lookUp()) !== version;

  async function write(text: string): Promise<void> {
    // Many servers ignore the condition of the upload itself, so another device can still write during the upload.
    const found = version === undefined ? undefined : await lookUp();
    if (found !== undefined && found !== version) throw new UnreadCopy();
    const response = await upload(text);
    requireStored(response);
    // Only an ETag in this response is certain to be that of our text.
    version = response.headers.get('etag') ?? undefined;
    isUncertain = false;
  }

  async function upload(body: string): Promise<TextResponse> {
    const type = { 'Content-Type': 'application/json' };
    const condition = takesConditions ? conditionFor(version) : null;
    if (condition) {
      const headers = { ...type, ...condition };
      const response = await ask(url, { method: 'PUT', headers, body }).catch(nullIfNoAnswer);
      if (response && response.status !== 412) return response;
      // Another device may have written. Otherwise the server can't handle conditions: some don't allow other sites to
      // send them, and some refuse their own ETag.
      if ((await lookUp()) !== version) throw new UnreadCopy();
      takesConditions = false;
    }
    return ask(url, { method: 'PUT', headers: type, body });
  }

  return { read, write, hasChanged };
}

function versionIn(headers: Headers): string {
  const time = headers.get('last-modified');
  return headers.get('etag') ?? (time ? `${time} ${headers.get('content-length')}` : '');
}

const isETag = (version: string | null | undefined): version is string =>
  !!version && /^(W\/)?"/.test(version);

function conditionFor(version: string | null | undefined): Record<string, string> | null {
  if (version === null) return { 'If-None-Match': '*' };
  // A weak ETag never matches.
  return version?.startsWith('"') ? { 'If-Match': version } : null;
}

function nullIfNoAnswer(error: unknown): null {
  if (error instanceof NoAnswer) return null;
  throw error;
}

/** Returns null if the file doesn't exist. */
function textOf(response: TextResponse): string | null {
  if (response.status === 404) return null;
  requireOk(response);
  return response.body;
}

function requireStored(response: TextResponse): void {
  const { status, body } = response;
  // The folder was deleted on the server. Servers differ in which of these they answer.
  if (status === 404 || status === 409)
    throw new StorageError(
      'create-folder',
      `WebDAV ${status}. The folder for your copy is no longer on the server`,
    );
  requireOk(response);
  if (status === 200 && isWebPage(body)) throw webPageInstead();
}

function requireOk({ ok, status }: TextResponse): void {
  if (ok) return;
  if (status === 401) throw new StorageError('new-password', 'WebDAV: wrong username or password');
  if (status === 403) throw new Error('WebDAV: no permission for that folder');
  if (status === 405) throw new Error('WebDAV 405. There is no WebDAV folder at that address');
  if (status === 507) throw new Error('WebDAV: the server has no room left');
  throw statusError(`WebDAV ${status}`, status);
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
