import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { button, checkbox, find, press, pressNow, texts, toasts } from '../../../test/dom';
import { Google, GOOGLE_LIBRARY } from '../../../test/stand-ins/google';
import { Microsoft } from '../../../test/stand-ins/microsoft';
import { Network } from '../../../test/stand-ins/network';
import { abortError, type StorageAdapter } from '../../cloudsync/adapter';
import { memoryStorage } from '../../cloudsync/fixtures/devices';
import { registerStandInApps } from '../../cloudsync/fixtures/storages';
import { installGIS } from '../../cloudsync/google/fixtures/scripts';
import { CALENDAR_SCOPE, forgetGoogleToken } from '../../cloudsync/google/tokens';
import { CLOUD_APPS } from '../../core/settings';
import { cloud, markCloudKnown } from '../../core/store/cloud';
import { changeRecord, changeSetting, db, emit } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { lsGet, lsSet } from '../../core/store/device';
import { shareBooking, shareForOwnCalendar } from '../add/share';
import { openAddToCalendar } from '../add/sheet';
import { booking, useDatabase } from '../fixtures/bookings';
import { disconnectCalendar } from '../sync/connect';
import { phoneLink } from '../sync/phone-link';
import { calendarPanel } from './panel';

// The shell puts its bridge on the page before any script runs.
const { shell } = await vi.hoisted(async () => {
  // `vi.hoisted` runs before the static imports above are evaluated, so the helper has to be
  // loaded dynamically here.
  const { standInPhone } = await import('../../core/fixtures/phone-shell');
  const phone = standInPhone();
  // Without the phone's sign-in window, Google's pop-up is used.
  Object.assign(phone.shell.services, { WebAuth: undefined });
  Object.assign(globalThis, { zarnPhone: phone.shell });
  return { shell: phone };
});

/**
 * Replaced before each test, so tokens, calendars and events from one test are gone in the next.
 */
let google: Google;
/**
 * A test may set `fault` on it without undoing that, because the next test gets a new instance.
 */
let network: Network;

beforeEach(() => {
  markCloudKnown();
  registerStandInApps();
  google = new Google();
  network = new Network(google, new Microsoft());
  vi.stubGlobal('fetch', network.fetch);
  // An inline script runs as soon as it is appended, so the library text has been executed before
  // the test body starts.
  document.head.append(Object.assign(document.createElement('script'), { text: GOOGLE_LIBRARY }));
  // One active and one cancelled booking: the panel must count 1, and a sync must create one
  // event.
  useDatabase({ bookings: [booking(), booking({ id: 'off', status: 'Cancelled' })] });
});

afterEach(() => {
  // Checked here rather than in single tests, so that even a test that never looks at the network
  // fails on an entry in this list.
  expect(network.unknown).toEqual([]);
  disconnectCalendar('phone');
  forgetGoogleToken(CALENDAR_SCOPE);
  // The object is changed in place because the modules that import `cloud` hold a reference to it.
  Object.assign(cloud, { adapter: null, feedUrl: '', auxName: '' });
  localStorage.clear();
  vi.unstubAllGlobals();
  document.body.replaceChildren();
});

/**
 * Must be called inside a running test, since `onTestFinished` ties the panel's subscriptions to
 * that test.
 */
function show(): HTMLElement {
  const { el, destroy } = calendarPanel();
  onTestFinished(destroy);
  document.body.append(el);
  return el;
}

/**
 * Polls because a sync finishes some time after the tap. The status lines are joined into one
 * string, so `^` matches the start of the first line and `$` the end of the last.
 */
const statusIs = (line: RegExp): Promise<void> =>
  expect.poll(() => texts('.status-line').join()).toMatch(line);

/** Waits for a toast and removes it, so that the next step is checked on its own. */
async function takeToast(text: string): Promise<void> {
  // Comparing with a one-element array also fails when a second toast is showing.
  await expect.poll(toasts).toEqual([expect.stringContaining(text)]);
  find('.toast').remove();
}

test('connecting again after a disconnect reuses the calendar and its events', async () => {
  expect(show().textContent).toContain('Save or share all 1 active booking as a calendar file.');
  // The second round would end with two calendars and two events if the link didn't remember the
  // first calendar.
  for (let times = 0; times < 2; times++) {
    await press('Connect Google Calendar');
    // The unescaped dot between the digits accepts any separator, so both 14:05 and 14.05 match
    // whatever the locale.
    await statusIs(/^Google Calendar — Up to date · \d\d.\d\d/);
    await expect.element(button(/^Sync now/)).toHaveFocus();
    await press(/^Disconnect/);
  }
  const { calendars, events } = google.calendar.account;
  expect([calendars.size, events.length, lsGet('huvo-google-tokens')]).toEqual([1, 1, null]);
  // Disconnecting clears only the provider. The calendar's id and the service it belongs to stay
  // behind for the next connect.
  expect(db.calSync).toMatchObject({
    provider: null,
    calendarFor: 'google',
    calendarId: events[0]?.calendarId,
  });
});

