import { resolve } from 'node:path';
import { build } from 'vite';
import { root } from './setup.mjs';

/**
 * Bundles the desktop shell's program (main.js) and its page bridge (bridge.cjs).
 * @param {string} outDir
 */
export async function buildShell(outDir) {
  /** @type {['main' | 'bridge', 'es' | 'cjs', string][]} */
  const bundles = [
    ['main', 'es', 'main.js'],
    ['bridge', 'cjs', 'bridge.cjs'],
  ];
  // One build for each, so that they share no chunk: Electron loads the bridge only from a single file.
  for (const [entry, format, entryFileNames] of bundles)
    await build({
      configFile: false,
      root: resolve(root, 'desktop'),
      logLevel: 'warn',
      ssr: { noExternal: true, external: ['electron', 'electron-updater'] },
      build: {
        ssr: `${entry}.ts`,
        outDir,
        emptyOutDir: false,
        target: 'es2022',
        rollupOptions: { output: { format, entryFileNames } },
      },
    });
}
