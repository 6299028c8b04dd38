/** What is shipped: the bundled program, its versions, and the settings of its installers. */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { UPDATE_FEED } from '../app/core/settings';
import { buildShell } from '../scripts/desktop-build.mjs';
import { installerConfig } from './installers/config';
import shell from './package.json' with { type: 'json' };

test('the bundled program runs in CommonJS, and quits if another copy is running', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zarn-bundle-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await buildShell(folder);
  expect(readdirSync(folder).sort()).toEqual(['bridge.cjs', 'main.cjs']);
  mkdirSync(join(folder, 'node_modules/electron'), { recursive: true });
  writeFileSync(
    join(folder, 'node_modules/electron/index.js'),
    `exports.app = { requestSingleInstanceLock: () => false, quit: () => console.log('quit') };`,
  );
  const { stdout } = await promisify(execFile)(process.execPath, [join(folder, 'main.cjs')]);
  expect(stdout).toBe('quit\n');
});

test('the download page links to the installers', async () => {
  const page = await readFile(resolve(import.meta.dirname, '../app/download.html'), 'utf8');
  const { mac, win, linux } = installerConfig({ platform: 'linux' });
  for (const [{ artifactName }, type] of [
    [mac, 'dmg'] as const,
    [win, 'exe'] as const,
    [linux, 'AppImage'] as const,
  ])
    expect(page).toContain(`"%UPDATE_FEED%${artifactName.replace('${ext}', type)}"`);
});

test('the installers take updates only from a safe source', () => {
  expect(Object.keys(shell.dependencies)).toEqual(['electron-updater']);
  const publisher = 'Zarn Ltd';
  expect(installerConfig({ platform: 'win32', publisher })).toMatchObject({
    publish: { provider: 'generic', url: UPDATE_FEED },
    win: { forceCodeSigning: true, signtoolOptions: { publisherName: publisher } },
  });
  expect(() => installerConfig({ platform: 'win32' })).toThrow('WINDOWS_PUBLISHER');
  expect(() => installerConfig({ platform: 'linux', feed: 'http://downloads.example/' })).toThrow('https');
});
