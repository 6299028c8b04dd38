/*
 * Mounts the storage panel in a browser page, works it by click and keyboard, and checks the
 * resulting toasts, buttons, focus and settings. Most tests put an in-memory adapter into the
 * shared `cloud` state, which the panel and the sync engine both read. That state and the folds
 * outlive a single panel, so the device is reset before each test and the panel destroyed after
 * it. Toasts that follow a sync are polled, because the sync ends later than the tap.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, find, press, texts, toasts } from '../../../test/dom';
import '../../styles.css';
import { CLOUD_APPS } from '../../core/settings';
import { cloud, setStatus, type SyncStatus } from '../../core/store/cloud';
import { setWho } from '../account';
import { abortError, type StorageAdapter } from '../adapter';
import { sync } from '../engine';
import { memoryStorage, resetDevice } from '../fixtures/devices';
import { TEST_STORAGES } from '../fixtures/storages';
import { settings } from '../registrations';
import { storagePanel } from './panel';
import { run } from './run';
import { BROWSER, SWITCH_ON } from './wording';

let panel: ReturnType<typeof storagePanel>;

function show(): void {
  panel = storagePanel();
  document.body.append(panel.el);
}

/**
 * Without `destroy`, the panel count would stay above zero, and folds opened in one test would
 * still be open in the next.
 */
function close(): void {
  panel.destroy();
  document.body.replaceChildren();
}

const openFold = (title: string): Promise<void> => page.getByText(title, { exact: true }).click();

// The registrations are blanked in place, because they are looked up in this object at each call.
// With '' and no own key, a service counts as unavailable.
beforeEach(async () => {
  await resetDevice();
  Object.assign(CLOUD_APPS, { dropbox: '', google: '', microsoft: '' });
});
afterEach(close);

test('a service without a registration can’t be connected until a developer’s key is in use', async () => {
  cloud.notice = 'That did not finish.';
  show();
  expect(panel.el.firstElementChild?.textContent).toBe('That did not finish.');
  await openFold('More ways to keep a copy');
  await expect.element(button('Connect Dropbox')).toBeDisabled();
  expect(find<HTMLAnchorElement>('a').href).toBe(SWITCH_ON);
  expect(texts('.storage-service p').map(line => line.includes('see More ways below'))).toEqual([
    true,
    true,
    false,
    false,
  ]);

  await openFold('For developers: use your own app');
  await page.getByLabelText('Dropbox app key').fill(' mine ');
  await press('Use these keys');
  await expect.element(button('Connect Dropbox')).toBeEnabled();
  expect([settings.dropboxKey(), toasts()]).toEqual(['mine', ['Saved']]);
});

test('the WebDAV form keeps its text, focus and fold through a re-render, and its text through closing', async () => {
  show();
  await openFold('More ways to keep a copy');
  await page.getByLabelText('Folder address').fill('cloud.example');
  await page.getByRole('tab', { name: 'Nextcloud / ownCloud' }).click();
  // The trailing space matters: `save` stores 'dana' while the input holds 'dana '. An 'r' typed
  // after the re-render must give 'dana r'; an input refilled from the settings would give
  // 'danar'.
  await page.getByLabelText('Username').fill('dana ');
  setStatus('off', 'anything');
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError()).mockRejectedValueOnce(new TypeError());
  await userEvent.keyboard('r{Enter}');
  expect(settings.webdav()).toEqual({ kind: 'nextcloud', url: 'cloud.example', user: 'dana r' });
  await expect.poll(toasts).toEqual([expect.stringContaining('the server did not answer')]);
  await expect.element(page.getByLabelText('Your Nextcloud address')).toBeVisible();

  close();
  // `destroy` clears the open folds in a microtask, if no panel exists by then. Calling `show`
  // without this wait would count as a replacement and leave the fold open.
  await Promise.resolve();
  show();
  expect([find<HTMLDetailsElement>('details').open, find<HTMLInputElement>('input').value]).toEqual([
    false,
    'cloud.example',
  ]);
});

// '*' marks the primary button, which follows the most pressing need: for 'error' alone it is
// "Sync now", but with the damaged text '{' it is "Replace it…". The reason 'Why' is set in each
// row, yet 'synced' leaves it out of the line.
test.each<[Partial<StorageAdapter>, SyncStatus, damaged: string | null, line: string, buttons: string[]]>([
  [{}, 'synced', null, 'Up to date', ['*Sync now', 'Disconnect']],
  [{}, 'error', null, 'Could not sync · Why', ['*Sync now', 'Disconnect']],
  [
    {},
    'error',
    '{',
    'Could not sync · Why',
    ['*Replace it with this device’s copy', 'Sync now', 'Disconnect'],
  ],
  [
    {},
    'needs-permission',
    null,
    'Needs you to sign in again · Why',
    ['*Sign in again', 'Sync now', 'Disconnect'],
  ],
  [
    { id: 'file' },
    'needs-permission',
    null,
    'Needs your permission again · Why',
    ['*Allow access again', 'Sync now', 'Disconnect'],
  ],
  [
    { erase: vi.fn() },
    'saving',
    null,
    'Saving… · Why',
    ['*Sync now', 'Disconnect', 'Delete Zarn’s copy from Memory…'],
  ],
])('linked to %o with the status %s (damaged: %s)', async (adapter, status, damaged, line, buttons) => {
  show();
  Object.assign(cloud, { adapter: memoryStorage(undefined, adapter), damaged });
  setStatus(status, 'Why');
  await Promise.resolve();
  const shown = [...panel.el.querySelectorAll('button')].map(
    each => (each.matches('.primary') ? '*' : '') + each.textContent,
  );
  expect([find('.sync-line').textContent, shown]).toEqual([line, buttons]);
});

