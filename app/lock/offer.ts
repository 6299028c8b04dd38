/** Entry point to the one-time offer of a longer PIN. Its screen loads only on devices where the offer is due. */
import { covered, locking, uncovered } from '../core/ui/cover';
import { changedElsewhere, offerDue } from './config';
import { isLocked, knowsPin } from './locked';

/** The start waits for the offer, so a slow network must not hold it up for long. */
const LOAD_TIMEOUT = 5000;

/** The offer while it loads or is on screen. */
let current: Promise<void> | null = null;

export const offerUnderWay = (): Promise<void> | null => current;

/** Resolves when the offer has been answered, removed or given up. An unanswered offer returns at the next unlock. */
export function offerLongerPin(): Promise<void> {
  if (!offerDue() || current || isLocked()) return Promise.resolve();
  current = loadAndShow()
    .catch((failure: unknown) => console.warn('lock:', failure))
    .finally(() => {
      current = null;
      notifyIfUncovered();
    });
  return current;
}

async function loadAndShow(): Promise<void> {
  const options = { knowsPin: knowsPin() };
  const { show } = await Promise.race([
    import('./pin-offer'),
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new Error('The offer of a longer PIN took too long to load')), LOAD_TIMEOUT),
    ),
  ]);
  if (!offerDue() || isLocked()) return;
  const { done, drop } = show(options);
  const dropIfAnswered = (): void => {
    if (!offerDue()) drop();
  };
  const stops = [locking.on(drop), changedElsewhere.on(dropIfAnswered)];
  await done;
  for (const stop of stops) stop();
}

/** Fires `uncovered`, unless another screen is up or about to come. */
export function notifyIfUncovered(): void {
  if (!covered() && !isLocked() && !current) uncovered.emit();
}
