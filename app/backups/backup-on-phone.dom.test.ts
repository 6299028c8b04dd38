import { afterEach, expect, test, vi } from 'vitest';
import { db, replace } from '../core/store/database';
import { blank } from '../core/store/model';
import { backupPanel } from './backup-panel';

// The shell puts its bridge on the page before any script runs.
const { picker } = await vi.hoisted(async () => {
  const { standInPhone } = await import('../core/fixtures/phone-shell');
  const phone = standInPhone();
  Object.assign(globalThis, { zarnPhone: phone.shell });
  return { picker: phone.services.DocumentPicker };
});

const press = (words: string): void =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === words)?.click();
const toast = (words: string): Promise<void> =>
  expect.poll(() => document.querySelector('.toast:last-child')?.textContent).toBe(words);

afterEach(() => document.body.replaceChildren());

test('on the phone, a backup goes to the phone’s picker and comes back from it', async () => {
  replace({ ...blank(), gear: [{ id: 'cam' }] });
  document.body.append(backupPanel().el);
  picker.save.mockRejectedValueOnce(new Error('iCloud Drive is full'));
  press('Export backup');
  await toast('Could not save: iCloud Drive is full');
  press('Export backup');
  await toast('Backup saved');
  const [file] = picker.save.mock.lastCall as [object];

  replace(blank());
  picker.open.mockRejectedValueOnce(new Error('No access'));
  press('Import backup…');
  await toast('Could not open: No access');
  picker.open.mockResolvedValueOnce(file);
  vi.spyOn(window, 'confirm').mockReturnValueOnce(true);
  press('Import backup…');
  await toast('Imported');
  expect(db.gear).toMatchObject([{ id: 'cam' }]);
});
