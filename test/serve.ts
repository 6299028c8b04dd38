/** Builds the app and serves it for the journeys, from a subfolder, to catch URLs that assume the site's root. */
import { resolve } from 'node:path';
import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    /** The built app's address, ending in "/". */
    app: string;
  }
}

const root = resolve(import.meta.dirname, '..');
const configFile = resolve(root, 'vite.config.ts');
const base = '/apps/zarn/';
/** Build outside dist/, which `npm start` may be serving. */
const outDir = resolve(root, '.cache/journeys');

export default async function serve(project: TestProject): Promise<() => Promise<void>> {
  await build({ configFile, build: { outDir }, logLevel: 'warn' });
  const server = await preview({
    configFile,
    base,
    build: { outDir },
    logLevel: 'warn',
    preview: { port: 0, host: '127.0.0.1' },
  });
  const address = server.httpServer.address();
  if (!address || typeof address === 'string') throw new Error('The app could not be served');
  project.provide('app', `http://127.0.0.1:${address.port}${base}`);
  return () => server.close();
}
