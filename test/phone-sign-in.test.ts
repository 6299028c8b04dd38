/** The two pages that load inside the phone's sign-in window. Google's library and its OAuth page are stand-ins. */
import type { Page } from 'playwright';
import { describe, expect, inject, test } from 'vitest';
import { GOOGLE_SIGN_IN } from '../app/core/settings';
import { device, newWindow, PHONE } from './app';

/**
 * The login hint is in the fragment, which browsers leave out of requests. It arrives encoded, so
 * `%40` must be read as "@".
 */
const ASKING = 'signin-google.html?client=the-client&scope=one+two#hint=a%40example.com';

/** A token client whose pop-up ends as the `popup` statement says. It can use `config` and `options`. */
const library = (popup: string): string =>
  `window.google = { accounts: { oauth2: { initTokenClient: config => ({ requestAccessToken(options) { ${popup} } }) } } };`;

/** Opens a page with the shell's hook. Without `popup`, Google's library fails to load. */
async function signInWindow(path: string, popup?: string): Promise<{ page: Page; handed: string[] }> {
  const context = await device({ viewport: PHONE });
  // Returned while still empty and filled by the page later, which is why the tests poll it.
  const handed: string[] = [];
  await context.exposeFunction('__zarnSignin', (url: string) => handed.push(url));
  await context.route(`${GOOGLE_SIGN_IN}/gsi/client`, route =>
    popup ? route.fulfill({ contentType: 'text/javascript', body: library(popup) }) : route.abort(),
  );
  await context.route(`${GOOGLE_SIGN_IN}/o/oauth2/v2/auth?*`, route =>
    route.fulfill({ contentType: 'text/html', body: 'Choose an account' }),
  );
  const page = await newWindow(context);
  // Returns once the navigation is committed instead of waiting for the page to load, since the
  // page may hand over its response and stop before that.
  await page.goto(inject('app') + path, { waitUntil: 'commit' });
  // A tap before the library has run would take the path for a failed load.
  if (popup) await page.waitForFunction(() => 'google' in window);
  return { page, handed };
}

const tap = (page: Page, name: string): Promise<void> => page.getByRole('button', { name }).click();

test('a response marked for the app is handed over before the app can start', async () => {
  const query = '?code=1&state=zarn-abc%7Eapp';
  const { page, handed } = await signInWindow(query);
  // The query has to pass through unchanged, with `%7E` still encoded.
  await expect.poll(() => handed).toEqual([`zarn://signin${query}`]);
  expect(await page.locator('#app').count()).toBe(0);
});

describe('the Google page', () => {
  test.each([
    [
      'config.callback({ access_token: `${config.client_id}.${options.login_hint}` })',
      'access_token=the-client.a%40example.com&expires_in=3600&scope=one+two',
    ],
    ['config.callback({ error: "access_denied" })', 'error=access_denied'],
    ['config.error_callback({})', 'error=failed'],
  ])('hands over the result of %s', async (popup, result) => {
    // The first case builds its token from the client and the hint, which proves that both reached
    // the library. Its callback gives no lifetime or scope, so the page fills in 3600 and the
    // scope it was asked for.
    const { page, handed } = await signInWindow(ASKING, popup);
    expect(page.url()).not.toContain('hint');
    await tap(page, 'Continue with Google');
    await expect.poll(() => handed).toEqual([`zarn://signin?google=1&${result}`]);
  });

  /** Taps through a failed pop-up to Google's own page, and returns that page's query. */
  async function goTheOtherWay(page: Page, failure: string): Promise<Record<string, string>> {
    await tap(page, 'Continue with Google');
    await page.getByText(failure).waitFor();
    // The first button must work again after a failure, so that the user can also retry the
    // pop-up.
    expect(await page.locator('#go').isEnabled()).toBe(true);
    await tap(page, 'Sign in the other way');
    await page.getByText('Choose an account').waitFor();
    return Object.fromEntries(new URL(page.url()).searchParams);
  }

  test('falls back to a redirect when the pop-up is blocked', async () => {
    const { page, handed } = await signInWindow(
      ASKING,
      'config.error_callback({ type: "popup_failed_to_open" })',
    );
    const asked = await goTheOtherWay(page, 'Google’s window could not open here.');
    expect(asked).toMatchObject({ client_id: 'the-client', scope: 'one two', login_hint: 'a@example.com' });
    // Plays Google's answer by opening the redirect address with the state that the page itself
    // sent. The state is checked and then dropped: the app receives the other three values.
    await page.goto(`${asked.redirect_uri}#state=${asked.state}&access_token=t&expires_in=99&scope=one`);
    await expect
      .poll(() => handed)
      .toEqual(['zarn://signin?google=1&access_token=t&expires_in=99&scope=one']);
    // The token must not stay in the window's address after the handover.
    expect(page.url()).toBe(asked.redirect_uri);
  });

  test('never hands over a response with a foreign or used state', async () => {
    const { page, handed } = await signInWindow(ASKING);
    const asked = await goTheOtherWay(page, 'Google’s sign-in did not load.');
    // The order matters: the foreign state comes first and uses up the pending sign-in, so the
    // genuine state after it is refused as well.
    for (const state of ['zarng-forged', asked.state]) {
      // Going to the same address with only another fragment would not reload the page, and its
      // script would not run again.
      await page.goto('about:blank');
      await page.goto(`${asked.redirect_uri}#state=${state}&access_token=t`);
      await page.getByText('on its own it does nothing').waitFor();
      expect(await page.getByRole('button').count()).toBe(0);
    }
    // Checked after both pages have shown their text, so a late handover from the first would be
    // seen too.
    expect(handed).toEqual([]);
  });
});
