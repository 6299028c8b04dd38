/** Keeps the screen on during a break. With the screen off, a phone may suspend the page and its notification timer. */
import { notifyPrefs } from './notify';

let lock: WakeLockSentinel | null = null;
let asking = false;
let wanted = false;

function releaseLock(): void {
  const held = lock;
  lock = null;
  // The release can only fail if the system has already released the lock.
  held?.release().catch(() => {});
}

/**
 * Requests or releases the wake lock, and returns whether one is held. Call it on every tick, because the system
 * releases the lock whenever the page is hidden.
 */
export async function holdScreen(on: boolean): Promise<boolean> {
  wanted = on && notifyPrefs().wake;
  if (!wanted) releaseLock();
  if (!wanted || lock || asking || !navigator.wakeLock) return !!lock;
  asking = true;
  try {
    const got = await navigator.wakeLock.request('screen');
    got.addEventListener('release', () => {
      if (lock === got) lock = null;
    });
    lock = got;
  } catch {
    // The request can be refused, for example on a low battery. The screen may then turn off.
  }
  asking = false;
  // The break may have ended while the request was pending.
  if (!wanted) releaseLock();
  return !!lock;
}
