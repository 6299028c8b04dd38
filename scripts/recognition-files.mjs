// Serves the files that tesseract.js fetches at run time, in development and in the build.
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { root } from './setup.mjs';

/** The folder beside the app's page. tesseract.js itself decides the names in it, so they can't carry a hash. */
const FOLDER = 'text-recognition';

const PACKED = /\.gz$/;
const CORE = 'tesseract.js-core/tesseract-core';
/**
 * Each file's place in node_modules. A device fetches the model and one of the cores, depending on its processor. The
 * model is served unpacked: many servers send a packed file with `Content-Encoding: gzip`. The browser would then
 * unpack it, and the offline worker refuse it because its hash is another one.
 */
const FILES = [
  'tesseract.js/dist/worker.min.js',
  'tesseract.js/LICENSE.md',
  `${CORE}-lstm.wasm.js`,
  `${CORE}-simd-lstm.wasm.js`,
  `${CORE}-relaxedsimd-lstm.wasm.js`,
  '@tesseract.js-data/eng/4.0.0_best_int/eng.traineddata.gz',
].map(path => ({
  name: path.slice(path.lastIndexOf('/') + 1).replace(PACKED, ''),
  path: resolve(root, 'node_modules', path),
}));

/** @param {string} path */
const contentOf = path => (PACKED.test(path) ? gunzipSync(readFileSync(path)) : readFileSync(path));

/** @returns {import('vite').Plugin} */
export const recognitionFiles = () => ({
  name: 'recognition-files',
  configureServer({ middlewares }) {
    middlewares.use(`/${FOLDER}/`, (request, response, next) => {
      const file = FILES.find(({ name }) => `/${name}` === request.url);
      if (!file) return next();
      if (file.name.endsWith('.js')) response.setHeader('Content-Type', 'text/javascript');
      response.end(contentOf(file.path));
    });
  },
  generateBundle() {
    for (const { name, path } of FILES)
      this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source: contentOf(path) });
  },
});
