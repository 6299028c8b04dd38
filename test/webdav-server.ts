/** A real WebDAV server for tests: `rclone serve webdav` over a temporary folder. */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Call, Reply } from './stand-ins/network.ts';
import { WEBDAV_LOGIN } from './webdav.ts';

interface WebdavServer {
  /** The served folder. */
  root: string;
  /** Sends a request to the server, whatever origin it names. */
  forward(call: Call): Promise<Reply>;
  stop(): Promise<void>;
}

/** Whether the tests that need the server can run. In CI they must, so there a missing program is an error. */
export function hasWebdavServer(): boolean {
  if (!spawnSync('rclone', ['version']).error) return true;
  if (process.env.CI === 'true') throw new Error('rclone is not installed');
  console.warn('Skipping the WebDAV tests: rclone is not installed.');
  return false;
}

export async function startWebdavServer(): Promise<WebdavServer> {
  const root = mkdtempSync(join(tmpdir(), 'zarn-webdav-'));
  const { user, pass } = WEBDAV_LOGIN;
  // Without a directory cache, the server sees at once what a test changes in the folder.
  const options = [
    '--addr=127.0.0.1:0',
    `--user=${user}`,
    `--pass=${pass}`,
    '--dir-cache-time=0',
    '--config=',
  ];
  const server = spawn('rclone', ['serve', 'webdav', root, ...options], {
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const origin = await new Promise<string>((resolve, reject) => {
    let log = '';
    server.stderr.on('data', chunk => {
      const address = /(http:\/\/127\.0\.0\.1:\d+)\//.exec((log += chunk))?.[1];
      if (address) resolve(address);
    });
    server.on('error', reject);
    server.on('exit', () => reject(new Error(`rclone stopped: ${log}`)));
  });

  return {
    root,
    async forward({ method, url, headers, body }) {
      const response = await fetch(origin + new URL(url).pathname, {
        method,
        headers,
        body: body || undefined,
      });
      // Leave out the headers that describe how this connection carried the body.
      const versions = [...response.headers].filter(([name]) => /^(etag|last-modified)$/.test(name));
      return {
        status: response.status,
        headers: Object.fromEntries(versions),
        body: await response.text(),
      };
    },
    async stop() {
      server.kill();
      await once(server, 'exit');
      rmSync(root, { recursive: true });
    },
  };
}

let shared: Promise<WebdavServer> | undefined;
let users = 0;

/**
 * Lets the browser tests, which can't start a program, use the server through Vitest's `commands`. Test files that run
 * at the same time share it.
 */
export const webdavCommands = {
  hasWebdavServer,
  async startWebdav(): Promise<void> {
    users++;
    await (shared ??= startWebdavServer());
  },
  forwardToWebdav: async (_context: unknown, call: Call) => (await shared)?.forward(call),
  async stopWebdav(): Promise<void> {
    if (!users || --users) return;
    const server = await shared;
    shared = undefined;
    await server?.stop();
  },
};
