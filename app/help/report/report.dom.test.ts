/*
 * Checks the problem report in a real page: first single lines of the details, then the mail link,
 * then the open sheet. The lines are steered through what `details()` reads: the shared `cloud`
 * object, the list of errors on `window`, the user agent and `matchMedia`. All of these outlive a
 * test, so the hooks put them back. The last test follows one text from the sheet into both mail
 * links and the clipboard, and then lets the clipboard refuse it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { find, press, texts, toasts } from '../../../test/dom';
import { SUPPORT } from '../../core/settings';
import { cloud } from '../../core/store/cloud';
import { VERSION } from '../../core/version';
import '../../styles.css';
import { details, mailtoFor, openFeedback } from './report';

/**
 * Finds one line by its start. Errors that are listed stand on lines of their own below their
 * title, so tests for them match against the whole of `details()`.
 */
const line = (name: string): string | undefined =>
  details()
    .split('\n')
    .find(text => text.startsWith(name));

beforeEach(() => {
  window.__zarnErrors = [];
});
// `restoreAllMocks` undoes the spies only. `cloud` is changed by plain assignment, and the sheet
// stays in the body, so both are cleared by hand.
afterEach(() => {
  vi.restoreAllMocks();
  Object.assign(cloud, { adapter: null, status: 'off' });
  document.body.replaceChildren();
});

test.each([
  [null, 'off', 'this device only'],
  [{ label: 'WebDAV (jane.example)', kind: 'WebDAV' }, 'error', 'WebDAV, error'],
  [{ label: 'Jane’s disk' }, 'synced', 'linked, synced'],
])('the storage is named by its kind, never by its label: %j', (adapter, status, words) => {
  Object.assign(cloud, { adapter, status });
  expect(line('Storage')).toBe(`Storage: ${words}`);
  // The labels in the table contain "jane" or "Jane", so a label that got into any line would show
  // up here.
  expect(details()).not.toMatch(/jane/i);
});

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ZarnDesktop/1.5.2';
test.each([
  [MAC, 'browser', 'the desktop app on a Mac'],
  [MAC.replace(/\(.*?\)/, '(Windows NT 10.0)'), 'standalone', 'the desktop app on Windows'],
  ['Mozilla/5.0 (X11; Linux)', 'browser', 'the website, in a browser'],
  [
    'Mozilla/5.0 (X11; Linux)',
    'minimal-ui',
    'the web app, installed from the browser (display mode minimal-ui)',
  ],
])('%s in the display mode %s is %s', (userAgent, mode, words) => {
  // The Windows row swaps just the first bracketed part of MAC and keeps "ZarnDesktop". Its mode,
  // "standalone", proves that the desktop app is recognised before the display mode counts.
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
  vi.spyOn(window, 'matchMedia').mockImplementation(
    query => ({ matches: query === `(display-mode: ${mode})` }) as MediaQueryList,
  );
  expect(line('Running as')).toBe(`Running as: ${words}`);
});

test('the last three errors are listed, without what they quote', () => {
  expect(line('Errors')).toBe('Errors since Zarn opened: none');
  window.__zarnErrors = ['one', 'two', 'three', 'Error: “Jane Smith” is gone', 'five'];
  expect(details()).toMatch(/Errors since Zarn opened:\n- three\n- Error: “…” is gone\n- five$/);
  delete window.__zarnErrors;
  expect(line('Errors')).toContain('not recorded');
});

test('the mail link carries every character, and no plus sign for a space', () => {
  const link = mailtoFor('A & B', 'One+one?', 'Zarn\nWindow: 1 × 2');
  // A mail app may show a plus sign as it is, so spaces have to be encoded as %20, and the plus
  // typed in "One+one?" as %2B.
  expect(link).not.toContain('+');
  const { protocol, pathname, searchParams } = new URL(link);
  expect([protocol, pathname, searchParams.get('subject')]).toEqual(['mailto:', SUPPORT, 'A & B']);
  expect(searchParams.get('body')).toMatch(/^One\+one\?\n\n\n-- The details .* --\nZarn\nWindow: 1 × 2\n$/);
});

test('the e-mails and the copied text carry the details on the sheet', async () => {
  await page.viewport(390, 500);
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  openFeedback();
  const shown = find('.report-details').textContent;
  expect(shown).toContain(`Zarn ${VERSION}`);
  // This error comes after the sheet has opened. The mails must still match what the user was
  // shown, not a newer list.
  window.__zarnErrors?.push('A later error');
  const mails = [...document.querySelectorAll<HTMLAnchorElement>('a[href^="mailto:"]')].map(
    ({ href }) => new URL(href).searchParams,
  );
  expect(mails.map(mail => mail.get('subject'))).toEqual([
    `Zarn ${VERSION}: a problem`,
    `Zarn ${VERSION}: feedback`,
  ]);
  for (const mail of mails) expect(mail.get('body')).toContain(shown);
  await press('📋 Copy the details');
  expect(copy.mock.lastCall?.[0]).toMatch(new RegExp(`^To: ${SUPPORT}\n\n-- The details`));
  expect(copy.mock.lastCall?.[0]).toContain(shown);

  copy.mockRejectedValue(new Error('refused'));
  const sheet = find('.sheet-body');
  // Scrolls the details out of view first. Without this, the check after the failed copy would
  // pass even if nothing scrolled back.
  sheet.scrollTop = sheet.scrollHeight;
  const isSeen = (): boolean =>
    find('.report-details').getBoundingClientRect().top >= sheet.getBoundingClientRect().top - 1;
  expect(isSeen()).toBe(false);
  await press('📋 Copy the details');
  await expect.poll(toasts).toContain('Select the details and copy them');
  expect(getSelection()?.toString().trim()).toBe(shown);
  expect(isSeen()).toBe(true);
  expect(texts('.sheet h2')).toEqual(['Report a problem or send feedback']);
});
