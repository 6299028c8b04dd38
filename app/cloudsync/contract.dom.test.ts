/** What the engine relies on, checked against every adapter: WebDAV on a real server, the four services on stand-ins. */
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { commands } from 'vitest/browser';
import { until } from '../../test/dom';
import { Google } from '../../test/stand-ins/google';
import type { Fault } from '../../test/stand-ins/network';
import { cloud } from '../core/store/cloud';
import { db } from '../core/store/database';
import { lsSet } from '../core/store/device';
import { who } from './account';
import { COPY_NAME, FEED_NAME, UnreadCopy, type StorageAdapter } from './adapter';
import { sync } from './engine';
import { addCrew, copyWith, crewIn, resetDevice } from './fixtures/devices';
import { TEST_STORAGES, type TestStorage } from './fixtures/storages';

/**
 * The operations that the file adapter lacks and the five others share.
 */
const REMOTE = ['hasChanged', 'writeExtra', 'readExtra', 'signOut'];

/**
 * `operations` lists what an adapter has besides `ready`, `read` and `write`. The first test
 * compares the full list, so adding or removing an operation in an adapter means changing it here
 * too. The list also decides which optional tests run, and `link` is the form that a feed address
 * must have.
 */
const ADAPTERS: { id: keyof typeof TEST_STORAGES; operations: string[]; link?: RegExp }[] = [
  { id: 'file', operations: ['writeAux'] },
  { id: 'webdav', operations: [...REMOTE, 'writeAux', 'ensureFolder'] },
  { id: 'dropbox', operations: [...REMOTE, 'writeAux', 'shareLink'], link: /\?rlkey=key&dl=1$/ },
  {
    id: 'gdrive',
    operations: [...REMOTE, 'writeAux', 'shareLink', 'enableFeed'],
    link: /export=download&id=file-/,
  },
  { id: 'icloud', operations: [...REMOTE, 'erase'] },
  { id: 'onedrive', operations: [...REMOTE, 'writeAux', 'shareLink'], link: /\?e=key&download=1$/ },
];

/**
 * Kept from before the timers are faked: `syncWithoutAnswer` still needs a real timeout to let
 * other tasks run.
 */
const realTimeout = globalThis.setTimeout;

const FEED = { name: FEED_NAME, text: 'BEGIN:VCALENDAR\r\nEND:VCALENDAR\r\n', type: 'text/calendar' };

/** Large enough for three iCloud records, with characters of every UTF-8 length. */
const LARGE = { bookings: [], note: 'aé€🎬'.repeat(150_000) };

/**
 * Awaited at the top level because `describe.each` needs the final list of adapters while the
 * tests are being collected. Without a server, the WebDAV row is left out.
 */
const hasServer = await commands.hasWebdavServer();
if (hasServer) await commands.startWebdav();
afterAll(() => commands.stopWebdav());

