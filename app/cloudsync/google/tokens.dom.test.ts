/*
 * Checks how Google tokens are requested, stored, shared between windows and dropped, on three
 * faked hosts: a browser, the desktop shell and the phone. A faked grant goes through
 * `googleToken` into the token map and localStorage, and later calls read it back, so the tests
 * change storage directly to play another window. The clock is set by hand where the exact expiry
 * matters.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { toasts } from '../../../test/dom';
import type { GoogleSignInResponse } from '../../core/desktop-shell';
import { lsGet, lsJson, lsSet, plainStorage } from '../../core/store/device';
import { AWAY } from '../signin/errors';
import { onDesktop, onPhone, setNow, useNewDevice } from '../signin/fixtures/hosts';
import { gdriveAdapter } from './adapter';
import { installGIS, serveScripts, type TokenRequest } from './fixtures/scripts';
import { loadGIS, type PopupResult } from './library';
import { CALENDAR_SCOPE, DRIVE_APP, DRIVE_FILE, forgetGoogleToken, googleToken, liveToken } from './tokens';

useNewDevice();
// The token map belongs to the module and outlives a test. After a failed save it isn't cleared on
// loading either, so emptying localStorage alone could let a token through to the next test.
beforeEach(() => forgetGoogleToken(`${DRIVE_APP} ${DRIVE_FILE} ${CALENDAR_SCOPE}`));

function grantEverything(): TokenRequest[] {
  // Numbered tokens show which grant a value came from. The response names no scope, so
  // `googleToken` takes all the requested scopes as granted.
  let count = 0;
  return installGIS(() => ({ response: { access_token: `token-${++count}` } }));
}

describe('in a browser', () => {
  test('the window opens within the tap, and never in the background', async () => {
    const popups = grantEverything();
    await expect(googleToken(DRIVE_APP, false)).rejects.toMatchObject({ name: 'NotAllowedError' });
    expect(popups).toEqual([]);
    // Not awaited on purpose: the request must already be there on the next line, because browsers
    // tie pop-ups to the tap. An `await` before `askGoogle` would break this.
    const connecting = gdriveAdapter().ready(true);
    expect(popups).toEqual([{ client_id: '1234-abc.apps.example', scope: DRIVE_APP, prompt: '' }]);
    expect(await connecting).toBe(true);
  });

  test('one renewal covers every scope granted before, for 59 minutes', async () => {
    const popups = grantEverything();
    lsSet('huvo-google-scopes', `${DRIVE_APP} ${DRIVE_FILE}`);
    lsSet('huvo-google-email', 'ada@example.com');
    // The grant has no `expires_in`. Starting at 0, the token is live up to 3,539,999 ms and
    // expired at 3,540,000, which is 59 × 60 × 1000.
    setNow(0);
    await googleToken(CALENDAR_SCOPE, true);
    expect(popups).toMatchObject([
      { scope: `${CALENDAR_SCOPE} ${DRIVE_APP} ${DRIVE_FILE}`, login_hint: 'ada@example.com' },
    ]);
    setNow(3_539_999);
    expect(await googleToken(`${DRIVE_APP} ${DRIVE_FILE}`, false)).toBe('token-1');
    setNow(3_540_000);
    expect(liveToken(DRIVE_APP)).toBeNull();
    // Names one scope, but saving also drops the other two, which have expired as well. The map is
    // then empty, so the key is removed.
    forgetGoogleToken(DRIVE_APP);
    expect(lsGet('huvo-google-tokens')).toBeNull();
  });

  test('another window’s tokens are used and kept, but two tokens don’t add up', () => {
    const exp = Date.now() + 1e6;
    const stored = { [DRIVE_APP]: { value: 'a', exp }, [DRIVE_FILE]: { value: 'b', exp } };
    lsSet('huvo-google-tokens', JSON.stringify({ ...stored, damaged: null }));
    // No calendar token is held, so this only loads the stored tokens and saves them again. The
    // two live ones must survive that, and the damaged entry must not.
    forgetGoogleToken(CALENDAR_SCOPE);
    expect(lsJson('huvo-google-tokens')).toEqual(stored);
    // Both scopes are live, but under different values, "a" and "b". No single token covers the
    // pair, hence null.
    expect([liveToken(DRIVE_APP), liveToken(`${DRIVE_APP} ${DRIVE_FILE}`)]).toEqual(['a', null]);
  });

  test('a token ends with another window’s sign-out, but lives in memory on a full device', async () => {
    grantEverything();
    await googleToken(DRIVE_APP, true);
    // Plays a sign-out in another window. The last save worked, so loading clears the map first
    // and the token in memory goes too.
    lsSet('huvo-google-tokens', null);
    expect(liveToken(DRIVE_APP)).toBeNull();
    // From here saving fails, which sets `unsaved`. Loading then keeps the map, since it holds the
    // only copy of the second token.
    vi.spyOn(plainStorage, 'set').mockReturnValue(false);
    await googleToken(DRIVE_APP, true);
    expect(liveToken(DRIVE_APP)).toBe('token-2');
  });

  test('disconnecting Drive leaves the calendar signed in', async () => {
    grantEverything();
    await googleToken(`${DRIVE_APP} ${DRIVE_FILE} ${CALENDAR_SCOPE}`, true);
    gdriveAdapter().signOut?.();
    // One grant gave all three scopes the same token. It is dropped per scope, so the calendar
    // still finds it.
    expect([DRIVE_APP, DRIVE_FILE, CALENDAR_SCOPE].map(liveToken)).toEqual([null, null, 'token-1']);
    expect(lsGet('huvo-google-scopes')).toBe(CALENDAR_SCOPE);
  });

  // The first row is a grant without the scope that was asked for. "constructor" is a key that
  // plain objects inherit, so looking up messages in an object literal would find a function there
  // and miss Google's description.
  test.each<[PopupResult, string]>([
    [{ response: { access_token: 't', scope: CALENDAR_SCOPE } }, 'leave the boxes ticked'],
    [{ response: { error: 'access_denied' } }, 'Google sign-in was cancelled'],
    [{ response: { error: 'constructor', error_description: 'Blocked by policy' } }, 'Blocked by policy'],
    [{ response: {} }, 'Google sign-in did not work.'],
    [{ failure: 'popup_failed_to_open' }, 'Allow pop-ups for Zarn'],
    [{ failure: '' }, 'Google sign-in blocked'],
  ])('%j stores nothing', async (result, message) => {
    installGIS(() => result);
    await expect(googleToken(DRIVE_APP, true)).rejects.toThrow(message);
    // Covers the granted scopes and the "on" mark as well as the tokens: `googleToken` must throw
    // before its first write.
    expect(Object.keys(localStorage)).toEqual([]);
  });

  test('a library that failed to load is fetched again at the next tap', async () => {
    let online = false;
    const requested = serveScripts(() => online && !!grantEverything());
    // Both calls need the library at the same time and must share one script request, as the
    // single URL below shows.
    await expect(Promise.all([loadGIS(), googleToken(DRIVE_APP, true)])).rejects.toThrow(
      'Could not load Google sign-in',
    );
    expect(requested).toEqual(['https://accounts.google.com/gsi/client']);
    online = true;
    // Works only if the failed load isn't remembered. Otherwise sign-in would stay broken until a
    // reload.
    expect(await googleToken(DRIVE_APP, true)).toBe('token-1');
  });
});

describe('in the desktop shell', () => {
  test('a second tap quietly replaces the first', async () => {
    const googleSignIn = vi
      .fn<() => Promise<GoogleSignInResponse>>()
      .mockResolvedValueOnce({ error: 'replaced' })
      .mockResolvedValueOnce({ access_token: 'desk' });
    onDesktop({ googleSignIn });
    await expect(googleToken(DRIVE_APP, true)).rejects.toMatchObject({ name: 'AbortError' });
    expect(await googleToken(DRIVE_APP, true)).toBe('desk');
    expect(googleSignIn).toHaveBeenCalledWith({
      client: '1234-abc.apps.example',
      scope: DRIVE_APP,
      hint: '',
    });
    expect(toasts()[0]).toMatch(/^Carry on in your web browser/);
  });

  test('a fallback port is refused', async () => {
    onDesktop({ googleSignIn: async () => ({ access_token: 'desk' }) }, 47840);
    // The bridge would hand over a token here, so the refusal has to come from the app itself.
    await expect(googleToken(DRIVE_APP, true)).rejects.toThrow(AWAY);
  });
});

test('the phone asks on the app’s own page, with the address kept out of the query', async () => {
  lsSet('huvo-google-email', 'a+b@example.com');
  const start = onPhone(() => `zarn://signin?google=1&access_token=phone&expires_in=120&scope=${DRIVE_APP}`);
  setNow(0);
  expect(await googleToken(DRIVE_APP, true)).toBe('phone');
  // The part after "#" isn't sent to the server, so the address stays out of its logs. The "+"
  // must be encoded, or form decoding would make it a space.
  expect(start).toHaveBeenCalledWith(
    `${location.origin}/zarn/signin-google.html?client=1234-abc.apps.example&scope=${encodeURIComponent(DRIVE_APP)}#hint=a%2Bb%40example.com`,
  );
  // 120 seconds are stored as 60,000 ms from time 0: a token counts as expired a minute early.
  expect(lsJson('huvo-google-tokens')).toEqual({ [DRIVE_APP]: { value: 'phone', exp: 60_000 } });
});
