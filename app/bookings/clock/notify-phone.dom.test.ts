/*
 * Runs the notify and presses modules against a fake phone shell and reads the calls that reach
 * its notification service. Both modules are imported inside the test, because notify looks for
 * the shell and loads the preferences as it loads, so both must be in place first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { standInPhone } from '../../core/fixtures/phone-shell';
import type { Break } from '../../core/store/model';
import { MINUTE } from '../hours/shifts';

const T0 = new Date(2026, 2, 2, 12).getTime();
const pause = (planned: number, start = T0): Break => ({ start, end: null, planned });
const pass = (minutes: number): Promise<unknown> => vi.advanceTimersByTimeAsync(minutes * MINUTE);

beforeEach(() => void vi.useFakeTimers({ now: T0 }));
afterEach(() => {
  vi.useRealTimers();
  localStorage.removeItem('huvo-notify');
});

test('the phone shell schedules the notifications, and their actions are queued until a listener is set', async () => {
  const phone = standInPhone();
  // The app starts during a break, before the phone has answered the permission query.
  phone.services.Notifications.permission.mockReturnValueOnce(new Promise(() => {}));
  Object.assign(globalThis, { zarnPhone: phone.shell });
  localStorage.setItem('huvo-notify', JSON.stringify({ enabled: true }));
  const { scheduleBreak, closedToo } = await import('./notify');
  const { onAction } = await import('./presses');
  const { schedule, cancel } = phone.services.Notifications;
  scheduleBreak(pause(30), '30 min', () => {});
  await pass(0);
  expect(closedToo()).toBe(true);
  expect(schedule.mock.calls).toMatchObject([
    [
      [
        { id: 1, title: 'Break’s up', at: T0 + 30 * MINUTE, actionType: 'ZARN_BREAK' },
        { id: 2, title: '2 minutes left', at: T0 + 28 * MINUTE },
      ],
    ],
  ]);
  await pass(40);
  // A start one millisecond earlier makes a different key, so this counts as a new break. Its end
  // passed ten minutes ago, so the notification is set one second ahead and the early one is
  // dropped.
  scheduleBreak(pause(30, T0 - 1), '30 min', () => {});
  await pass(0);
  expect(schedule.mock.lastCall).toMatchObject([[{ id: 1, at: Date.now() + 1000 }]]);
  cancel.mockClear();
  scheduleBreak(null, '', () => {});
  scheduleBreak(null, '', () => {});
  // The first call cancels both ids and marks that nothing is scheduled, so the second returns at
  // once.
  expect(cancel.mock.calls).toEqual([[[1, 2]]]);

  for (const [action, tag] of [
    ['later', 'huvo-break'],
    ['tap', 'huvo-break'],
    ['back', 'huvo-allowance'],
    ['back', 'huvo-break'],
  ])
    phone.tell('action', { action, extra: { tag } });
  const listener = vi.fn();
  onAction(listener);
  phone.tell('action', { action: 'back', extra: { tag: 'huvo-break' } });
  // Two of the four queued actions become presses. The last `break-end` is the action sent after
  // the listener was set.
  expect(listener.mock.calls).toEqual([['break-extend'], ['break-end'], ['break-end']]);
});
