/*
 * Runs the real request handler, sign-in returns and one-time pages behind a real server on a free
 * port, over a temporary folder. The window and the web browser are replaced by arrays that record
 * the addresses they were given. A sign-in test starts a sign-in, takes its address from there and
 * then plays the browser by sending plain HTTP requests. The variables below are shared by the
 * tests and reset before each one. The port tests start servers of their own.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, request as send, type IncomingMessage, type Server } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { DESKTOP_TOKEN } from '../../app/core/settings';
import { oneTimePages, type OneTimePages } from '../sign-in/one-time-pages';
import { handler } from './handler';
import { startServer, type LocalServer } from './listen';
import { signInReturns, type SignInReturns } from './returns';

const run = promisify(execFile);

let parent: string;
let server: LocalServer;
/**
 * Empty until the server has its port. The handler and the pages are made before that, so they get
 * a function that reads it at each request.
 */
let origin = '';
let safe = true;
let pages: OneTimePages;
let returns: SignInReturns;
const opened: string[] = [];
const loaded: string[] = [];
const bringBack = vi.fn();

beforeAll(async () => {
  parent = await mkdtemp(join(tmpdir(), 'zarn-desktop-'));
  const folder = join(parent, 'app');
  // A folder whose name has an extension, so a request for it is treated as one for a file and not
  // as a link into the app.
  await mkdir(join(folder, 'assets.d'), { recursive: true });
  // Its path begins with the path of the served folder. Comparing the two without a trailing
  // separator would let requests into it.
  await mkdir(join(parent, 'app-secret'));
  await writeFile(join(folder, 'index.html'), 'the app');
  await writeFile(join(folder, 'a b.MJS'), 'export {}');
  await writeFile(join(folder, 'sw.js'), 'worker');
  await writeFile(join(parent, 'secret.txt'), 'secret');
  await writeFile(join(parent, 'app-secret/secret.txt'), 'secret');

  // The function reads `safe` at each call, so a test can make the address unsafe after everything
  // is set up.
  const shared = {
    signinSafe: () => safe,
    openInBrowser: (address: string) => void opened.push(address),
  };
  pages = oneTimePages({ ...shared, origin: () => origin, bringBack });
  const mainWindow = { exists: () => true, bringBack, load: (address: string) => void loaded.push(address) };
  returns = signInReturns({ ...shared, mainWindow });
  server = await startServer(handler({ folder, origin: () => origin, pages, returns }), { port: 0 });
  origin = `http://localhost:${server.port}`;
});
afterAll(async () => {
  await server.close();
  await rm(parent, { recursive: true });
});
beforeEach(() => {
  safe = true;
  // Emptied in place, because the callbacks made in `beforeAll` push into these same arrays.
  opened.length = 0;
  loaded.length = 0;
  bringBack.mockClear();
});
// Also runs after a failed test, so fake timers can't leak into the next one.
afterEach(() => void vi.useRealTimers());

interface Reply {
  status: number;
  text: string;
  headers: IncomingMessage['headers'];
}

/** Sends the path as it is. `fetch` would tidy it first. */
const ask = (path: string, options: object = {}, body = ''): Promise<Reply> =>
  new Promise((resolve, reject) => {
    const request = send({ host: '127.0.0.1', port: server.port, path, ...options }, response => {
      let text = '';
      response.setEncoding('utf8');
      response.on('data', (part: string) => void (text += part));
      response.on('end', () =>
        resolve({ status: response.statusCode ?? 0, text, headers: response.headers }),
      );
    });
    // A connection dropped before the reply ends up here. The test of an overlong answer relies on
    // this rejection.
    request.on('error', reject);
    request.end(body);
  });

