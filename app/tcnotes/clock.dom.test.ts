import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lsJson } from '../core/store/device';
import { clockOffset, guessName, me, nowOn, rememberClockOffset } from './clock';

const NOW = Date.parse('2026-03-02T06:00:00Z');
const HOUR = 3_600_000;

/** Loads another instance of the module, as a reload of the page would. */
let loads = 0;
const reload = (): Promise<typeof import('./clock')> =>
  import(/* @vite-ignore */ `./clock.ts?load=${++loads}`) as Promise<typeof import('./clock')>;

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }));
afterEach(() => void vi.useRealTimers());

test('the time on another device is known for 24 hours after the clocks were compared', async () => {
  rememberClockOffset('phone', { off: 1500, rtt: 8 });
  expect([undefined, me.id, 'tablet', 'phone'].map(nowOn)).toEqual([NOW, NOW, NOW, NOW + 1500]);

  vi.setSystemTime(NOW + 23 * HOUR);
  expect(nowOn('phone')).toBe(NOW + 23 * HOUR + 1500);
  vi.setSystemTime(NOW + 24 * HOUR);
  expect(nowOn('phone')).toBe(NOW + 24 * HOUR);
  expect(clockOffset('phone')).toBeUndefined();

  vi.setSystemTime(NOW);
  const reloaded = await reload();
  expect(reloaded.me).toEqual(me);
  expect(reloaded.nowOn('phone')).toBe(NOW + 1500);
});

test.each([
  ['not JSON', '{}'],
  ['{"id":7}', '{"phone":{"off":"soon"}}'],
])(
  'an unreadable identity (%s) is made anew, and unreadable offsets are ignored',
  async (device, offsets) => {
    localStorage.setItem('huvo-dev', device);
    localStorage.setItem('huvo-clock', offsets);
    const reloaded = await reload();
    expect(reloaded.me.id).toMatch(/^[a-z\d]{1,8}$/);
    expect(lsJson('huvo-dev')).toEqual(reloaded.me);
    expect(reloaded.nowOn('phone')).toBe(NOW);
  },
);

test.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', true, true, 'iPhone app'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', true, false, 'iPad browser'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', false, false, 'Mac browser'],
  ['Mozilla/5.0 (Linux; Android 15; Pixel 9)', false, true, 'Android app'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', false, false, 'Windows PC browser'],
  ['Mozilla/5.0 (X11; CrOS x86_64 14541.0.0)', false, false, 'Chromebook browser'],
  ['Mozilla/5.0 (PlayStation 5)', false, false, 'Device browser'],
])('%s is named by its platform', (userAgent, ios, standalone, name) => {
  expect(guessName(userAgent, ios, standalone)).toBe(name);
});
