import { expect, test } from 'vitest';
import { effort } from '../../test/dom';
import { bomb, makeZip } from './fixtures/make-zip';
import { zipEntry } from './zip';

test('an archive entry that unpacks into gigabytes is stopped at its limit', async () => {
  const zip = makeZip([{ name: 'a', data: bomb(16_000_000), method: 8 }]);
  const spent = await effort(() =>
    expect(zipEntry(zip, 'a', { max: 60_000_000 })).rejects.toMatchObject({ code: 'big' }),
  );
  // This takes well under a second. Inflating everything would take 15 seconds.
  expect(spent).toBeLessThan(8000);
});
