/** The adapter's requests are checked against a real server in `../contract.dom.test.ts`. */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { remedyOf } from '../adapter';
import { settings } from '../registrations';
import { webdavAdapter, webdavFolder } from './adapter';

// Checks the folder address, the message and remedy for each refused upload, the tracking of the
// copy's version, and the two encodings of a password. A stubbed `fetch` plays the server, and the
// tests mostly judge the adapter by the list of requests that the stub recorded. The link is
// stored before an adapter is created, since the adapter keeps the link that it finds then.
// Version and accepted encoding live in the adapter, so several calls on one adapter build on each
// other.
afterEach(() => void vi.unstubAllGlobals());

/**
 * The user name is encoded as a single path segment: in `dana r@home` the space becomes %20 and
 * the @ becomes %40.
 */
const FILES = 'remote.php/dav/files/dana%20r%40home/Zarn';

test.each([
  ['nextcloud', ' cloud.example/ ', `https://cloud.example/${FILES}`],
  [
    'nextcloud',
    'cloud.example:8443/nc/index.php/apps/files/?dir=/',
    `https://cloud.example:8443/nc/${FILES}`,
  ],
  ['nextcloud', 'HTTP://cloud.example/apps/files/', `http://cloud.example/${FILES}`],
  ['nextcloud', 'https://cloud.example/remote.php/webdav', `https://cloud.example/${FILES}`],
  ['nextcloud', '', ''],
  ['webdav', 'dav.example:8443/Zarn//', 'https://dav.example:8443/Zarn'],
  ['webdav', 'ftp://dav.example/Zarn', ''],
  ['webdav', 'https://', ''],
  ['webdav', '[dav', ''],
] as const)('the folder of the %s address "%s" is "%s"', (kind, url, folder) => {
  expect(webdavFolder({ kind, url, user: 'dana r@home' })).toBe(folder);
});

// A new adapter knows no version, so `write` skips the lookup and the condition, and its only
// request is the PUT that gets this status. That matters for 404, which is an error for an upload
// but means "no copy yet" for a read.
test.each([
  [401, 'new-password', 'WebDAV: wrong username or password'],
  [403, undefined, 'WebDAV: no permission for that folder'],
  [404, 'create-folder', 'WebDAV 404. The folder for your copy is no longer on the server'],
  [405, undefined, 'WebDAV 405. There is no WebDAV folder at that address'],
  [409, 'create-folder', 'WebDAV 409. The folder for your copy is no longer on the server'],
  [423, 'wait', 'WebDAV 423. Another program is using the file. Zarn will try again shortly'],
  [503, 'wait', 'WebDAV 503. The server is busy. Zarn will try again shortly'],
  [507, undefined, 'WebDAV: the server has no room left'],
])('status %i (remedy: %s) reads "%s"', async (status, remedy, message) => {
  settings.setWebdav({ url: 'dav.example', user: 'dana' });
  vi.stubGlobal('fetch', async () => new Response(null, { status }));
  const error: unknown = await webdavAdapter()
    .write('{}')
    .catch((reason: unknown) => reason);
  // A null from `remedyOf` is turned into undefined, to match the rows without a remedy.
  expect([error, remedyOf(error) ?? undefined]).toMatchObject([{ name: 'Error', message }, remedy]);
});

