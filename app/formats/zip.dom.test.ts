import { expect, test } from 'vitest';
import { bomb, makeZip } from './fixtures/make-zip';
import { zipEntry } from './zip';

test('an archive entry that unpacks into gigabytes is stopped at its limit', async () => {
  const zip = makeZip([{ name: 'a', data: bomb(16_000_000), method: 8 }]);
  const start = performance.now();
  await expect(zipEntry(zip, 'a', { max: 60_000_000 })).rejects.toMatchObject({ code: 'big' });
  // This takes well under a second on an idle machine. Inflating everything would take 15 seconds.
  expect(performance.now() - start).toBeLessThan(8000);
});
