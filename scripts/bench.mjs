// `npm run bench`: runs the *.bench.ts files one after another in the browser and shows the figures they report.
// Arguments choose files, as in `npm run bench -- app/formats`. Without any, it also builds the app and weighs it.
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { gzipSync } from 'node:zlib';
import { installBrowser, installPackages, root, run } from './setup.mjs';

installPackages();
installBrowser();

/** Prints the size of what the app's page names itself: its entry, the entry's own imports, and the styles. */
function weighFirstScreen() {
  run('npx', ['vite', 'build', '--logLevel', 'warn']);
  const page = readFileSync(resolve(root, 'dist/index.html'), 'utf8');
  const files = [...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(([, file]) => file ?? '');
  const bytes = files.map(file => gzipSync(readFileSync(resolve(root, 'dist', file))).length);
  const size = bytes.reduce((sum, each) => sum + each, 0) / 1024;
  const wanted = 90;
  const over = size < wanted ? '' : ' OVER';
  console.log(
    `Scripts and styles of the first screen, compressed: ${size.toFixed(1)} KB (wanted below ${wanted} KB)${over}`,
  );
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
  if (/: [\d.]+×( \(wanted below [\d.]+×\)( OVER)?)?$/.test(line)) console.log(line);
  else rest.push(line);
});
createInterface({ input: child.stderr }).on('line', line => rest.push(line));

child.on('error', error => {
  console.error(`vitest could not be started: ${error.message}`);
  process.exitCode = 1;
});
child.on('close', status => {
  if (status) console.error(rest.join('\n'));
  if (!process.argv[2]) weighFirstScreen();
  process.exitCode = status ?? 1;
});