describe('the files of the app', () => {
  // An encoded slash is no separator to the URL parser, so such a path reaches the file code
  // whole. "/..%2fapp-secret%2fsecret.txt" decodes to "/../app-secret/secret.txt", which lands
  // beside the served folder and gets 403. Refusals have no body and so no content type.
  test.each([
    ['/', 200, 'the app', 'text/html; charset=utf-8'],
    ['/bookings/today?x=1', 200, 'the app', 'text/html; charset=utf-8'],
    ['/a%20b.MJS', 200, 'export {}', 'text/javascript; charset=utf-8'],
    ['/sw.js', 404, 'Not used in the desktop app', 'text/plain'],
    ['/none.js', 404, 'Not found', 'text/plain'],
    ['/assets.d', 404, 'Not found', 'text/plain'],
    ['//', 400, '', undefined],
    ['//elsewhere.example/index.html', 400, '', undefined],
    ['/%zz', 400, '', undefined],
    ['/a%00.html', 400, '', undefined],
    ['/..%2fsecret.txt', 403, '', undefined],
    ['/..%2fapp-secret%2fsecret.txt', 403, '', undefined],
    ['/%2e%2e%2f%2e%2e%2fetc%2fpasswd', 403, '', undefined],
  ])('%s is answered %i', async (path, status, text, type) => {
    const reply = await ask(path);
    expect(reply).toMatchObject({ status, text });
    expect(reply.headers['content-type']).toBe(type);
  });

  test('only GET and HEAD are answered, even if the body never ends', async () => {
    expect(await ask('/', { method: 'HEAD' })).toMatchObject({ status: 200, text: '' });
    expect(await ask('/', { method: 'PUT' }, 'x')).toMatchObject({ status: 405, text: '' });

    const socket = connect(server.port, '127.0.0.1');
    // Writes can still fail once the server has hung up, and an error event without a listener
    // would be thrown.
    socket.on('error', () => {});
    const closed = new Promise(resolve => socket.on('close', resolve));
    socket.write('POST / HTTP/1.1\r\nHost: localhost\r\nTransfer-Encoding: chunked\r\n\r\n');
    // Sends one five-byte chunk after another and never the empty chunk that ends a body. The test
    // goes on only if the server closes the connection by itself.
    const endless = setInterval(() => socket.write('5\r\nhello\r\n'), 5);
    await closed;
    clearInterval(endless);
  });

  test('no path leads curl out of the folder, and a flood of requests is answered', async () => {
    for (const path of [
      '/../secret.txt',
      '/./../../secret.txt',
      '/..\\secret.txt',
      '/index.html/../../secret.txt',
    ]) {
      // Without `--path-as-is`, curl would resolve the dots itself. The server's URL parser does
      // it here: each of these paths becomes "/secret.txt", which the served folder doesn't have.
      const { stdout } = await run('curl', ['-s', '--path-as-is', `http://127.0.0.1:${server.port}${path}`]);
      expect(stdout).not.toContain('secret\n');
      expect(stdout).not.toBe('secret');
    }
    const flood = await Promise.all(
      Array.from({ length: 1000 }, () => ask('/').then(({ status }) => status)),
    );
    expect(new Set(flood)).toEqual(new Set([200]));
  });
});

describe('a Dropbox or Microsoft sign-in', () => {
  const page = 'https://www.dropbox.com/oauth2/authorize?state=zarn-abc';

  test('its answer goes to the window, once', async () => {
    expect(returns.openSignIn(page)).toBe(true);
    expect(opened).toEqual([page]);
    // "%2B" is an encoded plus sign. It must stay encoded on its way to the window, since a bare
    // plus in a query is read as a space.
    const answer = '/?state=zarn-abc&code=a%2Bb';
    expect((await ask(answer)).text).toContain('Almost done');
    expect(loaded).toEqual([`${origin}/?state=zarn-abc&code=a%2Bb`]);
    // The first answer used up the state, so repeating it, as reloading the tab would, loads
    // nothing into the window.
    expect((await ask(answer)).text).toContain('This sign-in has expired');
    // With the shell's token in the user agent, the same address counts as the window's own
    // request and gets the app.
    const fromWindow = { headers: { 'user-agent': `Mozilla/5.0 ${DESKTOP_TOKEN}1.0` } };
    expect((await ask(answer, fromWindow)).text).toBe('the app');
    expect(loaded).toHaveLength(1);
  });

  test('a refusal is passed on too, and forgotten states are not awaited', async () => {
    // Must come before the sign-in, whose timer is made by the `setTimeout` in force at that
    // moment. Other time functions stay real while requests travel.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    returns.openSignIn(page);
    expect((await ask('/?state=zarn-abc&error=access_denied')).text).toContain('Sign-in not finished');
    // The refusal removed the state, so this registers it anew with a full half hour, which the
    // next line uses up exactly.
    returns.openSignIn(page);
    vi.advanceTimersByTime(30 * 60_000);
    expect((await ask('/?state=zarn-abc&code=1')).text).toContain('This sign-in has expired');
    expect(loaded).toHaveLength(1);
  });

  // The second address only begins with a known host, and hosts are compared whole. The last row
  // is a valid page, turned down because the address is unsafe.
  test.each([
    ['http://www.dropbox.com/oauth2/authorize', true],
    ['https://www.dropbox.com.elsewhere.example/', true],
    ['file:///etc/passwd', true],
    ['not an address', true],
    [null, true],
    [page, false],
  ])('%s is not opened (address safe: %s)', (address, isSafe) => {
    safe = isSafe;
    expect(returns.openSignIn(address)).toBe(false);
    expect(opened).toEqual([]);
  });
});

