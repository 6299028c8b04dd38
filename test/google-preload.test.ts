/*
 * Checks that Google's sign-in library is fetched at the start, and once, if storage or calendar
 * is linked to Google, and that nothing is fetched from Google for Dropbox. Requests to Google are
 * recorded and answered with an empty script.
 */
import { expect, test } from 'vitest';
import { GOOGLE_SIGN_IN } from '../app/core/settings';
import { device, goTo, openApp } from './app';

const LIBRARY = `${GOOGLE_SIGN_IN}/gsi/client`;

test.each([
  ['Google Drive', 'gdrive', null, [LIBRARY]],
  ['Google Calendar', '', 'google', [LIBRARY]],
  ['Dropbox', 'dropbox', null, []],
])(
  'what the app fetches from Google at the start, with %s linked',
  async (_, storage, provider, expected) => {
    const context = await device({ data: { bookings: [], calSync: { provider } } });
    await context.addInitScript(linked => {
      localStorage.setItem('huvo-own-google', 'client-id');
      if (linked) localStorage.setItem('huvo-provider', linked);
    }, storage);
    const fetched: string[] = [];
    await context.route(/^https:\/\/[^/]*google/, route => {
      fetched.push(route.request().url());
      return route.fulfill({ contentType: 'text/javascript', body: '' });
    });
    const page = await openApp(context);
    await goTo(page, 'bookings');
    // For Dropbox the list is empty from the beginning, so the comparison means something only
    // after the requests have settled.
    await page.waitForLoadState('networkidle');
    await expect.poll(() => fetched).toEqual(expected);
  },
);
