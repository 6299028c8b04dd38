// `npm run desktop`: builds the desktop app and starts it. `npm run desktop:package` makes its installers instead.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { installPackages, requireNode, root, run } from './setup.mjs';

const folder = resolve(root, 'desktop');
const packaging = process.argv[2] === 'package';

requireNode('The desktop app', '22.12');
installPackages();
installPackages('desktop');
if (!packaging) downloadElectron();
const { runnerImport } = await import('vite');
const { buildShell } = await import('./desktop-build.mjs');

if (packaging) {
  /** @type {{ module: typeof import('../desktop/installers/config.ts') }} */
  const { module } = await runnerImport(resolve(folder, 'installers/config.ts'));
  const config = module.installerConfig({
    platform: process.platform,
    publisher: process.env.WINDOWS_PUBLISHER,
  });
  mkdirSync(resolve(root, '.cache'), { recursive: true });
  writeFileSync(resolve(root, '.cache/installers.json'), JSON.stringify(config));
  installPackages('desktop/installers');
}

// Relative paths hold no spaces, which Windows would need quoted.
run('npx', ['vite', 'build', '--logLevel', 'warn', '--outDir', '../desktop/dist/app']);
await buildShell(resolve(folder, 'dist'));

if (packaging)
  run(
    'node',
    [
      'installers/node_modules/electron-builder/cli.js',
      '--config',
      '../.cache/installers.json',
      '--publish',
      'never',
    ],
    folder,
  );
else run('npx', ['electron', '.'], folder);

/** Downloads Electron's program if it isn't there yet. Electron would do so too, but fail with two stack traces. */
function downloadElectron() {
  const electron = resolve(folder, 'node_modules/electron');
  if (!existsSync(resolve(electron, 'path.txt'))) console.log('Downloading Electron…');
  const { status } = spawnSync(process.execPath, ['install.js'], { cwd: electron, stdio: 'ignore' });
  if (status === 0) return;
  console.error(
    'Electron’s program is missing and could not be downloaded from github.com: check the connection, and run “npm run desktop” again.',
  );
  process.exit(1);
}
