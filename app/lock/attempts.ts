/** Counts wrong PINs. The count is stored with the settings, so it holds across reloads and windows. */
import { config, setOption } from './config';
import { wipe } from './erase';

/** The wrong PIN that erases the device, if the user switched that on. */
export const WIPE_AT = 10;

const WAITS = [
  { attempts: 12, seconds: 900 },
  { attempts: 9, seconds: 300 },
  { attempts: 7, seconds: 60 },
  { attempts: 5, seconds: 30 },
];

const waitAfter = (attempts: number): number => WAITS.find(row => attempts >= row.attempts)?.seconds ?? 0;

export const wrongTries = (): number => Number(config()?.attempts) || 0;

/** How often the remaining wait is stored, in ms. */
const STORE_EVERY = 5000;

/**
 * The current wait: the number of wrong PINs that caused it, and its end by `performance.now()`, a clock that the user
 * can't set.
 */
let wait = { attempts: 0, ends: 0 };

/** Returns true if this try erased the device. The page then reloads. */
export function recordFailure(): boolean {
  const attempts = wrongTries() + 1;
  const left = waitAfter(attempts) * 1000;
  setOption({ attempts, until: left && Date.now() + left, left });
  if (!config()?.wipe || attempts < WIPE_AT) return false;
  void wipe('Too many wrong PINs: the data on this device has been erased.');
  return true;
}

export function recordSuccess(): void {
  if (config()?.attempts || config()?.until) setOption({ attempts: 0, until: 0, left: 0 });
}

/**
 * Seconds until the next PIN may be tried. Only time that passes while the app runs counts, because the device's clock can
 * be set forward.
 */
export function waitLeft(): number {
  const attempts = wrongTries();
  const longest = waitAfter(attempts) * 1000;
  const { until = 0, left: stored = until - Date.now() } = config() ?? {};
  if (wait.attempts !== attempts)
    wait = { attempts, ends: performance.now() + Math.min(Math.max(0, stored), longest) };
  const left = Math.max(0, wait.ends - performance.now());
  if (left < stored && (stored - left >= STORE_EVERY || !left)) setOption({ left });
  return Math.ceil(left / 1000);
}