describe('the version of the copy', () => {
  interface DavServer {
    text: string;
    /** How the server tells versions: by ETag, by modification time, or not at all. */
    headers: () => Record<string, string>;
    /** Answers an upload with conditions. Undefined ignores them. */
    onCondition?: () => Response | Promise<Response>;
    sent: string[];
  }

  function serve(server: Omit<DavServer, 'sent'>): DavServer {
    settings.setWebdav({ url: 'dav.example', user: 'dana' });
    const sent: string[] = [];
    vi.stubGlobal('fetch', async (_: string, { method = '', headers, body }: RequestInit) => {
      // Covers both conditions that the adapter can send, `If-Match` and `If-None-Match`.
      const isConditional = Object.keys(headers ?? {}).some(name => name.startsWith('If-'));
      sent.push(method + (isConditional ? ' if' : ''));
      // Answered before the text is stored, so a refused upload leaves the copy as it was.
      if (isConditional && server.onCondition) return server.onCondition();
      if (method === 'PUT') server.text = String(body);
      // The headers are made after the text was replaced, so the answer to a PUT carries the
      // version of the new text.
      return new Response(method === 'GET' ? server.text : null, { headers: server.headers() });
    });
    // Returns the same object that the stub uses, so a test sees each change to `text`.
    return Object.assign(server, { sent });
  }

  // The version is the text itself in quotes, read at each call. The leading quote makes it a
  // strong ETag, the kind that the adapter sends in `If-Match`.
  const etag = (server: { text: string }) => (): Record<string, string> => ({ ETag: `"${server.text}"` });

  test.each<[string, () => Response | Promise<Response>]>([
    ['doesn’t allow other sites to send conditions', () => Promise.reject(new TypeError())],
    ['refuses its own ETag', () => new Response(null, { status: 412 })],
  ])('a server that %s is written without them', async (_, onCondition) => {
    // `server` is used inside a function because it has no value yet while this object is being
    // built.
    const server = serve({ text: '{"gear":[]}', headers: () => etag(server)(), onCondition });
    const adapter = webdavAdapter();
    await adapter.read();
    await adapter.write('{"gear":[1]}');
    await adapter.write('{"gear":[2]}');
    expect(server.text).toBe('{"gear":[2]}');
    // The first write sends HEAD, the conditional PUT, a HEAD that finds the version unchanged,
    // and a plain PUT. The adapter then stops using conditions, so the second write sends only
    // HEAD and a plain PUT.
    expect(server.sent.filter(method => method === 'PUT if')).toHaveLength(1);
  });

  test('a modification time counts only once its second is over', async () => {
    const server = serve({ text: '{"gear":[]}', headers: () => ({ 'Last-Modified': 'now' }) });
    // Only `Date` is faked. It stands still until the test moves it, while promises and timers run
    // as usual.
    vi.useFakeTimers({ toFake: ['Date'] });
    const adapter = webdavAdapter();
    await adapter.read();
    // No time has passed since the version was first seen, so the read is uncertain and
    // `hasChanged` says true without asking the server.
    expect(await adapter.hasChanged?.()).toBe(true);
    // The limit is exclusive: at exactly 2000 ms the next read is certain, because the unchanged
    // version keeps the time at which it was first seen.
    vi.setSystemTime(Date.now() + 2000);
    await adapter.read();
    // Emptied in place, because the stub goes on pushing to this same array.
    server.sent.length = 0;
    expect([await adapter.hasChanged?.(), server.sent]).toEqual([false, ['HEAD']]);
    vi.useRealTimers();
  });
});

describe('the two forms of the credentials', () => {
  /** Starts a server that accepts one form, or none. `sent` lists the form of each request. */
  function serve(pass: string, accepts: string): { accepts: string; sent: string[] } {
    settings.setWebdav({ url: 'dav.example', user: 'dana', pass });
    const server = { accepts, sent: [] as string[] };
    vi.stubGlobal('fetch', async (_: string, { headers }: { headers: { Authorization: string } }) => {
      const form = atob(headers.Authorization.slice('Basic '.length)) === 'dana:pä' ? 'latin1' : 'utf8';
      server.sent.push(form);
      return new Response(null, { status: form === server.accepts ? 404 : 401 });
    });
    return server;
  }

  // "plain" has no character that the two forms encode differently, and "€" doesn't exist in
  // Latin-1, so neither password has a second form to try.
  test.each(['plain', 'ä€'])('the password "%s" has one form, and is not retried', async pass => {
    const { sent } = serve(pass, 'none');
    await expect(webdavAdapter().read()).rejects.toThrow('wrong username or password');
    expect(sent).toEqual(['utf8']);
  });

  test('the one that works is sent first at the next start, also after two refusals at once', async () => {
    const { sent } = serve('pä', 'latin1');
    const adapter = webdavAdapter();
    await Promise.all([adapter.read(), adapter.read()]);
    await webdavAdapter().read();
    // The two reads each start with a HEAD in UTF-8 and repeat it in Latin-1. What follows is
    // their GETs and the new adapter's HEAD and GET, all in the accepted form.
    expect(sent.slice(0, 4)).toEqual(['utf8', 'utf8', 'latin1', 'latin1']);
    expect(new Set(sent.slice(4))).toEqual(new Set(['latin1']));
  });

  test('once both were refused they alternate, until one gets in', async () => {
    const server = serve('pä', 'none');
    const adapter = webdavAdapter();
    for (let tries = 0; tries < 4; tries++) await expect(adapter.read()).rejects.toThrow();
    // A refused HEAD ends the read before its GET. The first read therefore sends two requests,
    // one per form, and the next three send one each.
    expect(server.sent).toEqual(['utf8', 'latin1', 'utf8', 'latin1', 'utf8']);
    server.accepts = 'latin1';
    await adapter.read();
    expect(settings.webdav().latin1).toBe(true);
  });

  test('an answer after a sign-out stores nothing', async () => {
    serve('pä', 'latin1');
    const adapter = webdavAdapter();
    const reading = adapter.read();
    // Runs while the first request is still open. The retry is accepted later, but by then the
    // stored link no longer equals the adapter's, so the form isn't saved.
    adapter.signOut?.();
    await reading;
    expect(localStorage.getItem('huvo-webdav')).toBeNull();
  });
});