describe('a one-time page', () => {
  const request = { client: 'c', scope: 's</script>', hint: '' };
  // The path and query of the page opened last, nonce included, such as "/__zarn/google?n=...".
  const path = (): string => (opened.at(-1) ?? '').slice(origin.length);
  const keyIn = (text: string): string => /"key":"([^"]+)"/.exec(text)?.[1] ?? '';
  const post = (key: string, body: string, headers: object = {}): Promise<Reply> => {
    // Everything a valid answer needs. `headers` comes last, so a test can spoil one value at a
    // time.
    const all = { origin, 'content-type': 'application/json', 'x-zarn-key': key, ...headers };
    return ask(path(), { method: 'POST', headers: all }, body);
  };

  test('is served once, and its answer is taken once', async () => {
    // Not awaited yet: the promise settles only when the page posts. The address is recorded
    // before the call returns, so `path()` works at once.
    const answered = pages.googleSignIn(request);
    const { text, headers } = await ask(path());
    // The scope holds a closing script tag. Its "<" must arrive escaped, or it would end the
    // element that carries the values.
    expect(text).toContain('"scope":"s\\u003c/script>"');
    expect(headers['content-security-policy']).toContain("default-src 'none'");
    expect((await ask(path())).text).toContain('was already opened');
    expect((await post(keyIn(text), '{"access_token":"t"}')).status).toBe(204);
    expect(await answered).toEqual({ access_token: 't' });
    expect(bringBack).toHaveBeenCalledOnce();
    expect((await post(keyIn(text), '{}')).text).toContain('This sign-in has expired');
  });

  test('only the page itself can answer', async () => {
    const answered = pages.googleSignIn(request);
    // The key is made when the page is served, so nothing can be posted before that.
    expect((await post('', '{}')).status).toBe(403);
    const key = keyIn((await ask(path())).text);
    expect((await post('other', '{}')).status).toBe(403);
    expect((await post(key, '{}', { origin: 'https://elsewhere.example' })).status).toBe(403);
    expect((await post(key, '{}', { 'content-type': 'text/plain' })).status).toBe(403);
    // 70,000 characters exceed the limit of 65,536, so the server cuts the connection. The sign-in
    // stays pending, and the same key works in the next post.
    await expect(post(key, 'x'.repeat(70_000))).rejects.toThrow();
    // Valid JSON, but not an object. The page still gets 204, while the waiting request learns
    // that the answer was unreadable.
    expect((await post(key, 'null')).status).toBe(204);
    expect(await answered).toEqual({ error: 'unreadable' });
  });

  test('a newer one replaces it, and it waits five minutes', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const first = pages.googleSignIn(request);
    const second = pages.icloudSignIn({ container: 'iCloud.com.example', apiToken: 'a1', environment: '' });
    expect(await first).toEqual({ error: 'replaced' });
    // The nonce is that of the waiting iCloud page, but the path names the other kind. Both must
    // match.
    expect((await ask(path().replace('icloud', 'google'))).status).toBe(404);
    vi.advanceTimersByTime(5 * 60_000);
    expect(await second).toEqual({ error: 'timed_out' });
  });

  test('odd values and an unsafe address are refused', async () => {
    // The container lacks the "iCloud." prefix, and the token below has a character other than
    // letters and digits. Either is turned down before a page is opened.
    expect(await pages.icloudSignIn({ container: 'x', apiToken: 'a' })).toEqual({ error: 'refused' });
    expect(await pages.icloudSignIn({ container: 'iCloud.x', apiToken: 'a&b' })).toEqual({
      error: 'refused',
    });
    safe = false;
    expect(await pages.googleSignIn(request)).toEqual({ error: 'address_taken' });
    expect(opened).toEqual([]);
  });
});

describe('the port', () => {
  const ok = (): void => {};
  // Lets the system choose a port, then closes it so that a test can bind it by number.
  const free = async (): Promise<number> => {
    const probe = await startServer(ok, { port: 0 });
    await probe.close();
    return probe.port;
  };

  const hold = async (port: number, host: string): Promise<Server> => {
    const other = createServer().listen(port, host);
    await once(other, 'listening');
    return other;
  };

  test('the usual port is awaited, and then the next free one is taken', async () => {
    const port = await free();
    const other = await hold(port, '127.0.0.1');
    // All eight tries fail, with pauses of 1 to 8 ms, 36 ms in total. Then the search goes on from
    // `port + 1`.
    const started = await startServer(ok, { port, pause: 1 });
    expect(started.busy).toBeGreaterThan(port);
    expect(started.port).toBe(started.busy);
    await started.close();

    // Lets go of the port while the server is still retrying. Pauses of 20, 40, 60 ms and so on
    // leave it plenty of tries.
    setTimeout(() => other.close(), 20);
    const patient = await startServer(ok, { port, pause: 20 });
    expect(patient).toMatchObject({ port, busy: null });
    expect(await patient.loopbackShared).toBe(false);
    await patient.close();
  });

  test('another program on the IPv6 side is noticed', async () => {
    const port = await free();
    const other = await hold(port, '::1');
    // The IPv4 address is free, so the server starts on the usual port. Only its second listener,
    // on "::1", finds the port taken.
    const started = await startServer(ok, { port, pause: 1 });
    expect(await started.loopbackShared).toBe(true);
    await started.close();
    other.close();
  });
});
