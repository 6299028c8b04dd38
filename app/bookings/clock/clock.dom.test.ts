/*
 * Mounts one clock strip in a real browser page and checks it, the booking cards and the hours
 * block against the real store. Each test starts from a blank store at a fixed noon, calls the
 * clocking functions or presses buttons, and moves the faked clock with `pass` so that a tick
 * repaints. It then reads back visible text, toasts and logged shifts. The strip, the page element
 * and the module state of the imported code outlive each test, so whatever the store reset doesn't
 * cover has to be undone by hand.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import { button, toasts } from '../../../test/dom';
import { todayISO } from '../../core/base/dates';
import { h } from '../../core/base/element';
import { byId, db, replace, upsert } from '../../core/store/database';
import { remove } from '../../core/store/delete';
import { blank, type Booking } from '../../core/store/model';
import '../../styles.css';
import { endBreak, running, startBreak, startShift, stopShift } from '../hours/clocking';
import { hoursBlock } from '../hours/hours-block';
import { MINUTE } from '../hours/shifts';
import { clockCard } from './clock-card';
import { initClockBar } from './clock-strip';
import { setNotifyPrefs } from './notify';
import { pressed } from './presses';

const holder = h('div', { id: 'clockbar', hidden: true });
const page = h('main');
const words = (root: HTMLElement): string => root.innerText.replace(/\s+/g, ' ').trim();
/** Jumps the clock forward and runs one tick. */
const pass = (minutes: number): Promise<unknown> => {
  // The jump stops one second short and the timers then run that second, so `pass(90)` lands
  // exactly 90 minutes later without running 5400 ticks. A negative number sets the clock back the
  // same way.
  vi.setSystemTime(Date.now() + minutes * MINUTE - 1000);
  return vi.advanceTimersByTimeAsync(1000);
};

const add = (id: string, fields: Partial<Booking> = {}): Booking => {
  upsert('bookings', { id, title: `Film ${id}`, date: todayISO(), ...fields });
  return byId('bookings', id)!;
};
const card = (booking: Booking): HTMLElement => {
  const made = clockCard(booking);
  page.append(made);
  return made;
};

beforeAll(() => {
  // The strip goes below the page, so that showing it doesn't shift the layout.
  document.body.append(page, holder);
  // `initClockBar` returns nothing that would undo its tick and action registrations, so one strip
  // serves all the tests and the store is reset instead.
  initClockBar(holder);
});
beforeEach(() => {
  // Months count from zero, so this is noon on Monday 2 March 2026. `setTimeout` is left real, so
  // `pass` does not move anything that waits on a timeout.
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12), toFake: ['Date', 'setInterval', 'clearInterval'] });
  replace(blank());
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  page.replaceChildren();
  // The tests compare whole lists of toasts, so one left over would fail the next test.
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
});
afterAll(() => replace(blank()));

test('the booking’s total hours grow while the clock runs', async () => {
  const booking = add('a');
  startShift('a');
  page.append(hoursBlock(booking));
  // Looks the element up on each call, because a redraw may have replaced it.
  const total = (): string | undefined => page.querySelector('.hours-total')?.textContent;
  expect(total()).toBe('0h 00m');
  await pass(90);
  expect(total()).toBe('1h 30m');
});

test('each alarm shows one toast: approved break used up, break over, and break over again after an extension', async () => {
  add('a', { breakMinutes: 20 });
  startShift('a');
  startBreak(30);
  await pass(19);
  expect(toasts()).toEqual([]);
  // 24 minutes into the break, the 20 approved minutes are gone but the planned 30 are not. The
  // next step reaches minute 34, past the planned end.
  await pass(5);
  expect(toasts()).toEqual(['Approved break for today used up']);
  await pass(10);
  expect(toasts().slice(1)).toEqual(['Your 30 min break is up']);
  pressed('break-extend');
  expect(toasts().slice(2)).toEqual(['5 more minutes']);
  // The extension makes it 35 minutes, counted from the start of the break: 34 have passed, so one
  // is left. Three minutes later it is over again.
  expect(words(holder)).toContain('Break · 0:01:00 left of 35 min');
  await pass(3);
  expect(toasts().slice(3)).toEqual(['Your 35 min break is up']);

  // Only the first press acts. It ends the break, and the strip's handler ignores presses while no
  // break is running, so `planned` stays at 35.
  pressed('break-end');
  pressed('break-end');
  pressed('break-extend');
  expect(toasts().slice(4)).toEqual(['Back to work']);
  expect(running()?.breaks).toMatchObject([{ planned: 35, end: Date.now() }]);
});

test('a hidden page uses system notifications, or shows the toasts once it is visible again', async () => {
  // Fakes the timeouts as well, which `beforeEach` leaves real, so that advancing the time runs
  // everything the notifications wait for.
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) });
  const told: string[] = [];
  const notice = class {
    static permission = 'granted';
    constructor(title: string) {
      told.push(title);
    }
  };
  vi.stubGlobal('Notification', notice);
  // Without a registered service worker, `showOnWeb` falls back to the `Notification` constructor,
  // which records the title here.
  vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue(undefined);
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  const rest = async (): Promise<void> => {
    add('a', { breakMinutes: 20 });
    startShift('a');
    startBreak(15);
    await vi.advanceTimersByTimeAsync(25 * MINUTE);
  };
  setNotifyPrefs({ enabled: true });
  await rest();
  // With a 15 minute break and 20 approved minutes, these come at minutes 13, 15 and 20.
  expect(told).toEqual(['2 minutes left', 'Break’s up', 'Approved break used up']);
  stopShift();

  setNotifyPrefs({ enabled: false });
  replace(blank());
  await rest();
  expect(told).toHaveLength(3);
  // Clears whatever has appeared so far, so that the last check sees only the toasts brought by
  // the page becoming visible.
  for (const toast of document.querySelectorAll('.toast')) toast.remove();
  hidden.mockRestore();
  visibility.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(toasts()).toEqual(['Your 15 min break is up', 'Approved break for today used up']);
});

