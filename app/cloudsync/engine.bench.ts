import { expect, test, vi } from 'vitest';
import { compare, report } from '../../test/bench';
import { cloud } from '../core/store/cloud';
import { exportJSON, replace } from '../core/store/database';
import { bigCopy } from '../core/store/fixtures/big-copy';
import { normalise } from '../core/store/shape';
import { sync } from './engine';
import { settings } from './registrations';
import { webdavAdapter } from './webdav/adapter';

test('a sync that finds nothing new, from a server that can’t tell whether the copy has changed', async () => {
  replace(normalise(bigCopy(1_500_000)));
  // The copy comes from memory. A network would add the same time to both sides and flatter the ratio.
  const stored = new TextEncoder().encode(exportJSON());
  const methods = new Set<string | undefined>();
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) => {
    methods.add(method);
    return new Response(stored);
  });
  settings.setWebdav({ url: 'dav.example', user: 'dana' });
  const adapter = (cloud.adapter = webdavAdapter());

  const ratio = await compare(sync, () => adapter.read(), 15);
  expect([cloud.status, [...methods]]).toEqual(['synced', ['HEAD', 'GET']]);
  report('A sync that finds nothing new in 1.5 MB, against fetching and parsing the copy', ratio, 3);
});
