import { beforeEach, expect, test } from 'vitest';
import { find } from '../../test/dom';
import page from '../index.html?raw';
import { cloud, setStatus, type SyncStatus } from '../core/store/cloud';
import { paintCloud } from './sync-status';

beforeEach(() =>
  document.body.replaceChildren(...new DOMParser().parseFromString(page, 'text/html').body.children),
);

const DROPBOX = { id: 'dropbox', label: 'Dropbox' };
const FILE = { id: 'file', label: 'zarn.json' };

test.each<[SyncStatus, typeof cloud.adapter, error: string, headline: string, line: RegExp, dot?: string]>([
  ['off', null, '', 'Kept on this device only', /^No cloud storage is linked\./],
  ['synced', DROPBOX, '', 'Synced with Dropbox', /^Everything is up to date\.$/],
  ['saving', DROPBOX, '', 'Saving to Dropbox…', /^Your changes are being copied\.$/, 'amber'],
  [
    'needs-permission',
    DROPBOX,
    '',
    'Dropbox needs you to sign in again',
    /tap Sign in again\. Your changes/,
    'amber',
  ],
  [
    'needs-permission',
    FILE,
    '',
    'Zarn needs your permission to use zarn.json again',
    /tap Allow access again\./,
    'amber',
  ],
  [
    'error',
    DROPBOX,
    'It is full.',
    'Could not sync with Dropbox',
    /^It is full\. · Your changes are safe on this device\.$/,
    'red',
  ],
  ['error', null, '', 'Could not sync with your storage', /^Your changes are safe on this device\.$/, 'red'],
])('%s is shown in the menu and on its button', (status, adapter, error, headline, line, dot) => {
  cloud.adapter = adapter;
  setStatus(status, error);
  paintCloud();
  const block = find('#menuStatus');
  expect([block.tagName, block.dataset.state]).toEqual([dot ? 'BUTTON' : 'DIV', status]);
  expect(find('#menuStatusTitle').textContent).toBe(headline);
  expect(find('#menuStatusText').textContent).toMatch(line);
  expect([...block.querySelectorAll('.menu-room b')].map(room => room.textContent)).toEqual(
    adapter ? [`Synced with ${adapter.label}`, `Saving to ${adapter.label}…`] : ['', ''],
  );
  const button = find('#menuBtn');
  expect([button.dataset.dot, button.title]).toEqual([dot, dot ? `Menu. ${headline}` : 'Menu']);
  expect(button.ariaLabel).toBe(button.title);
});

test('a status that is no button any more hands its focus to the first row', () => {
  find('#menuBack').hidden = false;
  setStatus('error');
  paintCloud();
  find('#menuStatus').focus();
  setStatus('synced');
  paintCloud();
  expect(document.activeElement).toBe(find('#helpBtn'));
});
