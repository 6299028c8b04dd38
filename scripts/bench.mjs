// `npm run bench`: runs the *.bench.ts files one after another in the browser and shows the figures they report.
// Arguments choose files, as in `npm run bench -- app/formats`.
import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { installBrowser, installPackages, root } from './setup.mjs';

installPackages();
installBrowser();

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
  process.exitCode = status ?? 1;
});
