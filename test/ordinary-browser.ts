/** Starts a Chromium that hides background tabs and uses the back-forward cache. Playwright's own does neither. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { chromium, type BrowserContext, type ConnectOverCDPTransport } from 'playwright';
import { onTestFinished } from 'vitest';
import { chromiumPath, WITHOUT_UNUSED_PARTS } from '../scripts/chromium.mjs';

/** Creates a folder for a browser's profile, which is deleted when the test ends. */
export async function newProfile(): Promise<string> {
  const profile = await mkdtemp(join(tmpdir(), 'zarn-browser-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 10 }));
  return profile;
}

interface OrdinaryBrowser {
  context: BrowserContext;
  /** Quits the browser, which first writes all of its data to the disk. */
  quit: () => Promise<void>;
  /** Kills every process of the browser at once, like an empty battery. */
  kill: () => Promise<void>;
}

/** The browser is closed when the test ends. */
export async function startBrowser(profile: string): Promise<OrdinaryBrowser> {
  const child = spawn(
    chromiumPath() ?? chromium.executablePath(),
    [
      '--headless',
      '--no-sandbox',
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      WITHOUT_UNUSED_PARTS,
    ],
    // Its processes form a group of their own, so that they can be killed together.
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'], detached: true },
  );
  const [input, output] = child.stdio.slice(3) as [Writable, Readable];
  const exited = once(child, 'exit');
  // A killed browser no longer reads its commands.
  input.on('error', () => {});

  const transport: ConnectOverCDPTransport = {
    send(message) {
      // Focus emulation is what keeps a tab visible, and Playwright has no option to turn it off.
      const emulatesFocus = 'method' in message && message.method === 'Emulation.setFocusEmulationEnabled';
      input.write(
        `${JSON.stringify(emulatesFocus ? { ...message, params: { enabled: false } } : message)}\0`,
      );
    },
    close: () => void child.kill(),
  };
  let partial = '';
  output.setEncoding('utf8').on('data', (chunk: string) => {
    const messages = (partial + chunk).split('\0');
    partial = messages.pop() ?? '';
    for (const message of messages) transport.onmessage?.(JSON.parse(message) as object);
  });
  void exited.then(() => transport.onclose?.());

  const kill = async (): Promise<void> => {
    if (child.exitCode === null && child.signalCode === null) process.kill(-(child.pid ?? 0), 'SIGKILL');
    await exited;
  };
  onTestFinished(kill);

  const browser = await chromium.connectOverCDP(transport);
  const quit = async (): Promise<void> => {
    const session = await browser.newBrowserCDPSession();
    // The browser may be gone before it has answered.
    session.send('Browser.close').catch(() => {});
    await exited;
  };
  return { context: browser.contexts()[0]!, quit, kill };
}

/** A browser with a new profile. */
export const ordinaryBrowser = async (): Promise<BrowserContext> =>
  (await startBrowser(await newProfile())).context;
