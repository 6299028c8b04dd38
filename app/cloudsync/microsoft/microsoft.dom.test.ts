/*
 * Runs the Microsoft sign-in, the renewal of its tokens and OneDrive's download link against
 * scripted servers. A test typically writes a sign-in record or starts without one, installs a
 * server with `network`, and then calls the sign-in functions or the OneDrive adapter. A sign-in
 * takes two steps: `microsoftBegin` stores the pending state, and `visit` brings the page back
 * with a response for `microsoftFinish`. The checks cover the result as well as what stays on the
 * device, because a failure must not damage a sign-in that still works.
 */
import { describe, expect, test } from 'vitest';
import { toB64url } from '../../core/base/base64';
import { lsGet, lsJson, lsSet } from '../../core/store/device';
import { who } from '../account';
import { STALE } from '../signin/errors';
import {
  json,
  lastQuery,
  navigations,
  network,
  offline,
  onDesktop,
  useNewDevice,
  visit,
  type Server,
} from '../signin/fixtures/hosts';
import { onedriveAdapter } from './adapter';
import { microsoftBegin, microsoftFinish, microsoftSignOut, microsoftToken, MS_CAL, MS_FILES } from './auth';
import { msError } from './errors';

// The tests below count on a device without an account: one expects the account chooser, others
// expect `first: true`.
useNewDevice();

const claims = { name: 'Zoë', preferred_username: 'zoe@example.com' };
/**
 * Only the part between the dots is read, so `x` and `y` are fillers. The text is encoded as UTF-8
 * first because of the ë.
 */
const idToken = `x.${toB64url(new TextEncoder().encode(JSON.stringify(claims)))}.y`;

/** Names each access token after the last permission asked for. */
const grants: Server = ({ form }) =>
  json({
    access_token: `for ${form.scope?.split(' ').at(-1)}`,
    refresh_token: 'refresh-2',
    expires_in: 3600,
    id_token: idToken,
  });

/**
 * Writes the record in the form that `load` reads. The client is `old-id` while new sign-ins use
 * `ms-id`, which shows whose id a request carries. With no access tokens given, the first
 * `microsoftToken` has to use `refresh-1`.
 */
function signedIn(access: object = {}): void {
  const account = { name: 'Zoë', username: 'zoe@example.com' };
  lsSet(
    'huvo-ms-token',
    JSON.stringify({ client: 'old-id', refresh: 'refresh-1', scopes: [MS_FILES], access, ...account }),
  );
}

/**
 * Never due to expire, so `microsoftToken` returns it without a request.
 */
const LIVE = { value: 'live', exp: Number.MAX_SAFE_INTEGER };

