/** Starts a Chromium that hides background tabs and uses the back-forward cache. Playwright's own does neither. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { chromium, type BrowserContext, type ConnectOverCDPTransport } from 'playwright';
import { onTestFinished } from 'vitest';
import { chromiumPath } from '../scripts/chromium.mjs';

/** The browser is closed when the test ends. */
export async function ordinaryBrowser(): Promise<BrowserContext> {
  const profile = await mkdtemp(join(tmpdir(), 'zarn-browser-'));
  const child = spawn(
    chromiumPath() ?? chromium.executablePath(),
    ['--headless', '--no-sandbox', '--remote-debugging-pipe', `--user-data-dir=${profile}`],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const [input, output] = child.stdio.slice(3) as [Writable, Readable];
  const exited = once(child, 'exit');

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
  onTestFinished(async () => {
    transport.close();
    await exited;
    await rm(profile, { recursive: true, force: true, maxRetries: 10 });
  });

  const browser = await chromium.connectOverCDP(transport);
  return browser.contexts()[0]!;
}