describe.each(ADAPTERS.filter(({ id }) => hasServer || id !== 'webdav'))(
  '$id',
  ({ id, operations, link }) => {
    const remote = id !== 'file';
    let storage: TestStorage;
    let adapter: StorageAdapter;

    // Starts over with an empty device, a new storage and a new sign-in. The loops below call it
    // again in each round, so that nothing from the previous failure remains.
    async function connect(): Promise<void> {
      await resetDevice();
      storage = await TEST_STORAGES[id]();
      await storage.signIn();
      adapter = storage.create();
      // The account's name is fetched in the background, and would count as a request of the test.
      if (id === 'dropbox' || id === 'gdrive' || id === 'onedrive')
        await until(() => who() === 'Dana Reel · dana@example.com');
    }

    /**
     * Lets the next `nth` requests pass, and makes all later ones fail. Returns a function that tells whether any
     * failed.
     */
    function failFrom(nth: number, fault: Fault): () => boolean {
      // With `nth` 2, requests 0 and 1 pass and the third one fails, which leaves `count` at 3, so
      // the returned function says true. Had there been just two requests, `count` would stay at 2
      // and it would say false. The loops below use that as their end: the fault came too late to
      // hit anything.
      let count = 0;
      storage.network.fault = () => (count++ >= nth ? fault : undefined);
      return () => count > nth;
    }

    /** Runs a sync, and lets the time limit of a request pass as soon as one stays unanswered. */
    async function syncWithoutAnswer(isWaiting: () => boolean): Promise<void> {
      // Waits for one real task, so that responses and promises can move on while the faked clock
      // stands still.
      const nextTask = (): Promise<void> => new Promise(done => void realTimeout(done));
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
      let running = true;
      const syncing = sync().finally(() => (running = false));
      while (running) {
        await nextTask();
        // The clock moves one second per turn, and not before a request has been left unanswered.
        // Moving it earlier could end requests that are still being answered.
        if (isWaiting()) vi.advanceTimersByTime(1000);
      }
      vi.useRealTimers();
      return syncing;
    }

    beforeEach(connect);
    afterEach(() => {
      vi.useRealTimers();
      expect(storage.network.unknown).toEqual([]);
    });

    test('has its operations, and creating it sends no request', () => {
      const sent = storage.network.calls.length;
      // `Object.entries` sees an object's own properties, so an adapter must carry its operations
      // itself. Methods inherited from a class would be missing here.
      const created = Object.entries(storage.create()).filter(([, value]) => typeof value === 'function');
      expect(created.map(([name]) => name).sort()).toEqual(['ready', 'read', 'write', ...operations].sort());
      expect([adapter.id, storage.network.calls.length]).toEqual([id, sent]);
    });

    test('reads back what was written last, whether it grew or shrank', async () => {
      expect([await adapter.ready(false), await adapter.read()]).toEqual([true, null]);
      // The sizes go small, large, slightly larger, tiny. After the last step, nothing of the
      // large copy may be left behind the short one. A new adapter does the reading, so the text
      // must come from the storage and not from the writer's memory.
      for (const copy of [{ gear: [], note: 'first' }, LARGE, { ...LARGE, gear: [] }, { gear: [] }]) {
        await adapter.write(JSON.stringify(copy, null, 2));
        expect(await storage.create().read()).toEqual(copy);
      }
    });

    test('tells a blank, a damaged and a foreign copy apart', async () => {
      // These are the three outcomes of `parse`: blank text is no copy, JSON that was cut short is
      // a `DamagedCopy` with its raw text, and valid JSON without `bookings` or `gear` is an
      // ordinary error.
      await adapter.write(' \n');
      expect(await adapter.read()).toBeNull();
      await adapter.write('{"bookings": [{"id');
      await expect(adapter.read()).rejects.toMatchObject({ name: 'DamagedCopy', text: '{"bookings": [{"id' });
      await adapter.write('{"profile": {}}');
      await expect(adapter.read()).rejects.toThrow('Not a Zarn database file');
    });

    test('replaces only the version that it read or wrote last', async () => {
      const other = storage.create();
      // Finding nothing also counts as a read. When the other adapter then creates the copy, a
      // write by the first one must be refused, although it never saw a version. The file adapter
      // is exempt from this check.
      expect([await adapter.read(), await other.read()]).toEqual([null, null]);
      await other.write(copyWith('theirs'));
      if (remote)
        await expect(adapter.write(copyWith('mine')), 'created meanwhile').rejects.toThrow(UnreadCopy);
      await adapter.read();
      await adapter.write(copyWith('mine', 'theirs'));
      // Writes a second time without reading in between: a successful write must also update the
      // version that the adapter holds.
      await adapter.write(copyWith('mine', 'theirs', 'more'));
      await expect(other.write(copyWith('theirs', 'late')), 'changed meanwhile').rejects.toThrow(UnreadCopy);
      expect(crewIn(await other.read())).toEqual(['mine', 'more', 'theirs']);
    });

    if (operations.includes('writeExtra'))
      test('keeps side files apart from the copy', async () => {
        // The apostrophe must survive wherever an adapter puts the name into an address or a
        // query.
        const name = "zarn-backup-it's.json";
        expect(await adapter.readExtra?.(name)).toBeNull();
        await adapter.writeExtra?.(name, 'first');
        // The second write replaces the first, and its text isn't JSON: side files come back as
        // they are, without `parse`. The copy itself must stay missing.
        await adapter.writeExtra?.(name, 'not JSON: é');
        expect([await storage.create().readExtra?.(name), await adapter.read()]).toEqual([
          'not JSON: é',
          null,
        ]);
      });

    if (link)
      test('gives one lasting download address for the feed', async () => {
        await adapter.enableFeed?.();
        await adapter.writeAux?.(FEED);
        const address = await adapter.shareLink?.(FEED_NAME);
        expect(address).toMatch(link);
        // Writing the feed again, from a new adapter, must keep its address. A calendar that
        // subscribed to the old one would otherwise stop getting updates.
        await storage.create().writeAux?.(FEED);
        expect(await adapter.shareLink?.(FEED_NAME)).toBe(address);
      });

    if (operations.includes('erase'))
      test('erases the copy and its side files, also twice', async () => {
        // The large copy takes several records on iCloud, and all of them must go. The second
        // `erase` finds nothing left and must not fail.
        await adapter.write(JSON.stringify(LARGE));
        await adapter.writeExtra?.('backup.json', '{}');
        await adapter.erase?.();
        await adapter.erase?.();
        expect([await adapter.read(), await adapter.readExtra?.('backup.json')]).toEqual([null, null]);
      });

    // The tests below sign out, ask for changes or break requests, none of which applies to the
    // file adapter.
    if (!remote) return;

    test('keeps no secret after signing out', async () => {
      await adapter.write(copyWith('a'));
      adapter.signOut?.();
      expect(await storage.create().ready(false)).toBe(false);
      // Searches the values of everything left on the device for tokens, the password and the
      // account line.
      expect(Object.values(localStorage).join()).not.toMatch(/access-|refresh-|session-|pässword|dana/i);
    });

    test('tells whether the copy has changed without downloading it', async () => {
      const other = storage.create();
      // Before the first read there is no version to compare with, so the answer must be true,
      // which also stands for "can't tell".
      expect(await adapter.hasChanged?.(), 'before the first read').toBe(true);
      await adapter.write(JSON.stringify(LARGE));
      await other.read();
      const sent = storage.network.calls.length;
      expect([await adapter.hasChanged?.(), await other.hasChanged?.()]).toEqual([false, false]);
      // One request for each of the two answers. A check that needed more would show up here.
      expect(storage.network.calls).toHaveLength(sent + 2);
      await other.write(copyWith('theirs'));
      expect([await adapter.hasChanged?.(), await other.hasChanged?.()]).toEqual([true, false]);
    });

    test('never takes a web page for a copy, or for an empty storage', async () => {
      const page = {
        status: 200,
        headers: { 'content-type': 'text/html' },
        body: '<!DOCTYPE html><p>Guest Wi-Fi',
      };
      await adapter.write(copyWith('theirs'));
      // The page comes with status 200, so the status gives nothing away. The name must be `Error`
      // and not `DamagedCopy`: the page is no copy that is worth keeping aside.
      failFrom(0, page);
      const outcome = await adapter.read().catch((error: unknown) => error);
      expect(outcome).toMatchObject({ name: 'Error', remedy: 'wait' });
      await expect(storage.create().write(copyWith('mine'))).rejects.toThrow();
    });

    // A read that returned null here would make the engine write over another device's work.
    test.each([401, 409, 429, 503])('fails when any request of a read gets status %i', async status => {
      // Each round breaks the read one request later, until a read finishes without meeting the
      // fault. The check on `nth` then makes sure that at least one round really failed.
      for (let nth = 0; ; nth++) {
        await connect();
        await adapter.write(copyWith('theirs'));
        const failed = failFrom(nth, status);
        const outcome = await adapter.read().catch((error: unknown) => error);
        if (!failed()) return expect(nth).toBeGreaterThan(0);
        expect(outcome).toBeInstanceOf(Error);
      }
    });

    test.each([401, 403, 404, 409, 423, 429, 500, 507])('explains status %i of a write', async status => {
      await adapter.write(copyWith('old'));
      failFrom(0, status);
      // A new adapter has no version yet, so its write also has to explain failures of requests
      // that it makes before the upload.
      const write = storage.create().write(copyWith('new'));
      const error: unknown = await write.catch((reason: unknown) => reason);
      expect(error).toMatchObject({
        message: expect.stringMatching(/WebDAV|Dropbox|Drive|Google|iCloud|Microsoft/),
      });
      expect(error, 'a bare number tells the user nothing').not.toMatchObject({
        message: expect.stringMatching(/\d\)?$/),
      });
    });

    test.each([429, 503])('stays signed in through status %i', async status => {
      // Both statuses mean "try later". The status must become `error` and not `needs-permission`,
      // and the next sync must succeed without a new sign-in.
      cloud.adapter = adapter;
      failFrom(0, status);
      await sync();
      expect(cloud.status).toBe('error');
      storage.network.fault = () => {};
      await sync();
      expect(cloud.status).toBe('synced');
    });

    // A lost request never reaches the service. With a lost reply the service has done the work,
    // but the device can't know. Without an answer, the request hangs until its time limit.
    test.each<Fault>(['request lost', 'reply lost', 'no answer'])(
      'loses nothing at any request of a sync: %s',
      async fault => {
        for (let nth = 0; ; nth++) {
          await connect();
          await adapter.write(copyWith('theirs'));
          addCrew('mine');
          cloud.adapter = adapter;
          const failed = failFrom(nth, fault);
          await (fault === 'no answer' ? syncWithoutAnswer(failed) : sync());
          // A sync that got through ends the test. At least four requests must have been broken
          // before that, so a sync that skips its work can't pass.
          if (!failed()) return expect(nth).toBeGreaterThanOrEqual(4);

          // Once the copy is written, only the backup is missing.
          const trouble = cloud.status === 'synced' ? cloud.backupError : cloud.error;
          expect(trouble).toMatch(/connection|did not answer/);
          // Noted before the next syncs change the status.
          const reportedSynced = cloud.status === 'synced';
          storage.network.fault = () => {};
          // iCloud's next session was in the reply that got lost.
          if (id === 'icloud' && fault === 'reply lost') {
            await sync();
            expect(cloud.status).toBe('needs-permission');
            await storage.signIn();
          }
          // A device that reported `synced` must have both crews in the storage already. Checking
          // after the next sync would be too late, since that one could repair a false report.
          if (reportedSynced) expect(crewIn(await adapter.read())).toEqual(['mine', 'theirs']);
          await sync();
          expect(cloud.status).toBe('synced');
          for (const copy of [db, await adapter.read()]) expect(crewIn(copy)).toEqual(['mine', 'theirs']);
        }
      },
    );

    if (id === 'webdav') return;

    test('asks for a new sign-in when the old one has ended, and then catches up', async () => {
      await adapter.write(copyWith('theirs'));
      addCrew('mine');
      cloud.adapter = adapter;
      // The sign-in ends on the service's side while the device still holds its part. Work from
      // both sides is waiting at this moment, and neither may get lost.
      storage.revoke?.();
      await sync();
      expect([cloud.status, cloud.error]).toEqual([
        'needs-permission',
        expect.stringMatching(/sign in again$/),
      ]);
      await storage.signIn();
      await sync();
      expect([cloud.status, crewIn(await adapter.read())]).toEqual(['synced', ['mine', 'theirs']]);
    });

    if (id === 'dropbox' || id === 'onedrive')
      test.each<Fault>(['request lost', 503])(
        'renews an old access token by itself, also after: %s',
        async fault => {
          await adapter.write(copyWith('theirs'));
          cloud.adapter = adapter;
          // Moves the date five hours ahead, past the life of the access token. The timers stay
          // real, and `afterEach` restores the date.
          vi.setSystemTime(Date.now() + 5 * 3_600_000);
          failFrom(0, fault);
          await sync();
          // A renewal that didn't get through is no refusal, so the device must not ask for a new
          // sign-in.
          expect(cloud.status).toBe('error');
          expect(storage.network.calls.at(-1)?.body).toContain('grant_type=refresh_token');
          storage.network.fault = () => {};
          await sync();
          expect([cloud.status, crewIn(db)]).toEqual(['synced', ['theirs']]);
        },
      );

    if (id === 'icloud')
      test('a write of several records that breaks off leaves a whole copy', async () => {
        for (let nth = 0; ; nth++) {
          await adapter.write(JSON.stringify(LARGE));
          const failed = failFrom(nth, 'request lost');
          const next = { ...LARGE, note: `next ${LARGE.note}` };
          // A lost request was never carried out, so the result is certain: the new copy if the
          // write succeeded, the old one if it failed. A mix of records from both would match
          // neither.
          const written = await adapter.write(JSON.stringify(next)).then(
            () => next,
            () => LARGE,
          );
          storage.network.fault = () => {};
          expect(await adapter.read()).toEqual(written);
          if (!failed()) return;
        }
      });
  },
);

