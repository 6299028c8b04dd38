import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import { securityPolicy } from './app/core/policy.ts';
import { SUPPORT } from './app/core/settings.ts';
import { palettes } from './app/core/ui/styles/colours.ts';

const root = resolve(import.meta.dirname, 'app');
const pages = readdirSync(root).filter(name => name.endsWith('.html'));

/** The page's security policy, as its first word to the browser: it holds wherever the page is served from. */
const policy = (): Plugin => ({
  name: 'security-policy',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: { 'http-equiv': 'Content-Security-Policy', content: securityPolicy() },
      injectTo: 'head-prepend',
    },
  ],
});

/** The pages to read run no scripts, and name the support address all the same. */
const support = (): Plugin => ({
  name: 'support-address',
  transformIndexHtml: html => html.replaceAll('%SUPPORT%', SUPPORT),
});

export default defineConfig({
  plugins: [policy(), support()],
  css: { postcss: { plugins: [palettes] } },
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
