import { afterEach, expect, test, vi } from 'vitest';
import { BACKUP_SAVED_AT } from '../core/keys';
import { cloud, setStatus } from '../core/store/cloud';
import { replace, touch } from '../core/store/database';
import { blank } from '../core/store/model';
import { backupPanel } from './backup-panel';

const button = (words: string): HTMLButtonElement | undefined =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === words);

afterEach(() => {
  cloud.adapter = null;
  localStorage.clear();
  document.body.replaceChildren();
});

test('the panel follows what is stored and linked while it is on the page', () => {
  replace({ ...blank(), gear: [{ id: 'cam' }] });
  const panel = backupPanel();
  document.body.append(panel);
  expect(panel.textContent).toContain('⚠ No copy of your data exists');
  localStorage.setItem(BACKUP_SAVED_AT, String(Date.now()));
  touch();
  expect(panel.textContent).toContain('✅ Last off-device copy: today');

  const restore = button('☁ Restore an automatic cloud backup…');
  const listed: unknown[] = [restore?.hidden];
  for (const adapter of [{ id: 'dropbox', label: 'Dropbox', readExtra: vi.fn() }, null]) {
    cloud.adapter = adapter;
    setStatus(adapter ? 'synced' : 'off');
    listed.push(restore?.hidden);
  }
  expect(listed).toEqual([true, false, true]);
});

test('erasing is warned of first, with the focus on the way out', () => {
  document.body.append(backupPanel());
  button('Erase all data on this device…')?.click();
  expect(button('Yes, erase everything')).toBeDefined();
  expect(document.activeElement).toBe(button('Keep my data'));
  button('Keep my data')?.click();
  expect(button('Yes, erase everything')).toBeUndefined();
  expect(document.activeElement).toBe(button('Erase all data on this device…'));
});
