import { beforeEach, describe, expect, test } from 'vitest';
import { lsGet, lsSet } from '../../core/store/device';
import { COPY_NAME, UnreadCopy, type StorageAdapter } from '../adapter';
import { json, network, useNewDevice, type SentRequest } from '../signin/fixtures/hosts';
import { gdriveAdapter } from './adapter';
import { installGIS } from './fixtures/scripts';
import { DRIVE_APP, DRIVE_FILE, googleToken } from './tokens';

useNewDevice();

const FEED = { name: 'zarn-bookings.ics', text: 'BEGIN:VCALENDAR', type: 'text/calendar' };
const copy = (by: string): string => JSON.stringify({ bookings: [], by });

/** Drive's files, oldest first. Like Drive, it allows duplicate names and lists them newest first by default. */
let files: { id: string; name: string; text: string }[] = [];

function drive({ method, url, body }: SentRequest): Response {
  if (method === 'POST') {
    const [, metadata = '', text = ''] = /\r\n\r\n(.*?)\r\n.*?\r\n\r\n(.*)\r\n--/s.exec(body) ?? [];
    const id = crypto.randomUUID();
    files.push({ id, name: (JSON.parse(metadata) as { name: string }).name, text });
    return json({ id });
  }
  const query = url.searchParams.get('q');
  if (query) {
    const name = /^name='((?:[^'\\]|\\.)*)'/.exec(query)?.[1]?.replace(/\\(.)/g, '$1');
    const found = files.filter(file => file.name === name);
    return json({ files: url.searchParams.get('orderBy') === 'createdTime' ? found : found.toReversed() });
  }
  const file = files.find(({ id }) => url.pathname.endsWith(`/${id}`));
  if (!file) return json({}, 404);
  if (method === 'PATCH') file.text = body;
  return new Response(file.text);
}

/** An adapter that doesn't know the copy's id, like one on another device. */
function otherDevice(): StorageAdapter {
  lsSet('huvo-gdrive-file', null);
  return gdriveAdapter();
}

beforeEach(async () => {
  files = [];
  installGIS(() => ({ response: { access_token: 'token' } }));
  await googleToken(`${DRIVE_APP} ${DRIVE_FILE}`, true);
  network(drive);
});

describe('devices end up on one file', () => {
  test('when both create the copy at the same moment', async () => {
    const [a, b] = [otherDevice(), otherDevice()];
    let arrived = 0;
    network(async request => {
      if (request.method === 'POST') {
        arrived++;
        await expect.poll(() => arrived).toBe(2);
      }
      return drive(request);
    });
    const writes = await Promise.allSettled([a.write(copy('a')), b.write(copy('b'))]);
    expect(writes).toContainEqual({ status: 'rejected', reason: expect.any(UnreadCopy) });
    expect(files.map(({ text }) => text).sort()).toEqual([copy('a'), copy('b')]);

    expect(await b.read()).toEqual(await a.read());
    await b.write(copy('b again'));
    expect(await a.read()).toMatchObject({ by: 'b again' });
    await a.write(copy('a again'));
    expect(await b.read()).toMatchObject({ by: 'a again' });
    expect(await otherDevice().read()).toMatchObject({ by: 'a again' });
  });

  test('after the copy was deleted in Drive', async () => {
    const [a, b] = [otherDevice(), otherDevice()];
    await a.write(copy('first'));
    await b.read();
    files = [];
    await a.write(copy('second'));
    expect(await b.read()).toMatchObject({ by: 'second' });
    expect(files).toMatchObject([{ name: COPY_NAME, id: lsGet('huvo-gdrive-file') }]);
  });
});

test('a side file with a quote in its name is found again', async () => {
  const adapter = gdriveAdapter();
  await adapter.writeExtra?.("it's.json", 'one');
  await adapter.writeExtra?.("it's.json", 'two');
  expect(files).toMatchObject([{ text: 'two' }]);
});

test.each([
  [{ errors: [{ reason: 'storageQuotaExceeded' }] }, 'Your Google storage is full.'],
  [{ message: 'The Storage Quota has been exceeded' }, 'Your Google storage is full.'],
  [{ errors: [{ reason: 'userRateLimitExceeded' }] }, 'Drive write failed (403)'],
])('an upload refused with %j', async (error, message) => {
  network(request => (request.method === 'GET' ? drive(request) : json({ error }, 403)));
  await expect(gdriveAdapter().write(copy('a'))).rejects.toThrow(message);
});

describe('the feed', () => {
  test('is written only after this device was allowed to', async () => {
    const adapter = gdriveAdapter();
    await adapter.writeAux?.(FEED);
    expect([adapter.feedReady, files]).toEqual([false, []]);
    await expect(adapter.shareLink?.(FEED.name)).rejects.toThrow('has not been written yet');

    await adapter.enableFeed?.();
    await adapter.writeAux?.(FEED);
    expect([adapter.feedReady, files]).toMatchObject([true, [{ text: FEED.text }]]);
    const sent = network(() => json({}));
    expect(await adapter.shareLink?.(FEED.name)).toBe(
      `https://drive.google.com/uc?export=download&id=${files[0]?.id}`,
    );
    expect(sent).toMatchObject([{ body: '{"role":"reader","type":"anyone"}' }]);
  });

  test('is not created a second time when its lookup fails', async () => {
    const adapter = gdriveAdapter();
    await adapter.enableFeed?.();
    network(request => (request.method === 'GET' ? json({}, 503) : drive(request)));
    await expect(adapter.writeAux?.(FEED)).rejects.toThrow('Drive lookup failed (503)');
    expect(files).toEqual([]);
  });
});
