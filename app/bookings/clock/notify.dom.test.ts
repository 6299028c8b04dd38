/*
 * Checks the web side of the notify module against a fake `Notification` class that records what
 * would be shown. The module keeps its preferences and the scheduled break in module variables, so
 * each test loads its own copy through `startWith`. Tests then schedule a break, advance the faked
 * clock and compare the recorded titles, or the calls to `onEnd`, which tell the page whether it
 * must show the alert itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Break } from '../../core/store/model';
import { MINUTE } from '../hours/shifts';

type Notify = typeof import('./notify');

/** Stands in for the Notification API, which a headless browser cannot display. */
class Notice extends EventTarget {
  /**
   * The module reads this afresh at each check, so a test can withdraw the permission halfway
   * through a break.
   */
  static permission = 'granted';
  static requestPermission = vi.fn(async () => Notice.permission);
  static shown: { title: string; options: NotificationOptions }[] = [];
  onclick: (() => void) | null = null;
  close = vi.fn();
  constructor(title: string, options: NotificationOptions) {
    super();
    Notice.shown.push({ title, options });
  }
}

const T0 = new Date(2026, 2, 2, 12).getTime();
/**
 * Without `planned`, the break has no end and nothing is scheduled for it.
 */
const pause = (planned?: number, start = T0): Break => ({ start, end: null, planned });
const titles = (): string[] => Notice.shown.map(({ title }) => title);
const pass = (minutes: number): Promise<unknown> => vi.advanceTimersByTimeAsync(minutes * MINUTE);
const inBackground = (away: boolean): void => {
  // Losing focus is enough to count as background, so `document.hidden` can stay as it is.
  vi.spyOn(document, 'hasFocus').mockReturnValue(!away);
};

let start = 0;
/**
 * Stores the preferences before the import, because the module reads them once as it loads. The
 * changing query makes the browser load a separate copy each time; null leaves the storage empty,
 * so the defaults apply.
 */
async function startWith(prefs: object | null): Promise<Notify> {
  if (prefs) localStorage.setItem('huvo-notify', JSON.stringify(prefs));
  return import(/* @vite-ignore */ `./notify.ts?start=${++start}`);
}

