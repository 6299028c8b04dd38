/**
 * Timers that keep to the clock on the wall. The browser's own timers stand still while a laptop or phone sleeps, so a
 * long one fires late by the length of the sleep.
 */

const CHECK_EVERY_MS = 10_000;

/** Calls `check` every ten seconds, and when the user returns to the page. Returns a function that stops it. */
export function watchClock(check: () => void): () => void {
  const stopped = new AbortController();
  const { signal } = stopped;
  document.addEventListener('visibilitychange', check, { signal });
  addEventListener('focus', check, { signal });
  const timer = setInterval(check, CHECK_EVERY_MS);
  return () => {
    stopped.abort();
    clearInterval(timer);
  };
}

/**
 * Calls the listener once, at a moment in epoch ms or, if the device sleeps then, when it wakes. Returns a function
 * that cancels it.
 */
export function atMoment(moment: number, listener: () => void): () => void {
  const check = (): void => {
    if (Date.now() < moment) return;
    cancel();
    listener();
  };
  const stopWatching = watchClock(check);
  // Browsers run the repeated check only once a minute in a page that is hidden for long, but a single timer on time.
  const onTime = setTimeout(check, moment - Date.now());
  const cancel = (): void => {
    stopWatching();
    clearTimeout(onTime);
  };
  return cancel;
}
