/** Plans and stores what a contact card adds. The rules are in `card-rules.ts`. */
import { db, upsert } from '../../core/store/database';
import type { CrewPerson, Draft } from '../../core/store/model';
import { roomFor } from '../../resources/gear/import/room';
import type { ContactDetails } from '../documents/contact';
import { buildContact, ownCard, type MatchChoice, type ContactResult } from './card-rules';

export interface ContactPlan extends ContactResult {
  /** True if the card was made from the user's own profile, so that there is nobody to add. */
  own: boolean;
}

export const planContact = (card: ContactDetails, as?: MatchChoice): ContactPlan => ({
  own: ownCard(card, db.profile),
  ...buildContact(card, db, as),
});

/** An updated person is counted in full, which makes no difference at this size. */
export const roomForContact = (card: ContactDetails, as?: MatchChoice): boolean =>
  roomFor(copy => copy.crew.push(buildContact(card, copy, as).person as Draft<CrewPerson>));

/** Returns false, and stores nothing, for the user's own card. */
export function applyContact(card: ContactDetails, as?: MatchChoice): ContactResult | false {
  const { own, ...result } = planContact(card, as);
  if (own) return false;
  upsert('crew', result.person);
  return result;
}
