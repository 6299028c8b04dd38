// `npm run bench`: runs the *.bench.ts files one after another in the browser and shows the figures they report.
// Arguments choose files, as in `npm run bench -- app/formats`. Without any, it also builds the app and weighs it.
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { gzipSync } from 'node:zlib';
import { PUBLIC_PAGES } from './public-pages.mjs';
import { installBrowser, installPackages, root, run } from './setup.mjs';

installPackages();
installBrowser();

/** @param {string} file */
const built = file => readFileSync(resolve(root, 'dist', file));

/**
 * Returns the scripts and styles that a built page names: its entry and the entry's static imports.
 * @param {string} page
 */
const filesOf = page => {
  const named = [...String(built(page)).matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)];
  // Preloaded files are named twice.
  return [...new Set(named.map(([, file]) => file ?? ''))];
};

/**
 * Returns the list of the build's files, which is at the start of the service worker.
 * @returns {import('../app/offline/worker/build').BuildManifest}
 */
const buildFiles = () => JSON.parse(/^const BUILD_FILES=(.*);$/m.exec(String(built('sw.js')))?.[1] ?? '');

/**
 * @param {string} what
 * @param {string[]} files
 * @param {number} wanted in KB
 */
function reportSize(what, files, wanted) {
  const size = files.reduce((sum, file) => sum + gzipSync(built(file)).length, 0) / 1024;
  const over = size < wanted ? '' : ' OVER';
  console.log(`${what}, compressed: ${size.toFixed(1)} KB (wanted below ${wanted} KB)${over}`);
}

function weighPages() {
  run('npx', ['vite', 'build', '--logLevel', 'warn']);
  reportSize('Scripts and styles of the first screen', filesOf('index.html'), 90);
  reportSize('Everything that the first visit stores', ['sw.js', ...Object.keys(buildFiles().files)], 1024);
  for (const page of PUBLIC_PAGES.filter(page => existsSync(resolve(root, 'dist', page)))) {
    const files = filesOf(page);
    // A page that draws QR codes loads the writer for its first view.
    const writer = /qrcode-[\w-]+\.js/.exec(files.map(built).join());
    reportSize(`First view of ${page}`, [page, ...files, ...(writer ? [`assets/${writer[0]}`] : [])], 30);
  }
}

const vitest = ['vitest', 'run', '--project', 'bench', '--no-file-parallelism'];
const child = spawn('npx', [...vitest, ...process.argv.slice(2)], {
  cwd: root,
  env: { ...process.env, NO_COLOR: '1' },
  stdio: ['ignore', 'pipe', 'pipe'],
  shell: process.platform === 'win32',
});

/** @type {string[]} */
const rest = [];
createInterface({ input: child.stdout }).on('line', line => {
  if (/: [\d.]+(×( \(wanted below [\d.]+×\)( OVER)?)?|% \(.+\))$/.test(line)) console.log(line);
  else rest.push(line);
});
createInterface({ input: child.stderr }).on('line', line => rest.push(line));

child.on('error', error => {
  console.error(`vitest could not be started: ${error.message}`);
  process.exitCode = 1;
});
child.on('close', status => {
  if (status) console.error(rest.join('\n'));
  if (!process.argv[2]) weighPages();
  process.exitCode = status ?? 1;
});
