/** Parts of the app fetched on first use. */
import { toast } from './messages';
import { capital } from '../base/text';

let updateWaits = (): boolean => false;
/** Whoever watches for new builds tells whether one has taken over: the parts served then may not fit this page. */
export const plugUpdates = (ready: () => boolean): void => void (updateWaits = ready);

/** Tells the person that a part did not load: "the menu", "that section". */
export function notLoaded(what: string): void {
  toast(
    updateWaits()
      ? `Zarn has been updated: reload to open ${what}.`
      : `${capital(what)} could not be loaded. Check the connection and try again.`,
  );
}

/** Fetches once, and shares the answer. A failure is forgotten, so that the next use tries again. */
export function once<T>(fetch: () => Promise<T>): () => Promise<T> {
  let asked: Promise<T> | null = null;
  return () =>
    (asked ??= fetch().catch((failure: unknown) => {
      asked = null;
      throw failure;
    }));
}

/** Whoever taps again because nothing has come yet wants one form, not two: until it came, a further call gives nothing. */
export function oneAtATime<Args extends unknown[], T>(
  open: (...args: Args) => Promise<T>,
): (...args: Args) => Promise<T | undefined> {
  let opening = false;
  return async (...args) => {
    if (opening) return undefined;
    opening = true;
    try {
      return await open(...args);
    } finally {
      opening = false;
    }
  };
}

/** Fetches once what a tap opens: a failure is told, and gives nothing. */
export function onUse<T>(what: string, fetch: () => Promise<T>): () => Promise<T | undefined> {
  const get = once(fetch);
  return oneAtATime(() =>
    get().catch((failure: unknown) => {
      console.error(failure);
      notLoaded(what);
      return undefined;
    }),
  );
}

/** Runs work that can wait until the first screen is shown. Safari has no `requestIdleCallback`. */
export function whenIdle(run: () => void): void {
  if ('requestIdleCallback' in window) requestIdleCallback(run, { timeout: 2500 });
  else setTimeout(run, 1200);
}
