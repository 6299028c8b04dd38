/** Entry point to the one-time offer of a longer PIN. Its screen loads only on devices where the offer is due. */
import { offerDue } from './config';
import { notifyIfUncovered } from './cover-all';
import { state } from './state';

/** The start waits for the offer, so a slow network must not hold it up for long. */
const LOAD_TIMEOUT = 5000;

/** Resolves when the offer has been answered, removed or given up. An unanswered offer returns at the next unlock. */
export function offerLongerPin(): Promise<void> {
  if (!offerDue() || state.offer || state.locked) return Promise.resolve();
  state.offer = loadAndShow(state.byPin)
    .catch((failure: unknown) => console.warn('lock:', failure))
    .finally(() => {
      state.offer = state.dropOffer = null;
      notifyIfUncovered();
    });
  return state.offer;
}

async function loadAndShow(knowsPin: boolean): Promise<void> {
  const { show } = await Promise.race([
    import('./pin-offer'),
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new Error('The offer of a longer PIN took too long to load')), LOAD_TIMEOUT),
    ),
  ]);
  if (!offerDue() || state.locked) return;
  const { done, drop } = show({ knowsPin });
  state.dropOffer = drop;
  await done;
}
