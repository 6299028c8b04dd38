/*
 * Follows an Apple sign-in on the web, the phone and the desktop shell. On the web and the phone
 * it has two halves: `icloudSignIn` leaves for Apple's page, then `icloudFinish` reads the session
 * from the URL that `visit` sets. The desktop shell gets its session within one call.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { IcloudSignInResponse } from '../../core/desktop-shell';
import { lsGet, lsSet } from '../../core/store/device';
import { AWAY } from '../signin/errors';
import {
  json,
  navigations,
  network,
  onDesktop,
  onPhone,
  setNow,
  useNewDevice,
  visit,
  type Server,
} from '../signin/fixtures/hosts';
import { icloudAdapter } from './adapter';
import { icloudFinish, icloudSignIn } from './auth';
import { endSession, startSession } from './session';

useNewDevice();
// The session is also held in memory, so it has to be ended explicitly between tests.
beforeEach(endSession);

const APPLE = 'https://apple.example/signin';
const LEAVING = { name: 'AbortError', message: 'Going to Apple to sign in' };
const session = (): string | null => lsGet('huvo-icloud-session');

/**
 * Accepts a request that carries any session, and otherwise refuses it with the address of the
 * sign-in page.
 */
const apple: Server = ({ url }) =>
  url.searchParams.has('ckWebAuthToken') ? json({}) : json({ redirectURL: APPLE }, 421);

async function leaveForApple(): Promise<void> {
  network(apple);
  // Must not be 0, since `icloudFinish` takes a departure time of 0 as never having left.
  setNow(1000);
  await expect(icloudAdapter().ready(true)).rejects.toMatchObject(LEAVING);
}

describe('on the web', () => {
  // The "+" must not become a space. "100%" isn't valid percent-encoding, so it is kept as it
  // stands.
  test.each([
    ['ckWebAuthToken=a+b%2Fc%3D', 'a+b/c='],
    ['x=1&ckSession=100%', '100%'],
  ])('the session in ?%s is taken as sent', async (query, stored) => {
    await leaveForApple();
    expect(navigations.map(String)).toEqual([APPLE]);
    // Exactly 600,000 ms after leaving is still in time. One more millisecond, as in the next
    // test, is too late.
    setNow(601_000);
    visit(`/zarn/?${query}#top`);
    expect(await icloudFinish()).toBe(true);
    expect([session(), location.href]).toEqual([stored, `${location.origin}/zarn/#top`]);
  });

  test.each<[string, () => Promise<unknown>]>([
    ['this device never left for Apple', async () => {}],
    ['it comes too late', () => leaveForApple().then(() => setNow(601_001))],
    ['the app was opened normally in between', () => leaveForApple().then(icloudFinish)],
  ])('a session is refused when %s', async (_, before) => {
    await before();
    visit('/zarn/?ckWebAuthToken=theirs');
    await expect(icloudFinish()).rejects.toThrow('That iCloud sign-in wasn’t started here');
    // The refused session also has to leave the address bar, or a reload would present it again.
    expect([session(), location.search]).toEqual([null, '']);
  });

  test('Connect works after another window signed out', async () => {
    startSession('old');
    // Leaves "old" in memory only. Unless the sign-in drops it, the request would carry it, the
    // server would accept it, and no address would come back.
    lsSet('huvo-icloud-session', null);
    await leaveForApple();
  });
});

test('the phone marks the referrer that Apple redirects to, and finishes at the restart', async () => {
  // The second "?" is deliberate: the session must be found after either "?" or "&".
  onPhone(() => 'zarn://signin?app=icloud?ckWebAuthToken=phone');
  let referrer = '';
  network(request => {
    referrer = `${request.referrerPolicy} ${location.search}`;
    return apple(request);
  });
  await expect(icloudSignIn()).rejects.toMatchObject(LEAVING);
  // The mark is in the page's URL only while the request is sent, and is gone afterwards.
  expect([referrer, location.search]).toEqual(['unsafe-url ?app=icloud', '']);
  visit(navigations[0] ?? '');
  expect(await icloudFinish()).toBe(true);
  expect(session()).toBe('phone');
});

describe('in the desktop shell', () => {
  test('the session comes back through the bridge', async () => {
    const signIn = vi.fn(async () => ({ ckSession: 'desk' }));
    onDesktop({ icloudSignIn: signIn });
    expect(await icloudAdapter().ready(true)).toBe(true);
    expect(signIn).toHaveBeenCalledWith({
      container: 'iCloud.example.zarn',
      apiToken: 'desk1',
      environment: '',
    });
    expect(session()).toBe('desk');
  });

  // The bridge may also answer null, which counts as an unfinished sign-in.
  test.each<[IcloudSignInResponse | null, object]>([
    [{ error: 'replaced' }, { name: 'AbortError' }],
    [{ error: 'address_taken' }, { message: AWAY }],
    [null, { message: 'Apple sign-in didn’t finish. Tap Connect to try again' }],
  ])('%j fails', async (response, error) => {
    onDesktop({ icloudSignIn: async () => response });
    await expect(icloudSignIn()).rejects.toMatchObject(error);
  });
});
