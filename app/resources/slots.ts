/** The places in Crew and Equipment that other folders fill from their `plug.ts`. */
import { slot } from '../core/base/slot';
import type { SecondaryAction } from '../core/ui/secondary-action';

/** The buttons under the Crew heading. */
export const crewActions = slot<SecondaryAction>();

/** The buttons that follow "Import…" on the Equipment page. */
export const gearActions = slot<SecondaryAction>();
