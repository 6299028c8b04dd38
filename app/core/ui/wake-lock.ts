/** Keeps the screen on. With the screen off, a phone may suspend the page and its timers. */

/**
 * Requests or releases the wake lock, and returns whether one is held. Call it again when the page is shown, because the
 * system releases the lock whenever the page is hidden.
 */
type HoldScreen = (on: boolean) => Promise<boolean>;

/** Creates a lock of its own for each user, so that one doesn't release another's. */
export function wakeLock(): HoldScreen {
  let lock: WakeLockSentinel | null = null;
  let asking = false;
  let wanted = false;

  function release(): void {
    const held = lock;
    lock = null;
    // The release can only fail if the system has already released the lock.
    held?.release().catch(() => {});
  }

  return async on => {
    wanted = on;
    if (!wanted) release();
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
    // It may have become unwanted while the request was pending.
    if (!wanted) release();
    return !!lock;
  };
}
