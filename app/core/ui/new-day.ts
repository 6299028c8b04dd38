import { addDays, parseISO, todayISO } from '../base/dates';

/** Timers pause while a device sleeps, so a single long timer would fire late. */
const LONGEST_WAIT_MS = 60_000;

/** Calls the listener when the local date changes. Returns a function that stops watching. */
export function onNewDay(listener: () => void): () => void {
  let day = todayISO();
  let timer = 0;
  const check = (): void => {
    const before = day;
    day = todayISO();
    clearTimeout(timer);
    const untilMidnight = parseISO(addDays(day, 1)).getTime() - Date.now();
    timer = window.setTimeout(check, Math.min(untilMidnight, LONGEST_WAIT_MS));
    if (day !== before) listener();
  };
  const stopped = new AbortController();
  document.addEventListener('visibilitychange', check, { signal: stopped.signal });
  addEventListener('focus', check, { signal: stopped.signal });
  check();
  return () => {
    stopped.abort();
    clearTimeout(timer);
  };
}
