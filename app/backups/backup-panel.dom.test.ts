/*
 * Drives the Backups panel on a real page, and checks what it shows as the store, the linked
 * storage and the damaged copy change. Two tests call importData and exportFile directly, to see
 * their effect on health() and their messages. The linked adapter, localStorage and the page are
 * reset after each test, because the tests share them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { button, press, pressNow, toasts } from '../../test/dom';
import { BACKUP_SAVED_AT, DAMAGED_DATABASE } from '../core/keys';
import { cloud, setStatus } from '../core/store/cloud';
import { replace, touch } from '../core/store/database';
import { blank } from '../core/store/model';
import { exportFile, importData } from './backup';
import { health } from './backup-health';
import { backupPanel } from './backup-panel';

afterEach(() => {
  vi.restoreAllMocks();
  cloud.adapter = null;
  localStorage.clear();
  document.body.replaceChildren();
});

test('the panel follows the store and the linked storage until it is destroyed', () => {
  replace({ ...blank(), gear: [{ id: 'cam' }] });
  const { el: panel, destroy } = backupPanel();
  document.body.append(panel);
  expect(panel.textContent).toContain('⚠ No copy of your data exists');
  localStorage.setItem(BACKUP_SAVED_AT, String(Date.now()));
  // Writing to localStorage notifies nobody in the same window, so touch() is what makes the panel
  // read the new time.
  touch();
  expect(panel.textContent).toContain('✅ Last off-device copy: today');

  const restore = page.getByText('☁ Restore an automatic cloud backup…').element() as HTMLElement;
  const listed: unknown[] = [restore?.hidden];
  // The button needs an adapter with readExtra. Swapping the adapter alone changes nothing on the
  // page until setStatus notifies the panel.
  for (const adapter of [{ id: 'dropbox', label: 'Dropbox', readExtra: vi.fn() }, null]) {
    cloud.adapter = adapter;
    setStatus(adapter ? 'synced' : 'off');
    listed.push(restore?.hidden);
  }
  expect(listed).toEqual([true, false, true]);

  destroy();
  localStorage.clear();
  touch();
  // health() would now report that there is no copy, so the old sentence proves that the panel no
  // longer renders.
  expect(panel.textContent).toContain('✅ Last off-device copy: today');
});

test('an imported file counts as a copy if it holds everything that is here', async () => {
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  replace({ ...blank(), crew: [{ id: 'p' }] });
  const levels: string[] = [];
  // The first file has no crew list, so the person stored here stays but is in no file, and the
  // import must not count as a copy. The second file carries both lists.
  for (const backup of [{ gear: [] }, { gear: [], crew: [{ id: 'p' }] }]) {
    await importData(new File([JSON.stringify(backup)], 'backup.json'));
    levels.push(health().level);
  }
  expect(levels).toEqual(['none', 'ok']);
});

test('a damaged copy is offered until the user agrees to delete it', async () => {
  localStorage.setItem(DAMAGED_DATABASE, '{"crew":[');
  document.body.append(backupPanel().el);
  // The first answer refuses and the later ones agree, so the copy has to survive the first press.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true);
  await press('Delete the damaged copy');
  expect(button('Save the damaged copy').query() !== null).toBe(true);
  await press('Delete the damaged copy');
  await expect.poll(() => button('Save the damaged copy').query() !== null).toBe(false);
  expect(confirm).toHaveBeenCalledTimes(2);
  expect(localStorage.getItem(DAMAGED_DATABASE)).toBeNull();
});

test('on plain http, encrypted backups are refused before a passphrase is asked for', async () => {
  // If the check came after the passphrase prompt, both calls below would wait for an answer that
  // never comes.
  vi.spyOn(crypto, 'subtle', 'get').mockReturnValue(undefined as never);
  await exportFile({ encrypted: true });
  // The mark alone makes the file count as encrypted, so it gets as far as the check without any
  // ciphertext.
  await importData(new File(['{"zarn":"encrypted-backup"}'], 'backup.json'));
  const why = 'encrypted backups need Zarn to be opened at a secure (https) address.';
  expect(toasts()).toEqual([`Could not save: ${why}`, `Import failed: ${why}`]);
});

test('erasing shows a warning first, with the focus on "Keep my data"', () => {
  document.body.append(backupPanel().el);
  pressNow('Erase all data on this device…');
  expect(button('Yes, erase everything').query()).not.toBeNull();
  // With the focus here, pressing Enter straight after the warning appears keeps the data.
  expect(document.activeElement).toBe(button('Keep my data').element());
  pressNow('Keep my data');
  expect(button('Yes, erase everything').query()).toBeNull();
  expect(document.activeElement).toBe(button('Erase all data on this device…').element());
});
