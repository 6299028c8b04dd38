/*
 * Checks that a failed automatic run makes the next `syncIfDue` schedule another although no
 * booking has changed, while a successful run leaves nothing to schedule.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { loadDevices } from '../fixtures/world';

const newWorld = await loadDevices();
// Device `a` was loaded last, so this is its copy of the module.
const { syncIfDue, syncSoon } = await import('./automatic');

afterEach(() => vi.useRealTimers());

test.each([
  ['on its own', false],
  ['queued behind a tapped run', true],
])('a run that fails %s is tried again, and one that works is not', async (_, queued) => {
  const { a, calendar, network } = newWorld('google');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  async function waitForRun(): Promise<void> {
    await vi.advanceTimersByTimeAsync(1500);
    await a.whenLinkIdle(a.LINKS.account);
    // Lets `run` get past its own wait for the links, after which it clears the signature if a
    // link failed.
    await vi.advanceTimersByTimeAsync(0);
  }

  a.add();
  let answer = (_status: number): void => {};
  const outage = new Promise<number>(resolve => (answer = resolve));
  // Requests hang until `answer(503)`, so a tapped run is still busy when the timer fires, and the
  // automatic one has to queue.
  network.fault = () => outage;
  if (queued) void a.syncCalendar({ interactive: true });
  syncSoon();
  await vi.advanceTimersByTimeAsync(1500);
  answer(503);
  await waitForRun();
  expect(a.state.status).toBe('error');

  network.fault = () => {};
  syncIfDue();
  await waitForRun();
  expect([a.state.status, calendar.events.length]).toEqual(['ok', 1]);

  syncIfDue();
  expect(vi.getTimerCount()).toBe(0);
});
