/**
 * Notices that the page was blocked by a dialog or suspended. Another window may have erased the device meanwhile, and this
 * one learns of it only from events that are still waiting.
 */

const BEAT = 1000;
const PAUSE = 3000;

let watching = false;
let lastBeat = 0;

const beat = (): void => void (lastBeat = performance.now());

export function watchForPauses(): void {
  watching = true;
  beat();
  setInterval(beat, BEAT);
}

/** Whether the page has just come out of a pause, and hasn't caught up yet. */
export const wasPaused = (): boolean => watching && performance.now() - lastBeat > PAUSE;

/** Chromium needs one task to fetch a change, one to apply it to `localStorage`, and one to fire `storage`. */
const QUIET_TASKS = 3;
/** Stops the wait if another window never stops writing. */
const MOST_TASKS = 100;

/**
 * Resolves when the `storage` events of a pause have arrived. Reading `localStorage` before that is not enough: Chromium
 * serves it from a cache, which is updated by tasks that were blocked too.
 */
export async function catchUpAfterPause(): Promise<void> {
  let quiet = 0;
  const restart = (): void => void (quiet = 0);
  addEventListener('storage', restart);
  for (let task = 0; task < MOST_TASKS && quiet++ < QUIET_TASKS; task++)
    await new Promise(resolve => setTimeout(resolve));
  removeEventListener('storage', restart);
  beat();
}
