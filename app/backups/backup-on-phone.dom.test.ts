import { afterEach, expect, test, vi } from 'vitest';
import { pressNow } from '../../test/dom';
import { db, replace } from '../core/store/database';
import { blank } from '../core/store/model';
import { backupPanel } from './backup-panel';

// The shell puts its bridge on the page before any script runs.
const { picker } = await vi.hoisted(async () => {
  // A hoisted block runs before the static imports, so zarnPhone exists by the time the panel's
  // modules load.
  const { standInPhone } = await import('../core/fixtures/phone-shell');
  const phone = standInPhone();
  Object.assign(globalThis, { zarnPhone: phone.shell });
  return { picker: phone.services.DocumentPicker };
});

const toast = (words: string): Promise<void> =>
  expect.poll(() => document.querySelector('.toast:last-child')?.textContent).toBe(words);

afterEach(() => document.body.replaceChildren());

test('on the phone, a backup goes to the phone’s picker and comes back from it', async () => {
  replace({ ...blank(), gear: [{ id: 'cam' }] });
  document.body.append(backupPanel().el);
  picker.save.mockRejectedValueOnce(new Error('iCloud Drive is full'));
  pressNow('Export backup');
  await toast('Could not save: iCloud Drive is full');
  pressNow('Export backup');
  await toast('Backup saved');
  // The last call is the save that succeeded, since the rejected one came first.
  const [file] = picker.save.mock.lastCall as [object];

  // With the database emptied, the item found at the end can only come from the file.
  replace(blank());
  picker.open.mockRejectedValueOnce(new Error('No access'));
  pressNow('Import backup…');
  await toast('Could not open: No access');
  picker.open.mockResolvedValueOnce(file);
  vi.spyOn(window, 'confirm').mockReturnValueOnce(true);
  pressNow('Import backup…');
  await toast('Imported');
  expect(db.gear).toMatchObject([{ id: 'cam' }]);
});
