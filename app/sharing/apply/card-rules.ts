/** Works out who on the Crew list a contact card is for, and what their record becomes. Nothing is stored here. */
import { uid } from '../../core/base/text';
import type { CrewPerson, Database, Profile } from '../../core/store/model';
import type { ContactDetails } from '../documents/contact';
import { digits, fold, low } from './compare';

export interface CrewMatch {
  person: CrewPerson;
  /** The detail that matched. */
  by: 'email' | 'phone' | 'name';
  /** False if it could be someone else: names, phone numbers and company addresses are shared. */
  sure: boolean;
  /** True if a card made or updated this person before. */
  card: boolean;
}

export interface ContactResult {
  /** The person as they would be stored. */
  person: CrewPerson;
  /** The stored person that this replaces. */
  existing: CrewPerson | undefined;
  match: CrewMatch | undefined;
}

/** The user's answer to a match. Without one, only a sure match is updated. */
export type MatchChoice = 'update' | 'new';

/** A shorter number, such as an extension, identifies nobody. */
const MIN_PHONE_DIGITS = 6;

/** True if the card was made from this profile. A colleague's card with the company's address is not. */
export function ownCard(card: ContactDetails, profile: Profile): boolean {
  const name = nameKey(card);
  const myNames = [fold(profile.name), fold(profile.business)].filter(Boolean);
  if (low(card.email) && low(profile.email))
    return low(card.email) === low(profile.email) && (!name || !myNames.length || myNames.includes(name));
  if (!myNames.includes(name)) return false;
  const phone = digits(card.phone);
  return phone.length >= MIN_PHONE_DIGITS ? phone === digits(profile.phone) : !card.email && !phone;
}

export function matchContact(card: ContactDetails, { crew }: Pick<Database, 'crew'>): CrewMatch | undefined {
  const [name, email, phone] = [nameKey(card), low(card.email), digits(card.phone)];
  const sameName = (person: CrewPerson): boolean => !!name && fold(person.name) === name;
  const sameEmail = (person: CrewPerson): boolean => !!email && low(person.email) === email;
  const samePhone = (person: CrewPerson): boolean =>
    phone.length >= MIN_PHONE_DIGITS && digits(person.phone) === phone;
  const sameCard = (person: CrewPerson): boolean =>
    !!name &&
    fold(person.shared?.by) === name &&
    !differ(low(person.email), email) &&
    !differ(digits(person.phone), phone);

  const kinds: [test: (person: CrewPerson) => boolean, by: CrewMatch['by'], sure: boolean][] = [
    [person => sameEmail(person) && sameName(person), 'email', true],
    [sameCard, 'name', true],
    [sameEmail, 'email', false],
    [samePhone, 'phone', false],
    [sameName, 'name', false],
  ];
  for (const [test, by, sure] of kinds) {
    const person = crew.find(test);
    if (person) return { person, by, sure, card: !!person.shared };
  }
  return undefined;
}

/** The card's details replace the stored ones. Whatever the card lacks stays, as do the rate and the user's notes. */
export function buildContact(
  card: ContactDetails,
  data: Pick<Database, 'crew'>,
  as?: MatchChoice,
): ContactResult {
  const match = matchContact(card, data);
  const existing = (as ? as === 'update' : match?.sure) ? match?.person : undefined;
  const { name, business, title, phone, email, website } = card;
  const notes = existing?.notes ?? '';
  const now = Date.now();
  const person: CrewPerson = {
    ...(existing ?? { id: uid(), role: '', phone: '', email: '', link: '', rate: '', rateUnit: 'day' }),
    name: name || business || email || phone,
    ...(title && { role: title }),
    ...(phone && { phone }),
    ...(email && { email }),
    ...(website && { link: website }),
    notes: [notes, ...noteLines(card).filter(line => !notes.includes(line))].filter(Boolean).join('\n'),
    shared: { by: name || business, at: existing?.shared?.at || now },
    updatedAt: now,
  };
  return { person, existing, match };
}

/** A crew record has no field for a business or a home town. A card without a name is named after its business. */
export const noteLines = ({ name, business, location }: ContactDetails): string[] =>
  [name && business && `Business: ${business}`, location && `Based in: ${location}`].filter(Boolean);

const nameKey = ({ name, business }: ContactDetails): string => fold(name || business);

const differ = (a: string, b: string): boolean => !!a && !!b && a !== b;
