import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { defineConfig } from 'vite';

const root = resolve(import.meta.dirname, 'app');
const pages = readdirSync(root).filter(name => name.endsWith('.html'));

export default defineConfig({
  root,
  // Every address is relative: the same build runs in any folder of any site, on a fixed port and in a shell.
  base: './',
  build: {
    outDir: resolve(import.meta.dirname, 'dist'),
    emptyOutDir: true,
    target: 'es2022',
    rollupOptions: { input: pages.map(name => resolve(root, name)) },
  },
});