// `outcome` in run.ts picks these messages from the status after the sync. The id 'file' changes
// the wording from signing in to giving permission. 'It is full.' loses its full stop before the
// sentence is built, so it isn't doubled.
test.each<[Partial<StorageAdapter>, string]>([
  [{}, 'Up to date. Your copy is saved.'],
  [{ ready: async () => false }, 'Memory wants you to sign in again.'],
  [{ id: 'file', ready: async () => false }, 'Zarn needs your permission to use Memory again.'],
  [
    { write: () => Promise.reject(new Error('It is full.')) },
    'Not copied yet: It is full. Your changes are safe on this device.',
  ],
])('Sync now claims success only if the copy was made: %#', async (adapter, message) => {
  cloud.adapter = memoryStorage(undefined, adapter);
  show();
  await press('Sync now');
  await expect.poll(toasts).toEqual([message]);
});

// While a sign-in is needed, "Sync now" is the second button. Once the first tap has synced,
// "Disconnect" is second, so a late second tap could unlink the storage. The same adapter and a
// single 'read' show that the second tap neither disconnected nor synced again.
test('the second half of a double tap doesn’t reach the buttons that the first one moved', async () => {
  const storage = (cloud.adapter = memoryStorage());
  setStatus('needs-permission');
  show();
  await button('Sync now').dblClick();
  await expect.poll(toasts).toContain('Up to date. Your copy is saved.');
  expect([cloud.adapter, storage.log.filter(step => step === 'read')]).toEqual([storage, ['read']]);
});

test('a damaged copy is replaced from the panel', async () => {
  // The JSON is cut off and can't be parsed. Syncing first lets the engine find that before the
  // panel renders.
  cloud.adapter = memoryStorage('{"bookings');
  await sync();
  show();
  expect(find('.warn').textContent).toMatch(
    /carries on; the damaged copy is kept beside it as zarn-damaged-copy\.json\.$/,
  );
  await press('Replace it with this device’s copy');
  await expect.poll(toasts).toEqual(['Replaced. Up to date.']);
});

test('Google Drive is connected and disconnected by keyboard, and the focus stays in the panel', async () => {
  TEST_STORAGES.gdrive();
  show();
  (button('Connect Google Drive').element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(toasts).toEqual(['Connected to Google Drive. Up to date.']);
  expect(panel.el.textContent).toContain('Signed in as Dana Reel · dana@example.com');
  // Linking removes the focused button, so `refresh` focuses the first enabled one, "Sync now".
  // Tab then reaches "Disconnect", and Enter presses it.
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(button('Connect Google Drive')).toHaveFocus();
  expect(toasts().join()).not.toMatch(/Disconnect|Not copied/);
});

test('an account that a failed link left behind is not shown under WebDAV', () => {
  setWho('Dana Reel');
  cloud.adapter = memoryStorage(undefined, { id: 'webdav' });
  show();
  expect(panel.el.textContent).not.toContain('Dana Reel');
});

// A result of 'browser' shows the hint to carry on there. An abort means that the user closed the
// sign-in, so no toast appears.
test.each<[() => Promise<unknown>, string[]]>([
  [async () => 'browser', [BROWSER]],
  [() => Promise.reject(abortError('Closed')), []],
])('a sign-in that ends elsewhere: %#', async (action, messages) => {
  show();
  await run(action);
  expect(toasts()).toEqual(messages);
});

test('deleting the copy needs a yes', async () => {
  const erase = vi.fn();
  cloud.adapter = memoryStorage(undefined, { id: 'icloud', label: 'iCloud', erase });
  // The first press is declined and the second confirmed, so one `erase` call proves that the
  // refusal was respected. A confirmed deletion also unlinks the storage.
  vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
  show();
  await press('Delete Zarn’s copy from iCloud…');
  await press('Delete Zarn’s copy from iCloud…');
  await expect
    .poll(toasts)
    .toEqual(['Zarn’s copy was deleted from iCloud. Everything is still on this device.']);
  expect([erase.mock.calls.length, cloud.adapter]).toEqual([1, null]);
});
