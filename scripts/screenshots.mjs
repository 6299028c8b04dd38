// `npm run screenshots`: renews the README's pictures in docs/screenshots.
import { installBrowser, installPackages, run } from './setup.mjs';

installPackages();
installBrowser();
run('npx', ['vitest', 'run', '--project', 'screenshots']);