describe('two devices on one Google Drive, which allows several files of one name', () => {
  // Both adapters belong to one sign-in and share one localStorage, though they stand for two
  // devices.
  async function twoDevices(google: Google): Promise<[StorageAdapter, StorageAdapter]> {
    await resetDevice();
    const { create, signIn } = TEST_STORAGES.gdrive(google);
    await signIn();
    return [create(), create()];
  }

  async function expectOneCopy(a: StorageAdapter, b: StorageAdapter): Promise<void> {
    // Goes both ways. If the adapters had settled on different files, a reader would find its own
    // old text instead of the other's.
    for (const [writer, reader, id] of [[a, b, 'from a'] as const, [b, a, 'from b'] as const]) {
      // The read comes first because a write is refused over a version that the writer hasn't
      // read.
      await writer.read();
      await writer.write(copyWith(id));
      // Each device has its own localStorage.
      lsSet('huvo-gdrive-file', null);
      expect(crewIn(await reader.read())).toEqual([id]);
    }
  }

  test('meet after creating the copy at the same moment', async () => {
    const google = new Google();
    const [a, b] = await twoDevices(google);
    // `allSettled`, because either write may be refused. The next line makes sure that the clash
    // really happened and two files exist.
    await Promise.allSettled([a.write(copyWith('a')), b.write(copyWith('b'))]);
    expect(google.files.filter(({ name }) => name === COPY_NAME)).toHaveLength(2);
    await expectOneCopy(a, b);
  });

  // A first sync makes three requests: a lookup for the read (0), a lookup for the write (1) and the upload (2).
  test.each([1, 2])('a copy created just before request %i of a first sync is merged', async nth => {
    const google = new Google();
    await resetDevice();
    const { create, signIn, network } = TEST_STORAGES.gdrive(google);
    await signIn();
    addCrew('mine');
    const theirs = {
      id: 'file-theirs',
      name: COPY_NAME,
      type: 'application/json',
      text: copyWith('theirs'),
      hidden: true,
    };
    let count = 0;
    // Returns nothing, so the request itself goes on as usual. The hook just adds the other
    // device's file right before it, and counts nothing but requests for files.
    network.fault = ({ url }) => {
      if (url.includes('/files') && count++ === nth) google.files.push(theirs);
    };
    cloud.adapter = create();
    await sync();
    // Reads the text from the other device's file itself: the merged copy must end up there, not
    // in a second file beside it.
    expect([cloud.status, crewIn(JSON.parse(theirs.text))]).toEqual(['synced', ['mine', 'theirs']]);
  });

  test('meet after the copy was deleted in Drive', async () => {
    const google = new Google();
    const [a, b] = await twoDevices(google);
    await a.write(copyWith('a'));
    // Now both adapters know the file. After the deletion they must drop it and agree on a new
    // one.
    await b.read();
    google.files = [];
    await expectOneCopy(a, b);
  });
});
