import { isSealed } from '../core/store/database';
import { unsealed } from '../core/store/unsealed';

/** Resolves once the store is not sealed. A sign-in window hides the app, so it can finish before the unseal. */
export const whenUnsealed = (): Promise<void> => unsealed.until(() => !isSealed());
