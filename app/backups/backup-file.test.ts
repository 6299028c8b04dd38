/*
 * Checks the names of the automatic backups, the limit on nesting and the round trip through
 * encryption. The encryption test makes one envelope and reuses it with single fields changed, so
 * each refusal can be put down to that change alone.
 */
import { expect, test } from 'vitest';
import { backupNames, decryptBackup, encryptBackup, isEncrypted, parseJson } from './backup-file';

test('automatic backups are named per weekday and per month, also across a new year', () => {
  // The second month is built as new Date(2026, -1, 1), which rolls back into December 2025.
  expect(backupNames(new Date(2026, 0, 31))).toEqual(
    ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat', '2026-01', '2025-12'].map(
      name => `zarn-backup-${name}.json`,
    ),
  );
});

test.each([3000, 100_000])('a file with %i levels is no backup', levels => {
  // The brackets are balanced, so the depth alone must make parseJson return null.
  const nested = '['.repeat(levels) + ']'.repeat(levels);
  expect(parseJson(`{"bookings":[{"id":"a","extra":${nested}}]}`)).toBeNull();
});

test('an encrypted backup carries its key parameters, and opens only with its passphrase', async () => {
  const file = parseJson(await encryptBackup('{"bookings":[]}', 'film at 6'));
  if (!isEncrypted(file)) throw new Error('Not marked as encrypted');
  expect(Object.keys(file)).toEqual(['zarn', 'v', 'exported', 'kdf', 'iv', 'ct']);
  expect(file).toMatchObject({ v: 1, kdf: { iter: 300_000 } });
  expect(await decryptBackup(file, 'film at 6')).toEqual({ bookings: [] });

  const refused = (changed: object): Promise<void> =>
    expect(decryptBackup({ ...file, ...changed }, 'film at 6')).rejects.toThrow(/^wrong passphrase$/);
  await expect(decryptBackup(file, 'film at 7')).rejects.toThrow(/^wrong passphrase$/);
  await refused({ ct: file.ct.slice(4) });
  // Taking salt and iter out of a missing kdf throws inside the try block, so this ends in the
  // same message.
  await refused({ kdf: undefined });
  // Such iteration counts would freeze the device.
  for (const iter of [10_000_001, 4e9, 0, -1, 1.5, '300000', null])
    await refused({ kdf: { ...file.kdf, iter } });
});
