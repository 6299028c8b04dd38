/** Reads the storage again when another device may have saved to it, and retries after a failure. */
import { cloud } from '../core/store/cloud';
import { deferSync, isSealed } from '../core/store/database';
import { watchClock } from '../core/ui/wall-clock';
import { sync } from './engine';

/** How often to sync in a window that stays in view, in ms. None of the events below fires there. */
const POLL_INTERVAL = 300_000;
/** Returning to the app fires both focus and visibilitychange. */
const MIN_GAP = 1000;

/** Returns a function that stops watching. */
export function watchResyncTriggers(): () => void {
  let lastAt = -Infinity;

  function resync(becameVisible: boolean): void {
    const { adapter, status } = cloud;
    if (document.visibilityState !== 'visible' || !adapter || status === 'needs-permission') return;
    // Queue a new sync for the unseal. One that was running when the page was hidden often fails, so don't join it.
    if (isSealed()) return deferSync();
    if (status !== 'synced' && status !== 'error') return;
    // The absolute value keeps this working after the clock is set back.
    if (Math.abs(Date.now() - lastAt) < MIN_GAP) return;
    lastAt = Date.now();
    void sync({ join: true, quiet: status === 'synced' && !becameVisible });
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  document.addEventListener('visibilitychange', () => resync(true), { signal });
  addEventListener('focus', () => resync(false), { signal });
  addEventListener('online', () => resync(false), { signal });
  let polledAt = Date.now();
  const stopPolling = watchClock(() => {
    if (Math.abs(Date.now() - polledAt) < POLL_INTERVAL) return;
    polledAt = Date.now();
    resync(false);
  });
  return () => {
    listeners.abort();
    stopPolling();
  };
}
