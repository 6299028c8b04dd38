/** The desktop shell's one-time sign-in pages, in the web browser that the user signs in with. */
import type { BrowserContext, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CLOUDKIT_API, GOOGLE_SIGN_IN } from '../app/core/settings';
import { handler } from '../desktop/server/handler';
import { startServer, type LocalServer } from '../desktop/server/listen';
import { oneTimePages, type OneTimePages } from '../desktop/sign-in/one-time-pages';
import { device, newWindow } from './app';

let server: LocalServer;
let pages: OneTimePages;
let address = '';

beforeAll(async () => {
  const origin = (): string => `http://localhost:${server.port}`;
  pages = oneTimePages({
    origin,
    signinSafe: () => true,
    openInBrowser: opened => void (address = opened),
    bringBack: () => {},
  });
  server = await startServer(handler({ folder: '.', origin, pages, returns: { take: () => false } }), {
    port: 0,
  });
});
afterAll(() => server.close());

async function open(context: BrowserContext): Promise<Page> {
  const page = await newWindow(context);
  const refused: string[] = [];
  page.on('console', message => message.type() === 'error' && refused.push(message.text()));
  await page.goto(address);
  expect(refused).toEqual([]);
  return page;
}

test('Google’s token reaches the app', async () => {
  const context = await device();
  // Stands in for Google's library: it answers at once, with what it was asked.
  await context.route(`${GOOGLE_SIGN_IN}/gsi/client`, route =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `google = { accounts: { oauth2: { initTokenClient: asked => ({ requestAccessToken: () =>
        asked.callback({ access_token: 't', scope: asked.scope, hint: asked.login_hint }) }) } } }`,
    }),
  );
  const answer = pages.googleSignIn({ client: 'c', scope: 'drive <b>', hint: 'ana@example.com' });
  const page = await open(context);
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  expect(await answer).toEqual({ access_token: 't', scope: 'drive <b>', hint: 'ana@example.com' });
  await page.getByText('Done. Go back to Zarn; you can close this tab.').waitFor();
  expect(await page.getByRole('button').count()).toBe(0);
});

test('the page says so if Google’s library can’t be loaded', async () => {
  const context = await device();
  await context.route(`${GOOGLE_SIGN_IN}/gsi/client`, route => route.abort());
  void pages.googleSignIn({ client: 'c', scope: 'drive' });
  const page = await context.newPage();
  await page.goto(address);
  await page.getByText('Google’s sign-in could not be loaded.').waitFor();
  expect(await page.getByRole('button').isDisabled()).toBe(true);
});

test('only Apple’s own window can give an iCloud session', async () => {
  const context = await device();
  const apple = 'https://idmsa.apple.com/';
  let reachable = false;
  await context.route(`${CLOUDKIT_API}/**`, route =>
    reachable
      ? route.fulfill({ headers: { 'access-control-allow-origin': '*' }, json: { redirectURL: apple } })
      : route.abort(),
  );
  await context.route(`${apple}**`, route =>
    route.fulfill({
      contentType: 'text/html',
      body: `<button onclick="opener.postMessage({ ckWebAuthToken: 'session' }, '*')">Sign in</button>`,
    }),
  );
  const answer = pages.icloudSignIn({ container: 'iCloud.com.example', apiToken: 'a1', environment: '' });
  const page = await open(context);
  const button = page.getByRole('button', { name: 'Continue with Apple' });
  await button.click();
  await page.getByText('iCloud could not be reached').waitFor();

  reachable = true;
  const [closed] = await Promise.all([context.waitForEvent('page'), button.click()]);
  await closed.getByRole('button', { name: 'Sign in' }).waitFor();
  await page.evaluate(() => postMessage({ ckWebAuthToken: 'forged' }, '*'));
  await closed.close();
  await page.getByText('The Apple window was closed before signing in').waitFor();

  const posts: string[] = [];
  page.on('request', request => request.method() === 'POST' && posts.push(request.url()));
  const [popup] = await Promise.all([context.waitForEvent('page'), button.click()]);
  await popup.getByRole('button', { name: 'Sign in' }).waitFor();
  await button.click();
  await popup.getByRole('button', { name: 'Sign in' }).click();
  expect(await answer).toEqual({ ckSession: 'session' });
  await page.getByText('Done. Go back to Zarn').waitFor();
  expect(posts).toEqual([address]);
});
