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

/** Returns true if this try erased the device. The page then reloads. */
export function recordFailure(): boolean {
  const attempts = wrongTries() + 1;
  const wait = waitAfter(attempts);
  setOption({ attempts, until: wait ? Date.now() + wait * 1000 : 0 });
  if (!config()?.wipe || attempts < WIPE_AT) return false;
  void wipe('Too many wrong PINs: the data on this device has been erased.');
  return true;
}

export function recordSuccess(): void {
  if (config()?.attempts || config()?.until) setOption({ attempts: 0, until: 0 });
}

/** Seconds until the next PIN may be tried. */
export function waitLeft(): number {
  const longest = waitAfter(wrongTries());
  const left = Math.max(0, Math.ceil(((Number(config()?.until) || 0) - Date.now()) / 1000));
  // The clock was set back. Without a new deadline the user could be locked out for years.
  if (left > longest) setOption({ until: longest ? Date.now() + longest * 1000 : 0 });
  return Math.min(left, longest);
}
