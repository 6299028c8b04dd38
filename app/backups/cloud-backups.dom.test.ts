/** These tests use a stand-in for a linked storage, whose files can fail to read. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toasts } from '../../test/dom';
import { backupNames } from './backup-file';
import { cloud } from '../core/store/cloud';
import { db, replace } from '../core/store/database';
import { blank } from '../core/store/model';
import { restoreFromCloud } from './cloud-backups';

/**
 * The weekday names come first and start with Sunday, so these three are the same on whichever day
 * the tests run.
 */
const [sunday = '', monday = '', tuesday = ''] = backupNames();
const booking = (id: string) => ({ id, date: '2026-03-02' });

/** The storage's backup files, by name. */
let files: Record<string, string | Error>;
beforeEach(() => {
  files = {};
  replace({ ...blank(), bookings: [booking('here')] });
  cloud.adapter = {
    id: 'dropbox',
    label: 'Dropbox',
    // A string is the content of a file, an Error makes its read fail, and an unknown name gives
    // null. The files are looked up at each call, so a test can swap them between two listings.
    readExtra: async name => {
      const file = files[name] ?? null;
      if (file instanceof Error) throw file;
      return file;
    },
  };
});
afterEach(() => {
  vi.restoreAllMocks();
  // A failed sign-in changes the status of the shared cloud object, which would otherwise carry
  // over into the next test.
  Object.assign(cloud, { adapter: null, status: 'off', backupError: '' });
  document.body.replaceChildren();
});

const sheetText = (): string => document.querySelector('.sheet-body')?.textContent ?? '';
const cards = (): HTMLButtonElement[] => [...document.querySelectorAll<HTMLButtonElement>('.sheet .card')];

test('valid backups are listed newest first, and the chosen one is restored', async () => {
  // Three of the six files are backups. The truncated JSON, the object without a list and the null
  // must be left out. The last file has only an equipment list, so it shows 0 bookings, and
  // without a time it sorts to the end.
  files = {
    [sunday]: JSON.stringify({ updatedAt: 1000, bookings: [booking('a'), booking('b')] }),
    [monday]: JSON.stringify({ updatedAt: 2000, bookings: [booking('a')] }),
    [tuesday]: '{"bookings":[',
    [backupNames()[3] ?? '']: '{}',
    [backupNames()[4] ?? '']: 'null',
    [backupNames()[5] ?? '']: '{"gear":[]}',
  };
  await restoreFromCloud();
  expect(cards().map(card => card.textContent)).toEqual([
    `${monday}1 booking · saved ${new Date(2000).toLocaleString()}`,
    `${sunday}2 bookings · saved ${new Date(1000).toLocaleString()}`,
    expect.stringMatching(/0 bookings · saved unknown$/),
  ]);

  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
  cards()[0]?.click();
  // Refusing leaves both the data and the list as they were, so the same card can be pressed
  // again.
  expect(db.bookings[0]?.id).toBe('here');
  cards()[0]?.click();
  // The stored booking "here" is not in Monday's file, hence the one deletion in the question.
  expect(confirm).toHaveBeenLastCalledWith(
    `Replace the data on this device with ${monday}? What is here and not in the file will be deleted: 1 booking. Your other devices follow at their next sync.`,
  );
  await expect.poll(() => db.bookings.map(({ id }) => id)).toEqual(['a']);
  expect([cards().length, toasts().join('|')]).toEqual([0, 'Restored']);
});

test('a failed listing shows the reason, and can be retried', async () => {
  // Both reads fail, and the later failure replaces the earlier one. Monday's error has no
  // message, so the sheet says "no answer" and not the 503 text.
  files = { [sunday]: new Error('Dropbox is not answering just now (503).'), [monday]: new Error('') };
  await restoreFromCloud();
  expect(sheetText()).toContain(
    'Zarn could not list the backups in Dropbox: no answer. Check the connection and try again.',
  );
  // The retry meets neither files nor failures, so it reaches the note that there are no backups,
  // which also carries the trouble with today's backup.
  files = {};
  cloud.backupError = 'It is full.';
  document.querySelector<HTMLButtonElement>('.sheet-body button')?.click();
  await expect.poll(() => sheetText()).toContain('No automatic backups yet.');
  expect(sheetText()).toContain('could not be written to Dropbox: It is full. Zarn tries again');
});

test('an expired sign-in closes the list and says where to sign in again', async () => {
  // The name of the error, not its message, marks an expired sign-in. The message ends up in
  // cloud.error.
  files = { [sunday]: new DOMException('Sign in', 'NotAllowedError') };
  await restoreFromCloud();
  expect([document.querySelector('.sheet'), cloud.status, cloud.error]).toEqual([
    null,
    'needs-permission',
    'Sign in',
  ]);
  expect(toasts().join('|')).toContain('Dropbox wants you to sign in again before backups can be listed');
});

test('a list that was closed meanwhile reports nothing', async () => {
  files = { [sunday]: new DOMException('Sign in', 'NotAllowedError') };
  // Not awaited yet: the sheet opens before the first read settles, so the next line can close it
  // in between. The read then fails with nobody watching, and neither a toast nor a new status may
  // follow.
  const listing = restoreFromCloud();
  document.querySelector<HTMLButtonElement>('.sheet [aria-label="Close"]')?.click();
  await listing;
  expect([toasts(), cloud.status]).toEqual([[], 'off']);
});

test('without a storage that keeps backups there is nothing to list', async () => {
  // This adapter has no readExtra, so the search ends before a sheet opens.
  cloud.adapter = { id: 'file', label: 'zarn.json' };
  await restoreFromCloud();
  expect(toasts().join('|')).toBe('Link a cloud storage first, such as Google Drive or iCloud');
});
