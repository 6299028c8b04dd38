import { signal } from '../base/signal';

/**
 * Fires when the store is unsealed after the app was hidden or locked. By then the data is merged and the sealed keys are
 * back in localStorage. It does not fire for the first unlock, which happens before the app starts.
 */
export const unsealed = signal();
