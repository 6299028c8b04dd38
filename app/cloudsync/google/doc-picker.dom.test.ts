import { beforeEach, expect, test, vi } from 'vitest';
import { CLOUD_APPS } from '../../core/settings';
import { lsSet } from '../../core/store/device';
import { json, network, onDesktop, useNewDevice } from '../signin/fixtures/hosts';
import { pickGoogleDoc } from './doc-picker';
import { googleDocsReady } from './docs-ready';
import { serveScripts } from './fixtures/scripts';
import { DRIVE_FILE } from './tokens';

useNewDevice();

type Loader = (module: string, options: { callback(): void; ontimeout(): void }) => void;
/**
 * `stubGlobal` returns a truthy value, so the result is true and can end the `online && …`
 * expression below.
 */
const installLoader = (load: Loader): boolean => !!vi.stubGlobal('gapi', { load });

/** Stands in for Google's picker, which reports "loaded" and then the event. Returns what the picker was set up with. */
function installPicker(event: object): Record<string, unknown> {
  // The view and the picker builder write to this one record, keyed by method name.
  const options: Record<string, unknown> = {};
  const report = (reported: object): void => (options.setCallback as (event: object) => void)(reported);
  // Both events arrive in order, so code that settled on "loaded" would miss the real choice.
  const shown = { setVisible: () => [{ action: 'loaded' }, event].forEach(report) };
  // This is a plain function because `new` rejects arrow functions. The object it returns takes
  // the place of `this`.
  function Builder(): object {
    const builder: object = new Proxy(
      {},
      {
        get: (_, method: string) => (value: unknown) => {
          options[method] = value;
          return method === 'build' ? shown : builder;
        },
      },
    );
    return builder;
  }
  vi.stubGlobal('google', {
    picker: {
      DocsView: Builder,
      PickerBuilder: Builder,
      ViewId: { DOCUMENTS: 'documents' },
      DocsViewMode: { LIST: 'list' },
      Action: { PICKED: 'picked', CANCEL: 'cancel' },
    },
  });
  return options;
}

beforeEach(() => {
  lsSet('huvo-google-tokens', JSON.stringify({ [DRIVE_FILE]: { value: 'token', exp: Date.now() + 1e6 } }));
  installLoader((_, { callback }) => callback());
});

// This comes first, because a picker that has loaded stays loaded for the whole file.
test('a picker that failed to load is loaded again at the next use', async () => {
  vi.stubGlobal('gapi', undefined);
  let online = false;
  const requested = serveScripts(() => online && installLoader((_, { ontimeout }) => ontimeout()));
  await expect(pickGoogleDoc()).rejects.toThrow('Google’s file picker could not be loaded.');
  online = true;
  await expect(pickGoogleDoc()).rejects.toThrow('Google’s file picker could not be loaded.');
  // The first failure left `gapi` undefined, so the second attempt asked for the script again and
  // then failed on the loader's timeout.
  expect(requested).toHaveLength(2);

  installLoader((_, { callback }) => callback());
  installPicker({ action: 'cancel' });
  expect(await pickGoogleDoc()).toBeNull();
});

test.each([
  [' Ep 1: int/ext? ', 'Ep 1 int ext.docx'],
  [undefined, 'Google Doc.docx'],
])('a Doc named %j arrives as a Word file', async (name, fileName) => {
  const options = installPicker({ action: 'picked', docs: [{ id: 'a/b', name }] });
  const sent = network(() => new Response('PK'));
  const file = await pickGoogleDoc();
  expect([file?.name, await file?.text()]).toEqual([fileName, 'PK']);
  expect(options).toMatchObject({ setAppId: '1234', setOAuthToken: 'token', setDeveloperKey: 'picker-key' });
  // The slash in `a/b` must be escaped, or it would split the id into two path segments.
  expect(sent[0]?.url.pathname).toBe('/drive/v3/files/a%2Fb/export');
  expect(sent[0]?.url.searchParams.get('mimeType')).toBe(file?.type);
});

test.each([
  [404, 'Choose it again in the picker.'],
  [500, 'Google Drive could not send that Doc (500). Try again.'],
])('an export refused with %i', async (status, message) => {
  installPicker({ action: 'picked', docs: [{ id: 'a' }] });
  network(() => json({}, status));
  await expect(pickGoogleDoc()).rejects.toThrow(message);
});

test('an export that gets no answer fails with a sentence', async () => {
  installPicker({ action: 'picked', docs: [{ id: 'a' }] });
  network(() => Promise.reject(new TypeError('Failed to fetch')));
  await expect(pickGoogleDoc()).rejects.toThrow('Google Drive could not be reached.');
});

test.each([
  ['without a key', () => (CLOUD_APPS.googlePickerKey = '')],
  ['in the desktop shell', () => onDesktop({})],
])('the picker is not offered %s', (_, change) => {
  // Checking for true first proves that the change below is what withdraws the picker.
  expect(googleDocsReady()).toBe(true);
  change();
  expect(googleDocsReady()).toBe(false);
});
