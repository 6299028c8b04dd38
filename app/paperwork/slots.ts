/** What the guides add to the money pages. */
import { slot } from '../core/base/slot';

/** Opens the quotes and invoices guide. Without it, its button is absent. */
export const moneyGuide = slot<() => void>();