test('Sync now opens the sign-in within the tap, even while another window holds the lock', async () => {
  changeSetting('calSync', link => void (link.provider = 'google'));
  const access_token = google.issueToken([CALENDAR_SCOPE]);
  const popups = installGIS(() => ({ response: { access_token } }));
  show();
  // The lock is held until this callback's promise settles, so the pop-up and the "Up to date"
  // status must both appear while it is taken.
  await navigator.locks.request('zarn-calendar-sync', async () => {
    // Nothing is awaited between the tap and the check. Browsers tie pop-ups to a user's tap, so a
    // sign-in that waited for the lock first could be blocked.
    pressNow(/^Sync now/);
    expect(popups).toHaveLength(1);
    await statusIs(/Up to date/);
  });

  // A string makes the request fail without an answer, whereas a number, such as the 503 in the
  // next test, is the status of an answer.
  network.fault = () => 'request lost';
  await press(/^Sync now/);
  await statusIs(/Could not update \(Google Calendar could not be reached; check the connection\)$/);
  expect(find('.status-line').dataset.state).toBe('error');
});

// The first case fails during sign-in, the second only at the first calendar request after it. The
// text is both the test's name and the exact toast expected.
test.each<[string, () => unknown]>([
  ['The Google window was closed before signing in', () => installGIS(() => ({ failure: 'popup_closed' }))],
  [
    'Google Calendar 503: backendError',
    () => (network.fault = ({ url }) => (url.includes('/calendar/v3') ? 503 : undefined)),
  ],
])('a connect that fails with "%s" leaves no link', async (message, breakIt) => {
  // With a kept calendar, the connect starts by looking that calendar up. A 503 there must end the
  // connect and not count as "calendar gone", which would create a new one.
  changeSetting('calSync', link => void Object.assign(link, { calendarFor: 'google', calendarId: 'old' }));
  breakIt();
  show();
  await press('Connect Google Calendar');
  await expect.poll(toasts).toEqual([message]);
  expect(db.calSync.provider).toBeNull();
});

test('a service without a registration cannot be connected', async () => {
  // `CLOUD_APPS` is shared by the whole module graph, so the flag is put back even if the test
  // fails.
  CLOUD_APPS.googleCalendar = false;
  onTestFinished(() => void (CLOUD_APPS.googleCalendar = true));
  show();
  await expect.element(button('Connect Google Calendar')).toBeDisabled();
  await expect.element(button('Connect Outlook / Microsoft 365')).toBeEnabled();
  expect(find('[data-svc="google"]').textContent).toContain('Not ready yet');
});

// The second column is the Microsoft token expected afterwards. OneDrive signs in with the same
// token, so it stays `'{}'`; with Dropbox nothing else needs it and it becomes null. The account
// name stays in both cases.
test.each([
  ['onedrive', '{}'],
  ['dropbox', null],
])('disconnecting Outlook with %s as the storage', (storage, token) => {
  lsSet('huvo-provider', storage);
  lsSet('huvo-ms-token', '{}');
  lsSet('huvo-cloud-who', 'Dana');
  changeSetting('calSync', link => void (link.provider = 'microsoft'));
  disconnectCalendar();
  expect([lsGet('huvo-ms-token'), lsGet('huvo-cloud-who')]).toEqual([token, 'Dana']);
});

test('the phone link needs access and a calendar, and warns when an account is linked too', async () => {
  const { Calendar } = shell.services;
  const panel = show();
  Calendar.request.mockResolvedValueOnce('denied');
  await press('Connect This phone’s calendar');
  await takeToast('Zarn needs access to the calendar');
  expect(phoneLink()).toBeNull();

  // This call is reached only once access is granted and the phone has neither the kept calendar
  // nor one of the app's own.
  Calendar.createCalendar.mockRejectedValueOnce(new Error('No room'));
  await press('Connect This phone’s calendar');
  await takeToast('No room');
  expect(phoneLink()).toBeNull();

  await press('Connect This phone’s calendar');
  await statusIs(/^This phone’s calendar — Up to date/);
  expect(phoneLink()).toMatchObject({ calendarId: 'new', events: { b1: { id: 'made' } } });
  changeSetting('calSync', link => void (link.provider = 'google'));
  // The redraw need not be done when `changeSetting` returns. One microtask turn has to be enough,
  // since the next check doesn't poll.
  await Promise.resolve();
  expect(find('.warn', panel).textContent).toMatch(/^If your Google Calendar account is also/);
});

test.each<[Partial<StorageAdapter> | null, string]>([
  [null, 'Link a cloud storage first'],
  [{ writeAux: undefined }, 'Memory keeps Zarn’s copy private'],
  [{ id: 'webdav' }, 'Share that file from your server'],
  [{ id: 'file' }, 'Choose where to save zarn-bookings.ics…'],
  [{ shareLink: async () => '' }, 'Get the subscription link'],
  [{ shareLink: async () => '', feedReady: false }, 'Let this device update the feed'],
])('the feed card for the storage %o', (storage, words) => {
  // Null passes straight through as "no storage"; an object overrides parts of the in-memory
  // storage.
  cloud.adapter = storage && memoryStorage(undefined, storage);
  changeSetting('calSync', link => void (link.feed = true));
  const panel = show();
  expect(panel.textContent).toContain(words);
  // The switch is expected only where a feed can be written. `in` tests for the key, so `{
  // writeAux: undefined }` counts as unable to write, while `{ id: 'webdav' }` keeps the default
  // writer and shows the switch.
  expect(!!panel.querySelector('input')).toBe(!!storage && !('writeAux' in storage));
});

