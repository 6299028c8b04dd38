import { describe, expect, test } from 'vitest';
import { toB64url } from '../../core/base/base64';
import { sha256 } from '../../core/base/crypto';
import { CLOUD_APPS } from '../../core/settings';
import { lsGet, lsJson, lsSet } from '../../core/store/device';
import { who } from '../account';
import { NOT_SAVED, STALE } from '../signin/errors';
import {
  fillStorage,
  json,
  lastQuery,
  network,
  offline,
  setNow,
  useNewDevice,
  visit,
  type Server,
} from '../signin/fixtures/hosts';
import { dropboxAdapter } from './adapter';
import { dropboxBegin, dropboxFinish, dropboxToken } from './auth';

useNewDevice();

const grants: Server = ({ url }) =>
  url.pathname === '/oauth2/token'
    ? json({ access_token: 'access-2', refresh_token: 'refresh-2', expires_in: 14_400 })
    : json({ name: { display_name: 'Ada' }, email: 'ada@example.com' });

const signedIn = (exp: number): boolean =>
  lsSet('huvo-dbx-token', JSON.stringify({ refresh: 'refresh-1', access: 'access-1', exp }));

async function begin(): Promise<Record<string, string>> {
  await dropboxBegin();
  return lastQuery();
}

describe('signing in', () => {
  test('exchanges the code with the verifier, key and redirect URI that the sign-in began with', async () => {
    const asked = await begin();
    CLOUD_APPS.dropbox = 'changed-since';
    const sent = network(grants);
    visit(`/zarn/?code=the-code&state=${asked.state}`);
    expect(await dropboxFinish()).toBe(true);

    const { code_verifier: verifier = '', ...form } = sent[0]?.form ?? {};
    expect(toB64url(await sha256(verifier))).toBe(asked.code_challenge);
    expect(form).toEqual({
      code: 'the-code',
      grant_type: 'authorization_code',
      client_id: 'dbx-key',
      redirect_uri: asked.redirect_uri,
    });
    expect(await dropboxToken()).toBe('access-2');
    await expect.poll(who).toBe('Ada · ada@example.com');

    visit(`/zarn/?code=the-code&state=${asked.state}`);
    await expect(dropboxFinish(), 'a replay').rejects.toThrow(STALE('Dropbox'));
  });

  test.each([
    ['an older page', 'code=1&state=OLDER', STALE('Dropbox')],
    ['a forged refusal', 'error=access_denied&state=zarn-forged', STALE('Dropbox')],
    ['a cancellation', 'error=access_denied&state=NEWER', 'Dropbox sign-in was cancelled.'],
    ['another refusal', 'error=server_error&state=NEWER', 'Dropbox sign-in didn’t finish.'],
  ])('%s links nothing and cleans the URL', async (_, query, message) => {
    const [older, newer] = [await begin(), await begin()];
    const sent = network(grants);
    visit(`/zarn/?${query.replace('OLDER', older.state ?? '').replace('NEWER', newer.state ?? '')}`);
    await expect(dropboxFinish()).rejects.toThrow(message);
    expect(location.search).toBe('');
    expect(sent).toEqual([]);
  });

  test('leaves Microsoft’s response and its own pending sign-in alone', async () => {
    const { state } = await begin();
    visit('/zarn/?code=1&state=zarnms-abc');
    expect(await dropboxFinish()).toBe(false);
    expect(location.search).toBe('?code=1&state=zarnms-abc');
    expect(lsGet('huvo-dbx-state')).toBe(state);
  });

  test('does not report success when the token can’t be stored', async () => {
    visit(`/zarn/?code=1&state=${(await begin()).state}`);
    network(grants);
    fillStorage();
    await expect(dropboxFinish()).rejects.toThrow(NOT_SAVED);
  });
});

describe('renewing the token', () => {
  test('happens a minute before its lifetime ends, with the app key of the sign-in', async () => {
    signedIn(0);
    lsSet('huvo-dbx-client', 'older-key');
    const sent = network(grants);
    setNow(1000);
    await dropboxToken();
    setNow(1000 + 14_340_000 - 1);
    await dropboxToken();
    expect(sent).toHaveLength(1);
    setNow(1000 + 14_340_000);
    await dropboxToken();
    expect(sent[1]?.form).toEqual({
      grant_type: 'refresh_token',
      refresh_token: 'refresh-1',
      client_id: 'older-key',
    });
  });

  test.each<[string, Server, object, boolean]>([
    ['revoked', () => json({ error: 'invalid_grant' }, 400), { name: 'NotAllowedError' }, false],
    [
      'busy',
      () => new Response('<html>', { status: 503 }),
      { message: 'Dropbox is not answering just now (503)' },
      true,
    ],
    ['offline', offline, { message: 'Dropbox could not be reached; check the connection' }, true],
  ])('%s', async (_, server, error, kept) => {
    signedIn(0);
    network(server);
    await expect(dropboxToken()).rejects.toMatchObject(error);
    expect(await dropboxAdapter().ready(false)).toBe(kept);
  });

  test('does not undo a disconnect that came in between', async () => {
    signedIn(0);
    network(request => {
      dropboxAdapter().signOut?.();
      return grants(request);
    });
    await dropboxToken();
    expect(lsJson('huvo-dbx-token')).toBeNull();
  });

  test('access revoked before the token expires asks for a new sign-in', async () => {
    signedIn(Date.now() + 1e6);
    network(({ url }) => json({}, url.pathname === '/oauth2/token' ? 400 : 401));
    await expect(dropboxAdapter().read()).rejects.toMatchObject({ name: 'NotAllowedError' });
  });
});

describe('the feed’s link', () => {
  test('is reused when it exists, as a direct download', async () => {
    signedIn(Date.now() + 1e6);
    network(({ url }) =>
      url.pathname.endsWith('/list_shared_links')
        ? json({ links: [{ url: 'https://dropbox.example/f.ics?rlkey=k&dl=0' }] })
        : json({ error: { '.tag': 'shared_link_already_exists' } }, 409),
    );
    expect(await dropboxAdapter().shareLink?.('f.ics')).toBe('https://dropbox.example/f.ics?rlkey=k&dl=1');
  });

  test.each([
    [401, 'needs the sharing.write permission'],
    [409, 'Dropbox did not return a link'],
    [503, 'Dropbox link failed (503)'],
  ])('explains status %i', async (status, message) => {
    signedIn(Date.now() + 1e6);
    network(request => (request.url.pathname === '/oauth2/token' ? grants(request) : json({}, status)));
    await expect(dropboxAdapter().shareLink?.('f.ics')).rejects.toThrow(message);
  });
});
