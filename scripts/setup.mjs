// What a fresh machine needs, installed when it is missing. Plain JavaScript with nothing to import: it runs before the packages are there.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { chromiumPath } from './chromium.mjs';

export const root = resolve(import.meta.dirname, '..');
const windows = process.platform === 'win32';

/**
 * Runs a command with its output shown, and ends this program when it fails.
 * @param {string} command
 * @param {string[]} args
 */
export function run(command, args) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: windows });
  if (error) console.error(`${command} could not be started: ${error.message}`);
  if (status !== 0) process.exit(status || 1);
}

/** Installs the packages when there are none yet, or when the lock file has changed since. */
export function installPackages() {
  const lock = readFileSync(resolve(root, 'package-lock.json'), 'utf8');
  const mark = resolve(root, 'node_modules/.installed-lock');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return;
  console.log('Installing packages…');
  run('npm', ['ci', '--no-audit', '--no-fund']);
  writeFileSync(mark, lock);
}

/** @param {string} name */
const onPath = name => spawnSync(windows ? 'where' : 'which', [name], { stdio: 'ignore' }).status === 0;

/**
 * Installs programs that the tests use, where Debian's package tool is at hand.
 * @param {Record<string, string>} programs the program that shows a package is there, and the package's name
 */
export function installPrograms(programs) {
  const missing = Object.entries(programs).filter(([program]) => !onPath(program));
  if (!missing.length || !onPath('apt-get')) return;
  const packages = missing.map(([, name]) => name);
  console.log(`Installing ${packages.join(', ')}…`);
  const sudo = process.getuid?.() === 0 ? [] : ['sudo'];
  const apt = [...sudo, 'apt-get', '-qq'];
  try {
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    execFileSync(apt[0] ?? '', [...apt.slice(1), 'update'], /** @type {object} */ (options));
    execFileSync(
      apt[0] ?? '',
      [...apt.slice(1), 'install', '-y', '--no-install-recommends', ...packages],
      /** @type {object} */ (options),
    );
  } catch (failure) {
    console.error(
      `Could not install ${packages.join(', ')}: ${failure instanceof Error ? failure.message : failure}`,
    );
  }
}

/** The browser that the tests drive: from PATH, else Debian's package, else Playwright's own download. */
export function installBrowser() {
  if (chromiumPath()) return;
  installPrograms({ chromium: 'chromium' });
  if (chromiumPath()) return;
  run('npx', ['playwright', 'install', '--with-deps', 'chromium']);
}
