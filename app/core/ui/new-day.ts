import { todayISO } from '../base/dates';
import { watchClock } from './wall-clock';

/** Calls the listener when the local date changes. Returns a function that stops watching. */
export function onNewDay(listener: () => void): () => void {
  let day = todayISO();
  return watchClock(() => {
    const before = day;
    day = todayISO();
    if (day !== before) listener();
  });
}