test('the strip and the booking cards show the running clock', () => {
  // The second booking is dated the day before the faked today, so its card offers an edit session
  // instead of a shoot day.
  const [a, b] = [add('a'), add('b', { date: '2026-03-01' })];
  const [here, elsewhere] = [card(a), card(b)];
  expect(holder.hidden).toBe(true);
  expect(words(here)).toBe('Shoot day not started ● Start work 📊');
  expect(words(elsewhere)).toBe('Not a shoot day not started ✂ Start edit session 📊');

  startShift('a');
  expect(words(holder)).toBe('Film a Working · 0:00:00 ■ Stop work ☕ Break 📊');
  expect(words(here)).toBe('Shoot day Working · 0:00:00 ■ Stop work ☕ Break 📊');
  expect(words(elsewhere)).toBe(
    'Not a shoot day not started The clock is running on “Film a”: stop it there, or in the strip at the top, before starting here. ✂ Start edit session 📊',
  );
  expect(button(/Start/, browser.elementLocator(elsewhere)).element()).toBeDisabled();

  // Only the date moves and no tick runs, so the 17:00:00 below comes from the repaint that the
  // deletion causes. The shift outlives its booking, and the strip shows a placeholder title for
  // it.
  vi.setSystemTime(Date.now() + 17 * 60 * MINUTE);
  remove('bookings', 'a');
  expect(words(holder)).toContain('Deleted booking Working · 17:00:00');
  expect(words(here)).toBe('');
  stopShift();
  expect(holder.hidden).toBe(true);

  startShift('b', 'edit');
  // The edit session began at 05:00 on Tuesday, after the first jump of 17 hours. This second jump
  // makes it long enough for the card to ask whether it was forgotten.
  vi.setSystemTime(Date.now() + 17 * 60 * MINUTE);
  startBreak(15);
  expect(words(elsewhere)).toMatch(
    /^✂ Editing .* Still running since Tue.* 05:00.*\. Forgot to stop\? Stop now/,
  );
});

test('a long touch that fires no click counts as one, unless the finger slid off', async () => {
  startShift(null);
  const stop = button(/Stop/, browser.elementLocator(holder)).element();
  const { left, top } = stop.getBoundingClientRect();
  const touch = (type: string, clientX: number, timeStamp: number): void => {
    // An event's `timeStamp` is read-only, so an own property hides it. That gives a press of 450
    // ms without waiting. Dispatched pointer events bring no click of their own, so a click can
    // only come from `hearColdFingers`.
    const event = new PointerEvent(type, { pointerType: 'touch', bubbles: true, clientX, clientY: top + 5 });
    stop.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
  };
  touch('pointerdown', left + 5, 1000);
  // Lifted 20 pixels left of the button: long enough to count, but outside it, so there is no
  // click and no shield.
  touch('pointerup', left - 20, 1450);
  expect(document.querySelector('.tap-shield')).toBeNull();
  touch('pointerdown', left + 5, 2000);
  touch('pointerup', left + 5, 2450);
  await expect.poll(() => running()).toBeNull();
  expect(toasts()).toEqual(['Nothing logged: the clock ran for less than a minute']);
  expect(db.shifts).toEqual([]);
});

test('hours that began on a device whose clock is ahead are kept, to be corrected', async () => {
  add('a');
  startShift('a');
  // Sets the clock back to 10:30, so the shift that started at 12:00 now begins 90 minutes in the
  // future.
  await pass(-90);
  (button('■ Stop work').element() as HTMLElement).click();
  expect(db.shifts).toMatchObject([{ start: Date.now() + 90 * MINUTE, end: Date.now() }]);
});

test('a wake lock is held during a break, and requested again after the browser releases it', async () => {
  const locks: (EventTarget & { release: () => Promise<void> })[] = [];
  const request = vi.fn(async () => {
    // A real `EventTarget`, so that the test can send the `release` event a browser sends when it
    // drops a lock.
    const lock = Object.assign(new EventTarget(), { release: vi.fn(async () => {}) });
    locks.push(lock);
    return lock;
  });
  vi.spyOn(navigator, 'wakeLock', 'get').mockReturnValue({ request } as unknown as WakeLock);
  setNotifyPrefs({ wake: true });
  startShift(null);
  await pass(1);
  expect(locks).toHaveLength(0);
  startBreak(15);
  await pass(1);
  expect(locks).toHaveLength(1);
  locks[0]?.dispatchEvent(new Event('release'));
  await pass(1);
  expect(locks).toHaveLength(2);
  endBreak();
  expect(locks[1]?.release).toHaveBeenCalledOnce();
  // Preferences live in the notify module and in local storage, so `replace(blank())` would not
  // reset them.
  setNotifyPrefs({ wake: false });
});
