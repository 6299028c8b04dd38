/** The places in Crew, Equipment and Me that other folders fill from their `plug.ts`. */
import { lazySlot, slot } from '../core/base/slot';
import type { Profile } from '../core/store/model';
import type { SecondaryAction } from '../core/ui/secondary-action';

/** The buttons under the Crew heading. */
export const crewActions = slot<SecondaryAction>();

/** The buttons that follow "Import…" on the Equipment page. */
export const gearActions = slot<SecondaryAction>();

/** The ways in which the Me section hands the user's details to someone else. */
export interface ContactSharing {
  /** Returns a link to a public page that shows the details. */
  contactLink: (profile: Profile) => Promise<string>;
  /** Opens the sheet that offers that link. */
  openContactShare: (profile: Profile) => Promise<void>;
  vcard: (profile: Profile) => string;
  vcardFile: (profile: Profile) => File;
}

export const contactSharing = lazySlot<ContactSharing>();
