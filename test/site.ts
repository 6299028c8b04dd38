/** Serves builds of the app to tests that stop the server, replace the build or break answers off. */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, resolve } from 'node:path';
import { build } from 'vite';
import type { BrowserContext } from 'playwright';
import { onTestFinished } from 'vitest';
import { device, openApp } from './app';

const root = resolve(import.meta.dirname, '..');

/** The build that all journeys share. */
export const FIRST_BUILD = resolve(root, '.cache/journeys');

/** Builds the app with another revision's stamp, as a later deploy does. */
export async function buildRevision(revision: string): Promise<string> {
  const outDir = resolve(root, `.cache/${revision}`);
  await build({
    configFile: resolve(root, 'vite.config.ts'),
    plugins: [
      {
        name: 'revision',
        enforce: 'post',
        config: () => ({ define: { 'import.meta.env.ZARN_BUILD': JSON.stringify(revision) } }),
      },
    ],
    build: { outDir },
    logLevel: 'warn',
  });
  return outDir;
}

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
};
const BASE = '/apps/zarn/';

export interface Site {
  /** The app's address, ending in "/". */
  readonly app: string;
  /** The folder of the build that is served now. */
  folder: string;
  /** The paths requested so far, relative to the app's folder. */
  readonly requests: string[];
  /** Answers a request in place of the build. Returns false to leave it to the build. */
  fault: ((path: string, response: ServerResponse) => boolean) | null;
  /** Whether the site can't be reached. */
  down: boolean;
}

export async function serveSite(folder = FIRST_BUILD): Promise<Site> {
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost');
    const path = decodeURIComponent(pathname).replace(BASE, '') || 'index.html';
    site.requests.push(path);
    if (site.down) return request.destroy();
    if (site.fault?.(path, response)) return;
    const file = resolve(site.folder, path);
    if (!pathname.startsWith(BASE) || !existsSync(file) || !statSync(file).isFile())
      return response.writeHead(404, { 'Content-Type': 'text/html' }).end('Not found');
    response
      .writeHead(200, { 'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream' })
      .end(readFileSync(file));
  });
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const site: Site = {
    app: `http://127.0.0.1:${port}${BASE}`,
    folder,
    requests: [],
    fault: null,
    down: false,
  };
  return site;
}

/** Visits the app once, and resolves when its offline copy is complete. */
export async function visit({ app }: Site, options?: Parameters<typeof device>[0]): Promise<BrowserContext> {
  const context = await device({ ...options, app, serviceWorker: true });
  const page = await openApp(context, app);
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated');
  await page.close();
  return context;
}
