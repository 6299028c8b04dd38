/** Waiting for parts of the page that load on first use. */

/** How long a chunk may take to load, in ms. */
const LOADS_IN = 15_000;

const pause = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));

/** Whether part of the open section is still being fetched. */
const loading = (): boolean => !!document.querySelector('#page [data-loading]');

interface WaitOptions {
  /** How long to wait on a page that has loaded, in ms. */
  patience?: number;
  /** Gives up at once when this returns true. */
  cancelled?: () => boolean;
}

/** Waits for an element. Resolves to null if it doesn't appear, which is normal for one that only some pages have. */
export async function waitForElement<T extends Element>(
  find: () => T | null | undefined,
  { patience = 250, cancelled = () => false }: WaitOptions = {},
): Promise<T | null> {
  for (const start = Date.now(); !cancelled(); await pause(40)) {
    const found = find();
    // The placeholder of a loading view already has some of the view's classes.
    if (found && !found.closest('[data-loading]')) return found;
    if (Date.now() - start > (loading() ? LOADS_IN : patience)) return null;
  }
  return null;
}
