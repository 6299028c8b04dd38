/*
 * Checks which app registration wins for each service: the developer's own, kept in localStorage,
 * or the one in `CLOUD_APPS`. It also covers the move from older storage keys and the services
 * named on the privacy page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CLOUD_APPS } from '../core/settings';
import { registerStandInApps } from './fixtures/storages';
import privacy from '../privacy.html?raw';
import { PROVIDERS } from './providers';
import { settings, signIn } from './registrations';

beforeEach(() => {
  localStorage.clear();
  registerStandInApps();
});

test('an own key wins over the built-in one until it is cleared', () => {
  settings.setDropboxKey('  mine ');
  expect([settings.dropboxKey(), signIn.usingOwn('dropbox')]).toEqual(['mine', true]);
  // `dropboxOwn` looks at the token's client first, so clearing the key below doesn't change whose
  // app made the sign-in.
  localStorage.setItem('huvo-dbx-token', '{"client": "mine"}');
  settings.setDropboxKey(' ');
  expect([settings.dropboxKey(), signIn.usingOwn('dropbox')]).toEqual([CLOUD_APPS.dropbox, false]);
  // The sign-in that is held still belongs to the developer's app.
  expect(signIn.dropboxOwn()).toBe(true);
});

test('the privacy page names every service', () => {
  // Line breaks in the HTML may split a name, so runs of whitespace become one space.
  for (const { name } of PROVIDERS) expect(privacy.replace(/\s+/g, ' ')).toContain(name);
});

test('Google Calendar can be withheld from the built-in registration only', () => {
  CLOUD_APPS.googleCalendar = false;
  expect([signIn.available('google'), signIn.available('google-calendar')]).toEqual([true, false]);
  // An own Google id also counts for the calendar, whatever the build's flag says.
  settings.setGdriveId('mine');
  expect(signIn.available('google-calendar')).toBe(true);
});

test('iCloud needs the token of the host that the app runs in', () => {
  expect(signIn.available('icloud')).toBe(true);
  // The mere presence of this global selects `desktopToken` instead of `apiToken`.
  vi.stubGlobal('zarnDesktop', {});
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(signIn.available('icloud')).toBe(false);
});

// An old key moves only if its service was used and no newer key exists. For Microsoft, being
// linked to 'onedrive' counts as use; a token alone does not.
test.each<['ownDropboxKey' | 'ownGdriveId' | 'ownMsId', string, Record<string, string>, string]>([
  ['ownDropboxKey', 'huvo-dropbox-key', { 'huvo-dbx-token': '{}' }, 'old'],
  ['ownDropboxKey', 'huvo-dropbox-key', {}, ''],
  ['ownGdriveId', 'huvo-gdrive-id', { 'huvo-gdrive-on': '1' }, 'old'],
  ['ownGdriveId', 'huvo-gdrive-id', { 'huvo-gdrive-on': '1', 'huvo-own-google': 'newer' }, 'newer'],
  ['ownMsId', 'huvo-ms-id', { 'huvo-provider': 'onedrive' }, 'old'],
  ['ownMsId', 'huvo-ms-id', { 'huvo-ms-token': '{}' }, ''],
])('%s takes an older %s beside %j as "%s"', (getter, oldKey, stored, expected) => {
  Object.assign(localStorage, stored, { [oldKey]: ' old ' });
  // The getter must run first, because reading is what migrates and removes the old key.
  expect([settings[getter](), localStorage.getItem(oldKey)]).toEqual([expected, null]);
});