describe('signing in', () => {
  test('for OneDrive lets the user choose an account, and shows its name', async () => {
    await microsoftBegin([MS_FILES], 'onedrive');
    expect(lastQuery()).toMatchObject({ prompt: 'select_account', client_id: 'ms-id' });
    network(grants);
    visit(`/zarn/?code=1&state=${lastQuery().state}#x`);
    expect(await microsoftFinish()).toBe('onedrive');
    // The code, the state and the fragment must all be gone, or a reload would present the same
    // response again.
    expect(location.href).toBe(`${location.origin}/zarn/`);
    expect(who()).toBe('Zoë · zoe@example.com');
    expect(await microsoftToken([MS_FILES], false)).toBe(`for ${MS_FILES}`);
  });

  test('for the calendar keeps the storage’s permission and the account', async () => {
    signedIn({ [MS_FILES]: LIVE });
    await microsoftBegin([MS_CAL], 'calendar');
    // The order comes from `union`: the standard permissions, then those asked for now, then those
    // already held.
    expect(lastQuery()).toMatchObject({
      scope: `openid profile offline_access ${MS_CAL} ${MS_FILES}`,
      login_hint: 'zoe@example.com',
    });
    network(grants);
    visit(`/zarn/?code=1&state=${lastQuery().state}`);
    expect(await microsoftFinish()).toBe('calendar');
    // The record takes over the new client id, and its permissions grow instead of being replaced.
    expect(lsJson('huvo-ms-token')).toMatchObject({ client: 'ms-id', scopes: [MS_FILES, MS_CAL] });
    // `exchangeCode` starts a new map with only the calendar's token. The storage's token is
    // therefore fetched again with the new refresh token.
    expect(await microsoftToken([MS_FILES], false), 'the account may have changed').not.toBe('live');
    // Only a sign-in for OneDrive sets the name shown for the storage.
    expect(who()).toBe('');
  });

  // `STATE` stands for the state that `microsoftBegin` has just made. The first row leaves it out,
  // so its state cannot match the pending one.
  test.each<[string, string, Server, string]>([
    ['a stale state', 'code=1&state=zarnms-older', grants, STALE('Microsoft')],
    ['a cancellation', 'error=access_denied&state=STATE', grants, msError('access_denied', '')],
    ['a refused code', 'code=1&state=STATE', () => json({ error_description: 'No' }, 400), msError('', 'No')],
    ['no connection', 'code=1&state=STATE', offline, 'Microsoft could not be reached; check the connection'],
  ])('%s fails with what the sign-in was for, and stores nothing', async (_, query, server, message) => {
    await microsoftBegin([MS_CAL], 'calendar');
    network(server);
    visit(`/zarn/?${query.replace('STATE', lastQuery().state ?? '')}`);
    await expect(microsoftFinish()).rejects.toMatchObject({ message, intent: 'calendar', first: true });
    // The pending record is removed before the response is checked, so a failed sign-in cannot be
    // completed by a second attempt with the same URL.
    expect([lsGet('huvo-ms-token'), lsGet('huvo-ms-pkce'), location.search]).toEqual([null, null, '']);
  });

  // The prefix of the state tells the services apart: `zarn-` is left alone, `zarnms-` is taken.
  // With no pending record the state cannot match, and `first` falls back to false, so the caller
  // doesn't undo an existing link.
  test('ignores Dropbox’s response, and refuses one that this device didn’t ask for', async () => {
    visit('/zarn/?code=1&state=zarn-abc');
    expect(await microsoftFinish()).toBe(false);
    visit('/zarn/?code=1&state=zarnms-abc');
    await expect(microsoftFinish()).rejects.toMatchObject({ message: STALE('Microsoft'), first: false });
  });

  // Without a tap, `ready` only reports false. With one, the sign-in opens outside the page, so
  // the promise has to reject instead of waiting for the page to leave.
  test('in the desktop shell tells the user to carry on in the browser', async () => {
    onDesktop({ openSignIn: async () => true });
    expect(await onedriveAdapter().ready(false)).toBe(false);
    await expect(onedriveAdapter().ready(true)).rejects.toMatchObject({
      name: 'NotAllowedError',
      handoff: true,
    });
  });

  // The code is `invalid_request` in each row, so the description alone decides the message. The
  // third row also shows that the error number and the lines after the first are cut off.
  test.each([
    ['AADSTS65004: User Declined to consent', /^Microsoft sign-in was cancelled/],
    ['AADSTS90094: Needs approval', /IT department/],
    ['AADSTS50011: Wrong reply URL.\r\nTrace ID: 1', /^Microsoft sign-in did not work: Wrong reply URL\.$/],
    ['', /^Microsoft sign-in did not work; try Connect again$/],
  ])('explains %j', (description, message) =>
    expect(msError('invalid_request', description)).toMatch(message),
  );
});

