/*
 * Runs `afterStart` against a real `localStorage` and document, and reads the sheet headings to
 * see whether the notes opened. Successive starts within a test share the stored release, and the
 * cleanup after each test resets it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { texts } from '../../../test/dom';
import { h } from '../../core/base/element';
import { afterStart } from './after-start';
import { RELEASE_NOTES } from './notes';

const KEY = 'huvo-news';
const TITLE = `What’s new in Zarn ${RELEASE_NOTES.release}`;

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  document.body.replaceChildren();
});

/**
 * With null, the key stays as the previous start left it, so a second call acts as the next start
 * of the same device.
 */
async function starts(seen: string | null, first = false): Promise<string[]> {
  if (seen !== null) localStorage.setItem(KEY, seen);
  await afterStart({ first });
  return texts('.sheet h2');
}

test('the notes open once after a large update', async () => {
  expect(await starts('1.4')).toEqual([TITLE]);
  document.body.replaceChildren();
  expect(await starts(null)).toEqual([]);
});

test.each([
  ['on a first start', null, true],
  ['on a first start after an erase, which keeps the key', '1.4', true],
  ['where no earlier release is known', null, false],
])('they stay closed %s', async (_, seen, first) => {
  expect(await starts(seen, first)).toEqual([]);
  expect(localStorage.getItem(KEY)).toBe(RELEASE_NOTES.release);
});

// A busy start returns before it writes the key, so '1.4' is still stored for the third call.
test('they wait for a start at which nothing else is on screen', async () => {
  const app = document.body.appendChild(h('div', { id: 'app', inert: true }));
  expect(await starts('1.4')).toEqual([]);
  app.inert = false;
  const box = app.appendChild(h('input'));
  box.focus();
  expect(await starts(null)).toEqual([]);
  box.blur();
  expect(await starts(null)).toEqual([TITLE]);
});

test('where storage is blocked, they would open every time, so they never do', async () => {
  // Stored directly, before `setItem` is made to throw, as `starts('1.4')` would fail in the
  // helper itself.
  localStorage.setItem(KEY, '1.4');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('blocked');
  });
  expect(await starts(null)).toEqual([]);
});
