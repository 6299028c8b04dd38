import { expect, test, vi } from 'vitest';
import { settings } from '../registrations';
import { AWAY } from './errors';
import { navigations, onDesktop, onPhone, useNewDevice, visit } from './fixtures/hosts';
import { newState, redirectUri } from './oauth';
import { openSignIn } from './open';

useNewDevice();

const PAGE = 'https://service.example/authorize?state=1';

test('the desktop shell opens the page in the web browser, and the app stays where it is', async () => {
  const open = vi.fn(async () => true);
  onDesktop({ openSignIn: open });
  expect(await openSignIn(PAGE)).toBe('browser');
  expect(open).toHaveBeenCalledWith(PAGE);
  expect(navigations).toEqual([]);

  open.mockResolvedValue(false);
  await expect(openSignIn(PAGE)).rejects.toThrow(AWAY);
});

test('a desktop shell on a fallback port opens nothing', async () => {
  const open = vi.fn(async () => true);
  onDesktop({ openSignIn: open }, 47832);
  await expect(openSignIn(PAGE)).rejects.toThrow(AWAY);
  expect(open).not.toHaveBeenCalled();
});

test.each([
  ['zarn://signin?code=a%2Bb&state=x?y', '?code=a%2Bb&state=x?y'],
  ['zarn://signin', ''],
])('the phone restarts the app with the query of %s', async (ended, query) => {
  onPhone(() => ended);
  expect(await openSignIn(PAGE)).toBe('page');
  expect(navigations.map(String)).toEqual([`${location.origin}/zarn/index.html${query}`]);
});

test('closing the phone’s window is an abort', async () => {
  onPhone(() => null);
  await expect(openSignIn(PAGE)).rejects.toMatchObject({ name: 'AbortError' });
  expect(navigations).toEqual([]);
});

test('only the phone marks its state', () => {
  expect(newState('dropbox')).toMatch(/^zarn-[\w-]{22}$/);
  onPhone(() => null);
  expect(newState('microsoft')).toMatch(/^zarnms-[\w-]{22}~app$/);
});

test('the redirect URI is the app’s folder, or the page itself with a developer’s own registration', () => {
  visit('/zarn/index.html?a=1#b');
  settings.setDropboxKey('mine');
  expect(redirectUri('microsoft')).toBe(`${location.origin}/zarn/`);
  expect(redirectUri('dropbox')).toBe(`${location.origin}/zarn/index.html`);
});
