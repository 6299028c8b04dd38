/** Keeps the screen lit while a break runs: a phone may suspend a page in the dark, and its notice with it. */
import { notifyPrefs } from './notify';

let lock: WakeLockSentinel | null = null;
let asking = false;
let wanted = false;

function letGo(): void {
  const held = lock;
  lock = null;
  // A lock that the system took back already needs no release.
  held?.release().catch(() => {});
}

/** Asked again and again: the system takes the lock back whenever the page is hidden. @returns whether one is held */
export async function holdScreen(on: boolean): Promise<boolean> {
  wanted = on && notifyPrefs().wake;
  if (!wanted) letGo();
  if (!wanted || lock || asking || !navigator.wakeLock) return !!lock;
  asking = true;
  try {
    const got = await navigator.wakeLock.request('screen');
    got.addEventListener('release', () => {
      if (lock === got) lock = null;
    });
    lock = got;
  } catch {
    // Refused, as on a low battery. The break goes on without it.
  }
  asking = false;
  // The break ended meanwhile.
  if (!wanted) letGo();
  return !!lock;
}
