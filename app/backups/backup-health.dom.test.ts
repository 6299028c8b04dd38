/*
 * Tests how the age of the newest off-device copy becomes a level and a sentence, and when the
 * start-up reminder appears. Copies are simulated by timestamps in localStorage, under a fake
 * clock that starts at noon on 1 June 2026. The database holds one venue by default, because a
 * device without data of its own gets the level "empty" instead of "none".
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toasts } from '../../test/dom';
import { BACKUP_NUDGED_AT, BACKUP_SAVED_AT, LAST_CLOUD_BACKUP, SYNCED_AT } from '../core/keys';
import { health, nudgeIfStale } from './backup-health';
import { cloud, markCloudKnown, setStatus, type SyncStatus } from '../core/store/cloud';
import { plugSync, replace } from '../core/store/database';
import { blank } from '../core/store/model';

const DAY = 86_400_000;
/**
 * A negative number of days gives a time in the future, as after a clock was set back.
 */
const ago = (days: number): string => String(Date.now() - days * DAY);

markCloudKnown();

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 12) });
  localStorage.clear();
  replace({ ...blank(), venues: [{ id: 'v' }] });
});
afterEach(() => {
  vi.useRealTimers();
  // The cloud object is shared, so an adapter left linked here would turn a later "warn" into
  // "syncing".
  Object.assign(cloud, { adapter: null, status: 'off' });
  document.body.replaceChildren();
});

// Ages are rounded down and seven days still count as fresh: 1.9 becomes 1, so "yesterday", 7 is
// "ok" and 8 is "warn". An age of -3 is raised to 0, so "today". In the last row the sync wins,
// being 2 days old against 8.
test.each([
  ['nothing', {}, 'none', 'No copy of your data exists anywhere but this device.'],
  ['a file of today', { [BACKUP_SAVED_AT]: 0 }, 'ok', 'Last off-device copy: today (backup file).'],
  ['a file of yesterday', { [BACKUP_SAVED_AT]: 1.9 }, 'ok', 'Last off-device copy: yesterday (backup file).'],
  ['a file a week old', { [BACKUP_SAVED_AT]: 7 }, 'ok', 'Last off-device copy: 7 days ago (backup file).'],
  ['an older file', { [BACKUP_SAVED_AT]: 8 }, 'warn', 'Last off-device copy: 8 days ago (backup file).'],
  ['a clock set back', { [BACKUP_SAVED_AT]: -3 }, 'ok', 'Last off-device copy: today (backup file).'],
  [
    'a newer sync',
    { [BACKUP_SAVED_AT]: 8, [SYNCED_AT]: 2 },
    'ok',
    'Last off-device copy: 2 days ago (cloud storage).',
  ],
])('with %s: %s', (_, copies, level, text) => {
  for (const [key, days] of Object.entries(copies)) localStorage.setItem(key, ago(days));
  expect(health()).toMatchObject({ level, text });
});

test('an automatic backup counts too, and an empty device needs none', async () => {
  localStorage.setItem(LAST_CLOUD_BACKUP, JSON.stringify({ at: Date.now() - DAY }));
  expect(health().text).toBe('Last off-device copy: yesterday (automatic cloud backup).');
  localStorage.clear();
  replace(blank());
  expect(health()).toMatchObject({ level: 'empty', text: 'Nothing to back up yet.' });
  replace({
    ...blank(),
    bookings: [{ id: 'practice-booking', date: '2026-06-08', practice: true }],
    crew: [{ id: 'sample-crew', sample: true }],
  });
  expect(health().level).toBe('empty');
  await nudgeIfStale();
  // The level is checked before the time of the reminder is stored, so an empty device doesn't use
  // up the three-day interval.
  expect(localStorage.getItem(BACKUP_NUDGED_AT)).toBeNull();
});

test('the reminder comes at most every third day', async () => {
  const said: (string | null)[][] = [];
  // The reminder of day 0 stores its time, which silences days 1 and 2. On day 3 exactly three
  // days have passed, which is no longer less than the interval, so it shows again.
  for (let day = 0; day < 4; day++) {
    await nudgeIfStale();
    // The reminder is given a delay of 1500 ms, so it is on the page only once the clock has moved
    // that far.
    await vi.advanceTimersByTimeAsync(1500);
    said.push(toasts());
    await vi.advanceTimersByTimeAsync(DAY - 1500);
  }
  const words = 'Your data only exists on this device. Settings → Storage, sync & backups.';
  expect(said).toEqual([[words], [], [], [words]]);
});

test.each<[SyncStatus, reminded: boolean]>([
  ['synced', false],
  ['error', true],
  ['needs-permission', true],
  // The app was hidden before the sync could begin.
  ['off', false],
])('after a holiday, the first sync comes first: %s', async (status, reminded) => {
  localStorage.setItem(SYNCED_AT, ago(11));
  cloud.adapter = { id: 'dropbox', label: 'Dropbox' };
  const levels: string[] = [];
  async function sync(): Promise<void> {
    // Taken before the outcome is known: an 11-day-old copy reads as "syncing" while a storage is
    // linked and no error is reported. Only "error" and "needs-permission" then turn it into
    // "warn".
    levels.push(health().level);
    if (status === 'synced') localStorage.setItem(SYNCED_AT, ago(0));
    setStatus(status);
  }
  plugSync({ sync, schedulePush() {}, forget() {}, unlink: async () => {} });
  await nudgeIfStale();
  await vi.advanceTimersByTimeAsync(1500);
  const words = 'No off-device copy for 11 days. Settings → Storage, sync & backups.';
  expect([levels, toasts()]).toEqual([['syncing'], reminded ? [words] : []]);
});

test('Safari’s users learn that it deletes their data', () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.');
  expect(health().text).toContain('This browser deletes it');
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList);
  expect(health().text).not.toContain('deletes');
});
