import { resolve } from 'node:path';
import { build } from 'vite';
import { root } from './setup.mjs';

/**
 * Bundles the desktop shell's program (main.cjs) and its page bridge (bridge.cjs).
 * @param {string} outDir
 */
export async function buildShell(outDir) {
  // Separate builds share no chunk: Electron loads the bridge only if it is a single CommonJS file.
  for (const entry of ['main', 'bridge'])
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
        rollupOptions: { output: { format: 'cjs', entryFileNames: '[name].cjs' } },
      },
    });
}
