/** A real CalDAV server for tests: Radicale over a temporary folder. It accepts any user name and password. */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Whether the tests that need the server can run. In CI they must, so there a missing program is an error. */
export function hasRadicale(): boolean {
  if (!spawnSync('radicale', ['--version']).error) return true;
  if (process.env.CI === 'true') throw new Error('radicale is not installed');
  console.warn('Skipping the calendar server test: radicale is not installed.');
  return false;
}

export async function startRadicale(): Promise<{ origin: string; stop: () => Promise<void> }> {
  const root = mkdtempSync(join(tmpdir(), 'zarn-radicale-'));
  const options = [
    '--config=',
    '--server-hosts=127.0.0.1:0',
    '--auth-type=none',
    '--logging-level=info',
    `--storage-filesystem-folder=${root}`,
  ];
  const server = spawn('radicale', options, { stdio: ['ignore', 'ignore', 'pipe'] });
  const port = await new Promise<string>((resolve, reject) => {
    let log = '';
    server.stderr.on('data', chunk => {
      const found = /Listening on '.*:(\d+)'/.exec((log += chunk))?.[1];
      if (found) resolve(found);
    });
    server.on('error', reject);
    server.on('exit', () => reject(new Error(`radicale stopped: ${log}`)));
  });
  return {
    origin: `http://127.0.0.1:${port}`,
    async stop() {
      server.kill();
      await once(server, 'exit');
      rmSync(root, { recursive: true });
    },
  };
}
