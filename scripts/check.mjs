// `npm run check`: types, lint, format and unit tests.
import { installPackages, run } from './setup.mjs';

installPackages();
// The types need them.
installPackages('desktop');
run('npx', ['tsc', '--noEmit']);
run('node', ['scripts/lint.mjs']);
run('npx', ['prettier', '--check', '--log-level', 'warn', '.']);
run('npx', ['vitest', 'run', '--project', 'unit']);
