/** Starts the set-up walkthrough, or a short look around where it can't be loaded. */
import { lsGet, lsSet } from '../../core/store/device';
import { notLoaded } from '../../core/ui/load';

export { tourSeen } from './seen';

const KEY = 'huvo-tour-at';

/** Remembers the card to come back to, for one whose sign-in leaves the page. Without an index, it is forgotten. */
export const resumeTourAt = (index?: number): void => void lsSet(KEY, index ? String(index) : null);

/**
 * Loads the set-up walkthrough, and returns the function that starts it.
 * @param from the index of the first card. By default, the remembered one.
 */
export async function loadSetupTour(from = 0): Promise<() => void> {
  const setup = await import('../setup/open').catch(console.warn);
  const lookAround = setup ? null : await import('./look-around').catch(console.warn);
  return () => {
    // The card to come back to stays remembered for the next try.
    if (!setup && !lookAround) return notLoaded('the walkthrough');
    const first = from || Number(lsGet(KEY)) || 0;
    resumeTourAt();
    if (setup) setup.openSetup(first);
    else lookAround?.lookAround(first);
  };
}

export async function startTour(from?: number): Promise<void> {
  const start = await loadSetupTour(from);
  start();
}
