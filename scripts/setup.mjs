// Installs what a fresh machine lacks. It imports no packages, because it runs before they are installed.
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
 * Installs missing programs with apt, where that is available.
 * @param {Record<string, string>} programs maps each command to its Debian package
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

/** Makes sure that Chromium is available: on PATH, from Debian's package, or from Playwright's download. */
export function installBrowser() {
  if (chromiumPath()) return;
  installPrograms({ chromium: 'chromium' });
  if (chromiumPath()) return;
  run('npx', ['playwright', 'install', '--with-deps', 'chromium']);
}
