import { todayISO } from '../core/base/dates';
import { touch } from '../core/store/database';

const CHECK_EVERY_MS = 60_000;

/** Re-renders everything when a new day begins: an invoice may have become overdue, and "today" is another day. */
export function watchForNewDay(): void {
  let day = todayISO();
  const check = (): void => {
    if (day === todayISO()) return;
    day = todayISO();
    touch();
  };
  setInterval(check, CHECK_EVERY_MS);
  // Timers stop while a phone sleeps.
  addEventListener('visibilitychange', check, { capture: true });
}
