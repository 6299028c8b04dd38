/** A minimal WebDriver client for WebKitGTK's MiniBrowser, the nearest thing to Safari that runs on Linux. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { vi } from 'vitest';

export interface WebKit {
  open(url: string): Promise<void>;
  resize(size: { width: number; height: number }): Promise<void>;
  /** Runs a function in the page. It can use only its arguments. */
  run<Args extends unknown[], Result>(
    script: (...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>>;
  /** Waits for the first element that matches an XPath, and clicks it. */
  click(xpath: string): Promise<void>;
  type(xpath: string, text: string): Promise<void>;
  waitFor(xpath: string): Promise<unknown>;
  screenshot(): Promise<Buffer>;
  close(): Promise<void>;
}

/**
 * Tries again every 100 ms for up to 90 seconds. Startup, clicking, typing and waiting all share
 * it.
 */
const PATIENCE = { timeout: 90_000, interval: 100 };

/**
 * Starts the driver on a free port, waits until it answers, and opens one browser session. The
 * methods returned all send their commands to that session, so the caller must call `close` to end
 * both.
 */
export async function launchWebKit(): Promise<WebKit> {
  const port = await freePort();
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore' });

  // Throws on an error status, which is what makes `vi.waitFor` try again. Without a body,
  // `JSON.stringify` gives undefined, so a GET carries none.
  async function send<Result>(method: string, path: string, body?: object): Promise<Result> {
    const response = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: JSON.stringify(body) });
    const { value } = (await response.json()) as { value: Result };
    if (!response.ok) throw new Error(`${path} ${JSON.stringify(body)}: ${JSON.stringify(value)}`);
    return value;
  }

  await vi.waitFor(() => send('GET', '/status'), PATIENCE);
  const browserOptions = { binary: miniBrowser(), args: ['--automation'] };
  const { sessionId } = await send<{ sessionId: string }>('POST', '/session', {
    capabilities: { alwaysMatch: { 'webkitgtk:browserOptions': browserOptions } },
  });
  const session = `/session/${sessionId}`;
  // WebDriver expects a JSON object with every POST, hence the empty default.
  const post = <Result = void>(path: string, body = {}) => send<Result>('POST', session + path, body);
  // WebDriver returns an element as an object with one fixed key. Taking its first value gives the
  // reference without spelling out that key.
  const element = async (xpath: string): Promise<string> =>
    `/element/${Object.values(await post<object>('/element', { using: 'xpath', value: xpath }))[0]}`;

  // Makes a single attempt. It throws even after scrolling, so that `vi.waitFor` looks the element
  // up afresh and clicks again.
  async function click(xpath: string): Promise<void> {
    const path = await element(xpath);
    await post(`${path}/click`).catch(async (cause: unknown) => {
      // The driver reports a control far down the page as "not interactable", so scroll before the next attempt.
      await post('/execute/sync', {
        script: `document.evaluate(arguments[0], document).iterateNext()?.scrollIntoView({ block: 'center', behavior: 'instant' })`,
        args: [xpath],
      });
      throw new Error(`Could not click ${xpath}`, { cause });
    });
  }

  return {
    open: url => post('/url', { url }),
    resize: size => post('/window/rect', size),
    // The function travels as source text, so it loses its closure. WebDriver waits for a promise
    // that the script returns, so async functions work too.
    run: (script, ...args) => post('/execute/sync', { script: `return (${script})(...arguments)`, args }),
    click: xpath => vi.waitFor(() => click(xpath), PATIENCE),
    type: (xpath, text) => vi.waitFor(async () => post(`${await element(xpath)}/value`, { text }), PATIENCE),
    waitFor: xpath => vi.waitFor(() => element(xpath), PATIENCE),
    screenshot: async () => Buffer.from(await send<string>('GET', `${session}/screenshot`), 'base64'),
    // The driver process is stopped even if ending the session fails.
    close: () => send<void>('DELETE', session).finally(() => driver.kill()),
  };
}

/**
 * The folder below `/usr/lib` is named after the machine's platform, so each one is tried and the
 * first with a MiniBrowser wins.
 */
function miniBrowser(): string {
  const found = readdirSync('/usr/lib')
    .map(platform => `/usr/lib/${platform}/webkit2gtk-4.1/MiniBrowser`)
    .find(existsSync);
  if (!found) throw new Error('MiniBrowser was not found. Install webkit2gtk-driver.');
  return found;
}

/**
 * Port 0 lets the system choose. The server is fully closed before the number is returned, so the
 * driver can listen there.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}