describe('renewing a token', () => {
  // Makes a server that gives the same answer to each request.
  const refusal =
    (status: number, body = {}): Server =>
    () =>
      json(body, status);
  const SIGN_IN = { name: 'NotAllowedError' };

  // The last column says whether the storage's own token survives. A 503, a 429 or a lost
  // connection says nothing about the sign-in, and missing consent concerns the calendar alone.
  // Only `invalid_grant` clears the refresh token and the access tokens.
  test.each<[string, Server, object, boolean]>([
    ['busy', refusal(503), { message: 'Microsoft is not answering just now (503)' }, true],
    ['throttled', refusal(429), { message: 'Microsoft is not answering just now (429)' }, true],
    ['offline', offline, { message: 'Microsoft could not be reached; check the connection' }, true],
    ['missing consent', refusal(400, { error_description: 'AADSTS65001: No consent' }), SIGN_IN, true],
    ['expired', refusal(400, { error: 'invalid_grant' }), SIGN_IN, false],
  ])('%s', async (_, server, error, storageStillWorks) => {
    // The storage's token is live, so only the calendar's has to be requested.
    signedIn({ [MS_FILES]: LIVE });
    network(server);
    await expect(microsoftToken([MS_CAL], false)).rejects.toMatchObject(error);
    expect(lsJson('huvo-ms-token')).toMatchObject({
      refresh: storageStillWorks ? 'refresh-1' : null,
      username: 'zoe@example.com',
    });
    expect(await onedriveAdapter().ready(false)).toBe(storageStillWorks);
    expect(navigations).toEqual([]);
  });

  test('goes to Microsoft’s page when the user tapped and the refresh failed', async () => {
    signedIn();
    network(refusal(503));
    // Not awaited, because the promise never settles once the page is leaving.
    void onedriveAdapter().ready(true);
    await expect.poll(lastQuery).toMatchObject({ login_hint: 'zoe@example.com' });
  });

  // Both refreshes start from the same record. The one that ends last must add its token to the
  // record as stored by then, or it would erase the other's.
  test('for the storage and the calendar at once keeps both tokens', async () => {
    signedIn();
    const sent = network(grants);
    const both = (): Promise<string[]> =>
      Promise.all([MS_FILES, MS_CAL].map(scope => microsoftToken([scope], false)));
    await both();
    expect(await both()).toEqual([`for ${MS_FILES}`, `for ${MS_CAL}`]);
    // Two requests for four calls: the second round was served from the stored tokens.
    expect(sent.map(({ form }) => form.client_id)).toEqual(['old-id', 'old-id']);
    expect(lsJson('huvo-ms-token')).toMatchObject({ refresh: 'refresh-2' });
  });

  // The sign-out runs while the server is answering, after the record was read and before the new
  // token is stored.
  test('does not undo a disconnect that came in between', async () => {
    signedIn();
    network(request => {
      microsoftSignOut();
      return grants(request);
    });
    await microsoftToken([MS_FILES], false);
    expect(lsGet('huvo-ms-token')).toBeNull();
  });

  test('replaces a token that Graph rejected, and asks for a new sign-in only if that one is rejected too', async () => {
    signedIn({ [MS_FILES]: LIVE });
    // Renewals succeed at the token address. Elsewhere only the accepted token gets past the 401,
    // and its 404 means that there is no file yet, which `read` reports as null.
    const graph =
      (accepted: string): Server =>
      request => {
        if (request.url.pathname.endsWith('/token')) return grants(request);
        return json({}, request.headers.get('authorization') === `Bearer ${accepted}` ? 404 : 401);
      };
    network(graph(`for ${MS_FILES}`));
    expect(await onedriveAdapter().read()).toBeNull();
    network(graph('none'));
    await expect(onedriveAdapter().read()).rejects.toMatchObject(SIGN_IN);
  });
});

// The parameter is joined with `?` or `&`, depending on whether the link already has a query.
test.each([
  ['https://onedrive.example/a', 'https://onedrive.example/a?download=1'],
  ['https://onedrive.example/a?e=1', 'https://onedrive.example/a?e=1&download=1'],
])('the feed’s link %s becomes a direct download', async (webUrl, link) => {
  signedIn({ [MS_FILES]: LIVE });
  network(() => json({ link: { webUrl } }));
  expect(await onedriveAdapter().shareLink?.('f.ics')).toBe(link);
});
