// `npm run desktop`: builds the desktop app and starts it. `npm run desktop:package` makes its installers instead.
import { mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { installPackages, root, run } from './setup.mjs';

const folder = resolve(root, 'desktop');
const packaging = process.argv[2] === 'package';

installPackages();
installPackages('desktop');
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
// The first start downloads Electron's program.
else run('npx', ['electron', '.'], folder);
