import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { toasts, until } from '../../test/dom';
import { LINKED_PROVIDER } from '../core/keys';
import { cloud, setAuxWriter } from '../core/store/cloud';
import { changeSetting, db } from '../core/store/database';
import { lsGet, plainStorage } from '../core/store/device';
import type { CalendarLink } from '../core/store/model';
import { FEED_NAME, permissionError } from './adapter';
import { connectDropbox } from './dropbox/provider';
import { sync } from './engine';
import { outlookConnected } from './events';
import { createFeedFile, feedLink, setFeed } from './feed';
import { fileAdapter, writeFile } from './file';
import { addCrew, copyWith, crewIn, holdAt, memoryStorage, resetDevice } from './fixtures/devices';
import { privateFile, TEST_STORAGES, visitSignInPage } from './fixtures/storages';
import { connectIcloud, icloud } from './icloud/provider';
import { keptFile } from './kept-files';
import { createCloudFile, eraseCloudCopy, linkOrUndo, openCloudFile, unlinkCloud } from './linking';
import { microsoftBegin, MS_CAL } from './microsoft/auth';
import { connectOneDrive } from './microsoft/provider';
import { checkFirstSync, finishSignIns } from './sign-in-returns';
import { initCloud } from './start';

await initCloud();
setAuxWriter(() => ({ name: FEED_NAME, text: 'the feed', type: 'text/calendar' }));
beforeEach(resetDevice);

const linkState = (): unknown[] => [cloud.adapter?.id, lsGet(LINKED_PROVIDER), cloud.status];
const UNLINKED = [undefined, null, 'off'];

const textOf = async (handle: FileSystemFileHandle): Promise<string> => (await handle.getFile()).text();

function stubPicker(name: string, picked: unknown): void {
  vi.stubGlobal(name, async () => picked);
  onTestFinished(() => void vi.unstubAllGlobals());
}

describe('a new link', () => {
  test('needs a finished sign-in', async () => {
    const storage = memoryStorage(undefined, { ready: async () => false });
    await expect(linkOrUndo(storage)).rejects.toThrow('The sign-in didn’t finish. Tap Connect to try again.');
    expect(linkState()).toEqual(UNLINKED);
  });

  test.each([
    ['webdav', false],
    ['icloud', true],
  ] as const)('to %s is taken back when its first sync fails', async (id, signsOut) => {
    const signOut = vi.fn();
    const storage = memoryStorage('[]', { id, signOut, ...(signsOut && { signInIsUnproven: true }) });
    await expect(linkOrUndo(storage)).rejects.toThrow('Not a Zarn database file');
    expect([linkState(), cloud.notice]).toEqual([
      UNLINKED,
      expect.stringContaining('Not a Zarn database file'),
    ]);
    expect(signOut).toHaveBeenCalledTimes(signsOut ? 1 : 0);
  });

  test('is refused on a device too full to remember it', async () => {
    const full = vi.spyOn(plainStorage, 'set').mockReturnValue(false);
    onTestFinished(() => full.mockRestore());
    await expect(linkOrUndo(memoryStorage())).rejects.toThrow('this device’s storage is full');
    expect(linkState()).toEqual(UNLINKED);
  });

  test('stays when the copy is damaged, so that it can be replaced', async () => {
    await linkOrUndo(memoryStorage('{"bookings'));
    expect([linkState(), cloud.damaged]).toEqual([['dropbox', 'dropbox', 'error'], '{"bookings']);
  });
});

describe('unlinking', () => {
  test.each([null, 'microsoft'] as const)('with the calendar link %s', async provider => {
    const signOut = vi.fn();
    await linkOrUndo(memoryStorage(copyWith('theirs'), { signOut, shareLink: async () => 'https://feed' }));
    await feedLink();
    changeSetting('calSync', link => void (link.provider = provider));
    await unlinkCloud();
    expect(signOut).toHaveBeenCalledWith({ keepToken: provider === 'microsoft' });
    expect([linkState(), crewIn(db), cloud.feedUrl, lsGet('huvo-feed-url')]).toEqual([
      UNLINKED,
      ['theirs'],
      '',
      null,
    ]);
  });

  test('in another window stops this one too, even if that window has linked again since', async () => {
    await linkOrUndo(memoryStorage());
    dispatchEvent(new StorageEvent('storage', { key: LINKED_PROVIDER, newValue: null }));
    expect(linkState()).toEqual([undefined, 'dropbox', 'off']);
  });
});

