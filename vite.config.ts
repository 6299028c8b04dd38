import { spawnSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { defineConfig, minifySync, type Plugin } from 'vite';
import { securityPolicy } from './app/core/policy.ts';
import { SUPPORT, UPDATE_FEED } from './app/core/settings.ts';
import { palettes } from './app/core/ui/styles/colours.ts';
import { offlineWorker } from './scripts/offline-worker.mjs';
import { isRestricted, PUBLIC_PAGES, restrictedPagesLoadNoStore } from './scripts/public-pages.mjs';
import { recognitionFiles } from './scripts/recognition-files.mjs';

const root = resolve(import.meta.dirname, 'app');
const pages = readdirSync(root).filter(name => name.endsWith('.html'));

/** Writes the scripts of app/inline/ into the pages, so that they run even if no other file arrives. */
const inlineScripts = (): Plugin => ({
  name: 'inline-scripts',
  transformIndexHtml: {
    order: 'pre',
    handler: html =>
      html.replace(
        /<script src="(\.\/inline\/[^"]+)">/g,
        // The browser hashes a script with these line ends, whatever the file has.
        (_, path) => `<script>\n${readFileSync(resolve(root, path), 'utf8').replaceAll('\r\n', '\n')}`,
      ),
  },
});

/**
 * Puts the charset and the security policy at the start of every page. A meta tag makes the policy apply on any host.
 */
const charsetAndPolicy = (): Plugin => ({
  name: 'charset-and-policy',
  transformIndexHtml: (html, { filename }) => {
    const inline = [...html.matchAll(/<script>([^]*?)<\/script>/g)].map(([, code = '']) => code);
    const content = securityPolicy(
      isRestricted(basename(filename)) ? 'public' : 'app',
      inline.map(code => `'sha256-${hash('sha256', code, 'base64')}'`),
    );
    return [{ charset: 'utf-8' }, { 'http-equiv': 'Content-Security-Policy', content }].map(attrs => ({
      tag: 'meta',
      attrs,
      injectTo: 'head-prepend',
    }));
  },
});

/** Fills build settings into the pages without scripts. */
const settings = (): Plugin => ({
  name: 'settings-in-pages',
  transformIndexHtml: html => html.replaceAll('%SUPPORT%', SUPPORT).replaceAll('%UPDATE_FEED%', UPDATE_FEED),
});

const LINK = /\s*<link rel="stylesheet"[^>]*>/;
const BASE_LINK = /\s*<link rel="stylesheet"[^>]*\/styles-[^>]*>/;

/**
 * Vite links the views' stylesheets before the global one, which would then override them. This restores the order.
 */
const baseStylesFirst = (): Plugin => ({
  name: 'base-styles-first',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const [base = ''] = BASE_LINK.exec(html) ?? [];
      return html.replace(base, '').replace(LINK, first => base + first);
    },
  },
});

/**
 * Writes the stylesheets of the public pages into them. Otherwise an invoice could arrive without its styles, or stay blank
 * while they are on their way.
 */
const stylesInPublicPages = (): Plugin => ({
  name: 'styles-in-public-pages',
  transformIndexHtml: {
    order: 'post',
    handler(html, { filename, bundle }) {
      if (!bundle || !PUBLIC_PAGES.includes(basename(filename))) return html;
      return html.replace(/<link rel="stylesheet" crossorigin href="\.\/([^"]+)">/g, (_, path: string) => {
        const file = bundle[path];
        if (file?.type !== 'asset') throw new Error(`${path} is missing`);
        // The stylesheet was in assets/, one folder below the page.
        return `<style>${String(file.source).trim().replaceAll('url(../', 'url(./')}</style>`;
      });
    },
  },
});

const MODULE = /\s*<script type="module"[^>]*><\/script>/;

/** Moves a page's module to its end, so that it never starts in a page that was cut off on its way. Vite puts it at the top. */
const moduleLast = (): Plugin => ({
  name: 'module-last',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const [module = ''] = MODULE.exec(html) ?? [];
      return html.replace(module, '').replace(/\s*<\/body>/, end => module + end);
    },
  },
});

const PRELOAD = /\s*<link rel="modulepreload"[^>]*>/g;
const NEEDED =
  /<script( type="module" crossorigin)? src="([^"]+)"|<link rel="stylesheet" crossorigin href="([^"]+)"/g;
const POLICY = /<meta http-equiv="Content-Security-Policy"[^>]*>/;

/**
 * Preloads every script and stylesheet at the top of the page. Chromium doesn't look ahead for them if the security policy
 * is a meta tag: on a slow connection, each would wait for the one before it.
 */
const filesTogether = (): Plugin => ({
  name: 'files-together',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const needed = [...html.matchAll(NEEDED)].map(([, module, script, styles]) => {
        if (styles) return `<link rel="preload" as="style" crossorigin href="${styles}">`;
        return module
          ? `<link rel="modulepreload" crossorigin href="${script}">`
          : `<link rel="preload" as="script" href="${script}">`;
      });
      const preloads = [...needed, ...(html.match(PRELOAD) ?? [])]
        .map(link => `\n    ${link.trim()}`)
        .join('');
      return html.replace(PRELOAD, '').replace(POLICY, policy => policy + preloads);
    },
  },
});

/** Minifies the libraries that load as classic scripts. Vite copies them as they are, comments included. */
const smallClassicScripts = (): Plugin => ({
  name: 'small-classic-scripts',
  generateBundle(_, bundle) {
    for (const file of Object.values(bundle))
      if (file.type === 'asset' && file.originalFileNames.some(name => name.endsWith('.js')))
        file.source = minifySync(file.fileName, String(file.source), { module: false }).code;
  },
});

/** Stamps a production build with its revision and that revision's date. Outside a git checkout both stay empty. */
const buildStamp = (): Plugin => ({
  name: 'build-stamp',
  apply: 'build',
  config() {
    const { stdout } = spawnSync('git', ['log', '-1', '--format=%H %cs'], { cwd: root, encoding: 'utf8' });
    const [revision = '', date = ''] = (stdout ?? '').trim().split(' ');
    return {
      define: {
        'import.meta.env.ZARN_BUILD': JSON.stringify(revision.slice(0, 7)),
        'import.meta.env.ZARN_BUILT': JSON.stringify(date),
      },
    };
  },
});

export default defineConfig({
  plugins: [
    buildStamp(),
    inlineScripts(),
    charsetAndPolicy(),
    settings(),
    baseStylesFirst(),
    stylesInPublicPages(),
    moduleLast(),
    filesTogether(),
    smallClassicScripts(),
    restrictedPagesLoadNoStore(),
    recognitionFiles(),
    offlineWorker(),
  ],
  css: { postcss: { plugins: [palettes] } },
  root,
  // Relative URLs let the same build run in any folder of any site, and in the shells.
  base: './',
  build: {
    outDir: resolve(import.meta.dirname, 'dist'),
    emptyOutDir: true,
    target: 'es2022',
    // Vite's polyfill is part of a module, so it would run only after the files that it should preload have loaded.
    modulePreload: { polyfill: false },
    rollupOptions: { input: pages.map(name => resolve(root, name)) },
  },
});
