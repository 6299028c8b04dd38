// Installs the app's packages if they are missing, and those of the folders that are given as arguments.
import { installPackages } from './setup.mjs';

for (const folder of ['.', ...process.argv.slice(2)])
  installPackages(/** @type {Parameters<typeof installPackages>[0]} */ (folder));