describe('deleting the copy', () => {
  test('waits for a write under way, and nothing is written after it', async () => {
    const storage = memoryStorage(undefined, { erase: async () => storage.log.push('erase') });
    await linkOrUndo(storage);
    addCrew('mine');
    const held = holdAt(storage, 'write copy');
    const syncs = [sync(), sync()];
    const release = await held;
    const erased = eraseCloudCopy();
    await until(() => !cloud.adapter);
    expect(storage.log).not.toContain('erase');
    release();
    await Promise.all([erased, ...syncs]);
    expect([storage.log.slice(-2), linkState()]).toEqual([['write copy', 'erase'], UNLINKED]);
  });

  test.each([
    [new Error('Busy'), 'synced'],
    [permissionError('Sign in again'), 'needs-permission'],
  ])('that fails with %s leaves the link', async (error, status) => {
    await linkOrUndo(memoryStorage(undefined, { erase: () => Promise.reject(error) }));
    await expect(eraseCloudCopy()).rejects.toBe(error);
    expect(linkState()).toEqual(['dropbox', 'dropbox', status]);
  });

  test('never starts a sign-in', async () => {
    cloud.adapter = memoryStorage(undefined, { ready: async ask => ask, erase: vi.fn() });
    await expect(eraseCloudCopy()).rejects.toThrow(
      'Sign in to Memory again first (Sign in again, above), then delete.',
    );
  });
});

describe('a local file', () => {
  test('that is new starts from this device’s data, and gets a feed file beside it', async () => {
    const [file, feed] = [await privateFile('zarn.json'), await privateFile('shoots.ics')];
    addCrew('mine');
    stubPicker('showSaveFilePicker', file);
    await createCloudFile();
    expect([linkState(), crewIn(JSON.parse(await textOf(file)))]).toEqual([
      ['file', null, 'synced'],
      ['mine'],
    ]);

    await setFeed(true);
    stubPicker('showSaveFilePicker', feed);
    await createFeedFile();
    expect([await textOf(feed), cloud.auxName]).toEqual(['the feed', 'shoots.ics']);
    await expect(feedLink()).rejects.toThrow('No link for this storage');

    const kept = async (): Promise<unknown[]> => [
      (await keptFile('fileHandle'))?.name,
      (await keptFile('auxHandle'))?.name,
    ];
    expect(await kept()).toEqual(['zarn.json', 'shoots.ics']);
    await unlinkCloud();
    expect(await kept()).toEqual([undefined, undefined]);
  });

  test('that exists is merged', async () => {
    const file = await privateFile('zarn.json');
    await writeFile(file, copyWith('theirs'));
    addCrew('mine');
    stubPicker('showOpenFilePicker', [file]);
    await openCloudFile();
    expect(crewIn(JSON.parse(await textOf(file)))).toEqual(['mine', 'theirs']);
  });

  test('whose permission has lapsed prompts only when asked to, and never for the feed', async () => {
    const requestPermission = vi.fn(async () => 'granted');
    const file = Object.assign(await privateFile('zarn.json'), {
      queryPermission: async () => 'prompt',
      requestPermission,
    });
    const adapter = fileAdapter(file, file);
    await adapter.writeAux?.({ name: FEED_NAME, text: 'the feed', type: 'text/calendar' });
    expect([await adapter.ready(false), await textOf(file), requestPermission.mock.calls]).toEqual([
      false,
      '',
      [],
    ]);
    expect([await adapter.ready(true), requestPermission.mock.calls.length]).toEqual([true, 1]);
  });
});

