/** The adapter's requests are checked against a real server in `contract.dom.test.ts`. */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { settings } from './registrations';
import { webdavAdapter, webdavFolder } from './webdav';

// Checks how a typed address becomes a folder, how refusals read, and how the adapter chooses
// between two encodings of a password. No request leaves the test: `fetch` is replaced by a stub
// that answers with a bare status. The stored link has to be set before `webdavAdapter()` is
// called, because the adapter reads it once, when it is created. The stubs are undone after each
// test.
afterEach(() => void vi.unstubAllGlobals());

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

test.each([
  [401, 'WebDAV: wrong username or password'],
  [403, 'WebDAV: no permission for that folder'],
  [507, 'WebDAV: the server has no room left'],
  [423, 'WebDAV 423'],
])('status %i reads "%s"', async (status, message) => {
  settings.setWebdav({ url: 'dav.example', user: 'dana' });
  vi.stubGlobal('fetch', async () => new Response(null, { status }));
  await expect(webdavAdapter().write('{}')).rejects.toMatchObject({ name: 'Error', message });
});

describe('the two forms of the credentials', () => {
  /** Starts a server that accepts one form, or none. `sent` lists the form of each request. */
  function serve(pass: string, accepts: string): { accepts: string; sent: string[] } {
    settings.setWebdav({ url: 'dav.example', user: 'dana', pass });
    const server = { accepts, sent: [] as string[] };
    vi.stubGlobal('fetch', async (_: string, { headers }: { headers: { Authorization: string } }) => {
      // `atob` gives one character per byte. In Latin-1 "ä" is one byte, so the text equals
      // `dana:pä`; in UTF-8 it is two bytes and the comparison fails.
      const form = atob(headers.Authorization.slice('Basic '.length)) === 'dana:pä' ? 'latin1' : 'utf8';
      server.sent.push(form);
      // A 404 stands for a successful login here: the adapter takes it for a missing copy, so
      // `read` doesn't fail.
      return new Response(null, { status: form === server.accepts ? 404 : 401 });
    });
    return server;
  }

  test.each(['plain', 'ä€'])('the password "%s" has one form, and is not retried', async pass => {
    const { sent } = serve(pass, 'none');
    await expect(webdavAdapter().read()).rejects.toThrow('wrong username or password');
    expect(sent).toEqual(['utf8']);
  });

  test('the one that works is sent first at the next start, also after two refusals at once', async () => {
    const { sent } = serve('pä', 'latin1');
    const adapter = webdavAdapter();
    // Both reads send UTF-8 before either is refused, and each then retries by itself. The fifth
    // request comes from a new adapter, which starts with the stored form.
    await Promise.all([adapter.read(), adapter.read()]);
    await webdavAdapter().read();
    expect(sent).toEqual(['utf8', 'utf8', 'latin1', 'latin1', 'latin1']);
  });

  test('once both were refused they alternate, until one gets in', async () => {
    const server = serve('pä', 'none');
    const adapter = webdavAdapter();
    for (let tries = 0; tries < 4; tries++) await expect(adapter.read()).rejects.toThrow();
    // The first read tries both forms, and the other three send one request each: 2 + 3 = 5. The
    // last was UTF-8, so Latin-1 is next.
    expect(server.sent).toEqual(['utf8', 'latin1', 'utf8', 'latin1', 'utf8']);
    server.accepts = 'latin1';
    await adapter.read();
    expect(settings.webdav().latin1).toBe(true);
  });

  test('an answer after a sign-out stores nothing', async () => {
    serve('pä', 'latin1');
    const adapter = webdavAdapter();
    const reading = adapter.read();
    adapter.signOut?.();
    await reading;
    expect(localStorage.getItem('huvo-webdav')).toBeNull();
  });
});