const worker = vi.spyOn(navigator.serviceWorker, 'getRegistration');
beforeEach(() => {
  vi.useFakeTimers({ now: T0 });
  vi.stubGlobal('Notification', Notice);
  Notice.permission = 'granted';
  Notice.shown = [];
  inBackground(false);
  // No registration means that notifications go through the constructor of `Notice`, unless a test
  // supplies a worker.
  worker.mockResolvedValue(undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  localStorage.removeItem('huvo-notify');
});

test('a break notifies once however often it is scheduled, and warns two minutes early in the background', async () => {
  const { scheduleBreak } = await startWith({ enabled: true });
  const onEnd = vi.fn();
  const ask = (): void => scheduleBreak(pause(15), '15 min', onEnd);
  ask();
  await pass(10);
  ask();
  await pass(4);
  // The early notification was due at minute 13, but it is dropped because the page has the focus.
  expect(titles()).toEqual([]);
  await pass(1);
  ask();
  await pass(10);
  expect(titles()).toEqual(['Break’s up']);
  expect(Notice.shown[0]?.options).toMatchObject({
    body: 'Your 15 min break is over — tap Back to work when you’re on set.',
    tag: 'huvo-break',
    requireInteraction: true,
  });
  // One call with true, and none with false, because the notification was shown.
  expect(onEnd.mock.calls).toEqual([[true]]);

  inBackground(true);
  scheduleBreak(pause(30, Date.now()), '30 min', onEnd);
  // This break runs from 12:25 to 12:55, so 28 minutes later it is 12:53, the moment of the early
  // notification.
  await pass(28);
  expect(titles()).toEqual(['Break’s up', '2 minutes left']);
});

// Each row gives the stored preferences, the break and the titles expected within 20 minutes. A
// break that ended before the app started is notified of at once, without the early warning.
test.each<[string, object | null, Break, string[]]>([
  ['switched off, as at first', null, pause(15), []],
  ['without a length', { enabled: true }, pause(), []],
  ['shorter than ten minutes', { enabled: true }, pause(5), ['Break’s up']],
  ['without the early one', { enabled: true, early: false }, pause(15), ['Break’s up']],
  ['over before the app started', { enabled: true }, pause(15, T0 - 20 * MINUTE), ['Break’s up']],
])('a break: %s', async (_, prefs, current, shown) => {
  const { scheduleBreak } = await startWith(prefs);
  // In the background the early warning may appear, so where a row lacks it, the focus is not the
  // reason.
  inBackground(true);
  scheduleBreak(current, '', () => {});
  await pass(20);
  expect(titles()).toEqual(shown);
});

/** Lets the clock run on while the page's timers stand still. */
const sleep = (minutes: number): void => void vi.setSystemTime(Date.now() + minutes * MINUTE);

// The break lasts from 12:00 to 12:30 and the device falls asleep at 12:05. It wakes at 12:28:30,
// 12:29:30 or 12:45. The early warning needs more than one minute to go, so 90 seconds are enough
// and 30 are not.
test.each<[string, number, string[], string[]]>([
  ['two minutes before the end', 23.5, ['2 minutes left'], ['2 minutes left', 'Break’s up']],
  ['in the last minute', 24.5, [], ['Break’s up']],
  ['after the end', 40, ['Break’s up'], ['Break’s up']],
])('a device that slept through a break and wakes %s', async (_, asleep, atOnce, later) => {
  const { scheduleBreak } = await startWith({ enabled: true });
  inBackground(true);
  scheduleBreak(pause(30), '30 min', () => {});
  await pass(5);
  sleep(asleep);
  // Setting the date fires no timer, so the focus event is what makes the pending notifications
  // check the clock again.
  dispatchEvent(new Event('focus'));
  await pass(0);
  expect(titles()).toEqual(atOnce);
  await pass(2);
  expect(titles()).toEqual(later);
});

test('after a sleep, the clock’s next repaint notifies of the end, so the page need not show it too', async () => {
  const { scheduleBreak } = await startWith({ enabled: true });
  const onEnd = vi.fn();
  const repaint = (): void => scheduleBreak(pause(30), '30 min', onEnd);
  repaint();
  sleep(40);
  // The break is the same, so nothing is rescheduled, but the call finds the end passed and
  // notifies before any timer has run. The timer that follows adds no second notification.
  repaint();
  expect(onEnd.mock.calls).toEqual([[true]]);
  await pass(1);
  expect(titles()).toEqual(['Break’s up']);
});

test('extending a break reschedules its notification, and ending the break cancels it', async () => {
  const { scheduleBreak } = await startWith({ enabled: true });
  const ask = (current: Break | null): void => scheduleBreak(current, '', () => {});
  ask(pause(15));
  await pass(14);
  // The new length changes the key, which cancels the timers for minute 15. At minute 19 nothing
  // has shown, and ending the break then cancels the one for minute 20.
  ask(pause(20));
  await pass(5);
  expect(titles()).toEqual([]);
  ask(null);
  await pass(5);
  expect(titles()).toEqual([]);
});

test('the page is told when a notification could not be shown', async () => {
  const { scheduleBreak } = await startWith({ enabled: true });
  const onEnd = vi.fn();
  scheduleBreak(pause(15), '', onEnd);
  // Withdrawn only after scheduling, since without permission nothing would have been scheduled.
  // The end is still reported with true first, and false follows once showing it has failed.
  Notice.permission = 'denied';
  await pass(15);
  expect(onEnd.mock.calls).toEqual([[true], [false]]);
});

test('a notification shown through the service worker has action buttons', async () => {
  const showNotification = vi.fn(async () => {});
  // `showOnWeb` uses a registration only if it has an active worker, so an empty object will do
  // for `active`.
  worker.mockResolvedValue({
    active: {},
    showNotification,
  } as unknown as ServiceWorkerRegistration);
  const { scheduleBreak, notifyAllowanceUsed } = await startWith({ enabled: true });
  scheduleBreak(pause(15), '15 min', () => {});
  await pass(15);
  // This notification is not urgent, so it goes through the same worker but gets no buttons.
  expect(await notifyAllowanceUsed()).toBe(true);
  const buttons = [
    { action: 'back', title: '▶ Back to work' },
    { action: 'later', title: '5 more min' },
  ];
  expect(showNotification.mock.calls).toEqual([
    ['Break’s up', expect.objectContaining({ actions: buttons, renotify: true, data: 'huvo-break' })],
    ['Approved break used up', expect.not.objectContaining({ actions: buttons })],
  ]);
});

test('granting permission enables notifications, and denying it changes nothing', async () => {
  const { notifyPrefs, permission, requestPermission, setNotifyPrefs, supported, closedToo } =
    await startWith(null);
  expect(notifyPrefs()).toEqual({ enabled: false, early: true, wake: false });
  Notice.permission = 'denied';
  // The array is filled in order, so the preferences are read after the answer has been handled.
  expect([await requestPermission(), notifyPrefs().enabled]).toEqual(['denied', false]);
  Notice.permission = 'granted';
  expect([await requestPermission(), notifyPrefs().enabled]).toEqual(['granted', true]);
  setNotifyPrefs({ wake: true });
  // Only `wake` was passed in. The other two come from what was stored when permission was
  // granted.
  expect(JSON.parse(localStorage.getItem('huvo-notify') ?? '')).toEqual({
    enabled: true,
    early: true,
    wake: true,
  });
  expect([permission(), supported(), closedToo()]).toEqual(['granted', true, false]);
});
