// Installs what a fresh machine lacks. It imports no packages, because it runs before they are installed.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromiumPath } from './chromium.mjs';

// Node has `import.meta.dirname` only since 20.11, and an older one must get as far as `requireNode`.
export const root = resolve(fileURLToPath(import.meta.url), '../..');
const windows = process.platform === 'win32';

/**
 * Runs a command with its output shown, and ends this program when it fails.
 * @param {string} command
 * @param {string[]} args
 * @param {string} [cwd]
 */
export function run(command, args, cwd = root) {
  const { status, error } = spawnSync(command, args, { cwd, stdio: 'inherit', shell: windows });
  if (error) console.error(`${command} could not be started: ${error.message}`);
  if (status !== 0) process.exit(status || 1);
}

/**
 * Ends this program if Node is too old for it.
 * @param {string} what
 * @param {`${number}.${number}`} least
 */
export function requireNode(what, least) {
  const { node } = process.versions;
  if (node.localeCompare(least, 'en', { numeric: true }) >= 0) return;
  console.error(
    `${what} needs Node ${least} or later, but this is Node ${node}: install a newer one from https://nodejs.org, and try again.`,
  );
  process.exit(1);
}

/**
 * Installs a folder's packages when there are none yet, or when its lock file has changed since. The desktop app's have
 * a folder of their own, because the web app never needs them.
 * @param {'.' | 'desktop' | 'desktop/installers'} [folder]
 */
export function installPackages(folder = '.') {
  requireNode('Zarn', '20.19');
  const lock = readFileSync(resolve(root, folder, 'package-lock.json'), 'utf8');
  const mark = resolve(root, folder, 'node_modules/.installed-lock');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return;
  console.log(folder === '.' ? 'Installing packages…' : `Installing the packages of ${folder}…`);
  // Electron warns about an older Node, which can do all but start it.
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], resolve(root, folder));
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
