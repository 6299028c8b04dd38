/** Helpers for loading chunks on first use. */
import { busy, toast } from './messages';
import { capitalise } from '../base/text';

let updateWaits = (): boolean => false;
/** Registers a check for whether a newer build has taken over, in which case this page's chunks may be gone. */
export const plugUpdateCheck = (ready: () => boolean): void => void (updateWaits = ready);

/**
 * Returns the message for a chunk that failed to load.
 * @param what a phrase such as "the menu"
 * @param otherwise the message if no newer build has taken over
 */
export const couldNotLoad = (
  what: string,
  otherwise = `${capitalise(what)} could not be loaded. Check the connection and try again.`,
): string => (updateWaits() ? `Zarn has been updated: reload to open ${what}.` : otherwise);

export const notLoaded = (what: string): void => toast(couldNotLoad(what));

/** Caches the promise of a fetch. A rejection isn't cached, so the next call tries again. */
export function fetchOnce<T>(fetch: () => Promise<T>): () => Promise<T> {
  let asked: Promise<T> | null = null;
  return () =>
    (asked ??= fetch().catch((failure: unknown) => {
      asked = null;
      throw failure;
    }));
}

/** Ignores calls made while an earlier one is pending, so that a repeated tap doesn't open two forms. */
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

/** Ends the wait for each chunk that the user has asked for and that is still loading. */
const waits = new Set<() => void>();

export const isOpening = (): boolean => waits.size > 0;

/** Stops waiting for the parts of the app that are still loading, so that they no longer open by themselves. */
export function stopOpening(): void {
  for (const stop of waits) stop();
}

/** Resolves to undefined if the user gives up before the work is done. */
async function unlessStopped<T>(work: Promise<T>): Promise<T | undefined> {
  let stop = (): void => {};
  const stopped = new Promise<undefined>(resolve => (stop = () => resolve(undefined)));
  waits.add(stop);
  try {
    return await Promise.race([work, stopped]);
  } finally {
    waits.delete(stop);
  }
}

/** Returns a cached loader for a chunk. It resolves to undefined on a failure, after a toast, or if the user gives up. */
export function onUse<T>(what: string, fetch: () => Promise<T>): () => Promise<T | undefined> {
  const get = fetchOnce(fetch);
  return oneAtATime(() =>
    busy(`Opening ${what}…`, unlessStopped(get())).catch((failure: unknown) => {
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