test('the feed switch goes back when the storage refuses, and gives a link once it agrees', async () => {
  // The first call is aborted, the second fails with a message, and later calls return undefined,
  // which counts as agreement.
  const enableFeed = vi
    .fn()
    .mockRejectedValueOnce(abortError('Closed'))
    .mockRejectedValueOnce(new Error('No permission.'));
  cloud.adapter = memoryStorage(undefined, {
    enableFeed,
    shareLink: async name => `https://files.example/${name}`,
  });
  show();
  const feed = checkbox('Publish the feed to Memory');
  for (let refusals = 0; refusals < 2; refusals++) {
    await feed.click();
    await expect.element(feed).not.toBeChecked();
  }
  // Two refusals leave exactly one toast: an abort is the user's own choice and is not reported.
  await takeToast('The feed was not switched on: No permission.');

  await feed.click();
  await press('Get the subscription link');
  await expect.element(button('Copy subscription link')).toHaveFocus();
  const address = page.getByText('https://files.example/zarn-bookings.ics').element();
  // A status event must leave the same element in the page, or a text selection in the link would
  // be lost.
  emit('status');
  expect(address.isConnected).toBe(true);
});

test('the phone’s new-event screen ends an all-day booking within its last day', async () => {
  const { prompt } = shell.services.Calendar;
  openAddToCalendar(booking());
  prompt.mockResolvedValueOnce(null).mockRejectedValueOnce(new Error('Busy'));
  // The first tap's screen is dismissed, which shows no toast.
  await press('📱 This phone’s calendar');
  for (const outcome of ['Could not add it: Busy', 'Added to the calendar']) {
    await press('📱 This phone’s calendar');
    await takeToast(outcome);
  }
  // The booking covers 3 March 2026 (months count from 0). Its exclusive end is 4 March 00:00, and
  // 1000 ms less gives 23:59:59 on the 3rd.
  expect(prompt.mock.lastCall).toMatchObject([
    { isAllDay: true, startDate: +new Date(2026, 2, 3), endDate: +new Date(2026, 2, 3, 23, 59, 59) },
  ]);
  await press('Close');
});

test('the "Add to calendar" sheet follows a change to its booking, and closes when the booking is deleted', () => {
  openAddToCalendar(booking());
  changeRecord('bookings', 'b1', stored => void (stored.date = '2026-04-01'));
  // Read without waiting, so the sheet has to be redrawn before `changeRecord` returns.
  expect(find<HTMLAnchorElement>('.sheet a').href).toContain('dates=20260401');
  remove('bookings', 'b1');
  expect(document.querySelector('.sheet')).toBeNull();
});

// Each run of other characters becomes one underscore, so "é — " turns into "_", and none is left
// at the end. A title with nothing usable falls back to "booking".
test.each([
  ['Café — brand film!', 'Caf_brand_film.ics'],
  ['../…', 'booking.ics'],
])('the file of "%s" is shared as %s', async (title, name) => {
  await shareBooking(booking({ title }));
  expect(shell.services.Files.write.mock.lastCall).toMatchObject([
    { path: `share/${name}`, type: 'text/calendar' },
  ]);
});

test('a shared event holds the dates and the place, and only the user’s own calendar gets the notes', async () => {
  const job = booking({
    start: '09:00',
    address: 'Pier 4',
    notes: 'Haggles',
    stakeholders: [{ name: 'Ana', phone: '555 0100' }],
    editDays: [{ date: '2026-03-09' }],
  });
  const { Files, Share } = shell.services;
  for (const [share, isOwn] of [
    [shareBooking, false],
    [shareForOwnCalendar, true],
  ] as const) {
    await share(job);
    const file = atob(Files.write.mock.lastCall?.[0].data ?? '');
    // The edit day is a second event in the file and carries no location, hence two summaries
    // around one place.
    expect(file.match(/^(SUMMARY|LOCATION):.*/gm)).toEqual([
      'SUMMARY:Brand film',
      'LOCATION:Pier 4',
      'SUMMARY:Edit: Brand film',
    ]);
    const text = (Share.share.mock.lastCall?.[0] as { text: string } | undefined)?.text ?? '';
    expect(text).toContain('09:00\nEdit days: ');
    // Each private text must be missing from both the file and the message when shared with
    // others, and present in both for the user's own calendar. The second argument names the text
    // that failed.
    for (const sent of [file, text])
      for (const secret of ['Haggles', 'Ana 555 0100', 'Zarn booking b1'])
        expect(sent.includes(secret), secret).toBe(isOwn);
  }
});
