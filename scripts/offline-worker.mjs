// Builds the service worker, and gives it the list of the build's files.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { build } from 'vite';
import { root } from './setup.mjs';

const WORKER = 'sw.js';
const SOURCE = resolve(root, 'app/offline/worker/worker.ts');

/**
 * Large files that few people need are stored when they are first used, not on the first visit. The module that loads
 * them says so in a comment, which names their package or their folder in the build.
 */
const ON_FIRST_USE = /@stored-on-first-use (\S+)/g;

/**
 * @param {string | Buffer} content
 * @param {'base64' | 'hex'} encoding
 */
const sha256 = (content, encoding) => createHash('sha256').update(content).digest(encoding);

/** @returns {import('vite').Plugin} */
export function offlineWorker() {
  /** @type {Set<string>} */
  const parts = new Set();
  /** @type {Set<string>} */
  const firstUse = new Set();
  let revision = '';

  return {
    name: 'offline-worker',
    apply: 'build',
    configResolved({ define }) {
      revision = JSON.parse(define?.['import.meta.env.ZARN_BUILD'] || '""') || 'dev';
    },
    transform: {
      order: 'pre',
      handler(code) {
        for (const [, part = ''] of code.matchAll(ON_FIRST_USE)) parts.add(part);
      },
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const workers = [...this.getModuleIds()].filter(id => id.includes('?worker'));
        for (const file of Object.values(bundle)) {
          const sources =
            file.type === 'chunk'
              ? file.moduleIds
              : // Vite doesn't record the source of a bundled web worker, but names the file after it.
                [...file.originalFileNames, ...workers.filter(id => isNamedAfter(file.fileName, id))];
          const belongs = [...parts].some(
            part =>
              file.fileName.startsWith(`${part}/`) ||
              (sources.length && sources.every(id => id.includes(`node_modules/${part}/`))),
          );
          if (belongs) firstUse.add(file.fileName);
        }
      },
    },
    async writeBundle({ dir = '' }) {
      const code = await workerCode();
      const paths = readdirSync(dir, { recursive: true, encoding: 'utf8' })
        .map(path => path.replaceAll('\\', '/'))
        .filter(path => path !== WORKER && !path.endsWith('.map') && statSync(resolve(dir, path)).isFile())
        .sort();
      /** @param {boolean} wanted */
      const hashes = wanted =>
        Object.fromEntries(
          paths
            .filter(path => firstUse.has(path) === wanted)
            .map(path => [path, sha256(readFileSync(resolve(dir, path)), 'base64')]),
        );
      const lists = { files: hashes(false), firstUse: hashes(true) };
      const hash = sha256(JSON.stringify(lists) + code, 'hex').slice(0, 8);
      const list = JSON.stringify({ build: revision, hash, ...lists });
      writeFileSync(resolve(dir, WORKER), `const BUILD_FILES=${list};\n${code}`);
    },
  };
}

/**
 * @param {string} fileName
 * @param {string} id
 */
const isNamedAfter = (fileName, id) =>
  basename(fileName).startsWith(`${basename(id.replace(/\?.*/, '')).replace(/\.\w+$/, '')}-`);

/** Bundles the worker into one classic script, because not every browser supports modules in service workers. */
async function workerCode() {
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'es2022',
      rollupOptions: { input: SOURCE, output: { format: 'iife' } },
    },
  });
  const [{ output } = { output: [] }] = /** @type {import('vite').Rolldown.RolldownOutput[]} */ (
    [result].flat()
  );
  const [chunk] = output;
  if (chunk?.type !== 'chunk') throw new Error('The service worker was not built');
  return chunk.code;
}