test('the feed stays off until the storage allows it, and then has an address', async () => {
  const enableFeed = vi.fn(async () => {}).mockRejectedValueOnce(new Error('Cancelled'));
  const storage = memoryStorage(undefined, { enableFeed, shareLink: async name => `https://feed/${name}` });
  await linkOrUndo(storage);
  await expect(setFeed(true)).rejects.toThrow('Cancelled');
  expect(db.calSync.feed).toBe(false);
  await setFeed(true);
  expect(storage.files.get(FEED_NAME)).toBe('the feed');
  const address = `https://feed/${FEED_NAME}`;
  expect([await feedLink(), cloud.feedUrl, lsGet('huvo-feed-url')]).toEqual([address, address, address]);
});

describe('a sign-in that comes back', () => {
  test.each([
    ['dropbox', connectDropbox, 'Allow', 'dropbox', 'Connected to Dropbox'],
    ['onedrive', connectOneDrive, 'Allow', 'onedrive', 'Connected to OneDrive'],
    [
      'dropbox',
      connectDropbox,
      'Cancel',
      null,
      'Dropbox sign-in was cancelled. Tap Connect when you’re ready to try again.',
    ],
    [
      'onedrive',
      connectOneDrive,
      'Cancel',
      null,
      'Microsoft sign-in was cancelled. Tap Connect when you’re ready to try again.',
    ],
  ] as const)('from %s: %#', async (id, connect, tapped, provider, message) => {
    TEST_STORAGES[id]();
    await visitSignInPage(connect, tapped);
    await finishSignIns();
    expect([lsGet(LINKED_PROVIDER), cloud.notice]).toEqual([provider, provider ? '' : message]);
    await expect.poll(toasts).toContain(message);
  });

  test.each([
    [undefined, ['icloud', 'icloud', 'synced'], 'Connected to iCloud'],
    [503, UNLINKED, 'iCloud is not answering right now. Zarn will try again shortly'],
  ])('from iCloud counts only once the first sync works (fault: %s)', async (fault, state, message) => {
    const { create, network } = TEST_STORAGES.icloud();
    await visitSignInPage(connectIcloud, 'Allow');
    expect(await finishSignIns()).toBe(icloud);
    const adapter = (cloud.adapter = create());
    network.fault = () => fault;
    await sync();
    checkFirstSync(adapter);
    expect([linkState(), await adapter.ready(false)]).toEqual([state, !fault]);
    await expect.poll(toasts).toContain(message);
  });

  test.each<[Partial<CalendarLink>, 'Allow' | 'Cancel', Partial<CalendarLink>]>([
    [{ calendarId: 'c', calendarFor: 'google' }, 'Allow', { provider: 'microsoft', calendarId: null }],
    [{ calendarId: 'c', provider: 'google' }, 'Allow', { calendarFor: 'microsoft', calendarId: null }],
    [{ calendarId: 'c' }, 'Allow', { provider: 'microsoft', calendarId: 'c' }],
    [{ provider: 'microsoft' }, 'Cancel', { provider: null }],
    [{ provider: 'microsoft', calendarId: 'c' }, 'Cancel', { provider: 'microsoft' }],
  ])('for the Outlook calendar, from %j: %s', async (before, tapped, after) => {
    TEST_STORAGES.onedrive();
    changeSetting('calSync', link => void Object.assign(link, before));
    const connected = vi.fn();
    onTestFinished(outlookConnected.on(connected));
    await visitSignInPage(() => microsoftBegin([MS_CAL], 'calendar'), tapped);
    await finishSignIns();
    expect(db.calSync).toMatchObject(after);
    expect([lsGet(LINKED_PROVIDER), connected.mock.calls.length]).toEqual([null, tapped === 'Allow' ? 1 : 0]);
  });
});

// An erase lasts for the life of the page, so this test must stay the last.
test('a sign-in that ends after an erase links nothing', async () => {
  const ready = async (): Promise<boolean> => dispatchEvent(new Event('zarn-erased'));
  const storage = memoryStorage(copyWith('theirs'), { ready });
  await expect(linkOrUndo(storage)).rejects.toMatchObject({ name: 'AbortError' });
  expect([linkState(), crewIn(db)]).toEqual([UNLINKED, []]);
});
