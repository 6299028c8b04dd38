/**
 * Merges the producer and the client's contacts into a booking's contacts. A link gives them no ids, so they are matched
 * by name.
 */
import type { Booking, BookingShared, Stakeholder } from '../../core/store/model';
import type { CrewDocument } from '../documents/crew';
import type { Producer } from '../documents/sender';
import { follow, low, pairUp, RENAMED_PERSON_KEYS } from './compare';

/** A contact as a link names it. */
export type SentContact = Required<Omit<Stakeholder, 'id'>>;

interface MergedContacts {
  stakeholders: Stakeholder[];
  /** The contacts that this link puts on the booking, the producer first. */
  people: SentContact[];
  mark: Required<Pick<BookingShared, 'contacts' | 'producer' | 'sentContacts'>>;
}

export function mergeContacts(
  { contacts }: CrewDocument,
  sender: Producer,
  booking: Booking | undefined,
): MergedContacts {
  const current = booking?.stakeholders ?? [];
  const stored = new Map(current.map(contact => [low(contact.name), contact]));
  const earlierNames = new Set(booking?.shared?.contacts);
  const earlierProducer = producerName(booking?.shared);
  const own = current.filter(({ name }) => low(name) && !earlierNames.has(low(name)));
  const sentBefore = new Map(booking?.shared?.sentContacts?.map(contact => [low(contact.name), contact]));
  // A contact that the user renamed is their own from then on. The link's must not come in again beside it.
  const missing = [...sentBefore].filter(([key]) => !stored.has(key)).map(([, contact]) => contact);
  const renamed = pairUp<Stakeholder, Stakeholder>(missing, own, RENAMED_PERSON_KEYS);
  const byHand = new Set([...own, ...renamed.keys()].map(({ name }) => low(name)));

  const producer = producerContact(sender);
  const brought = contacts
    .filter(({ name }) => name)
    .map(({ name, role, phone, email }) => ({ name, role, phone, email }));
  const sent = [...(producer ? [producer] : []), ...brought];
  const people = sent
    .filter(({ name }) => !byHand.has(low(name)))
    .map(contact => {
      const [before, mine] = [sentBefore, stored].map(known => known.get(low(contact.name)));
      if (!mine) return contact;
      const value = (field: 'role' | 'phone' | 'email'): string =>
        follow(contact[field], before?.[field], mine[field]);
      return { name: contact.name, role: value('role'), phone: value('phone'), email: value('email') };
    });
  const names = people.map(({ name }) => low(name));

  // A link replaces the earlier producer only if it names one, and the earlier contacts only if it brings some.
  const replaced = [...earlierNames].filter(name => (name === earlierProducer ? producer : brought.length));
  const gone = new Set([...names, ...replaced]);
  return {
    stakeholders: [...people, ...current.filter(({ name }) => !low(name) || !gone.has(low(name)))],
    people,
    mark: {
      contacts: [...new Set([...names, ...[...earlierNames].filter(name => !gone.has(name))])],
      sentContacts: [
        ...new Map([...sentBefore, ...sent.map(contact => [low(contact.name), contact] as const)]).values(),
      ],
      producer: producer
        ? { name: sender.name, business: sender.business }
        : (booking?.shared?.producer ?? null),
    },
  };
}

/**
 * Returns the contacts that represent the producer who shared the booking. There can be several: a link may repeat the
 * producer's name among its contacts, and invoices then go to both. Older bookings have no `shared.producer`, so their
 * contacts are matched by role.
 */
export function producersAmongContacts({ shared, stakeholders = [] }: Booking): Stakeholder[] {
  const name = producerName(shared);
  return stakeholders.filter(contact =>
    name
      ? low(contact.name) === name
      : shared?.contacts?.includes(low(contact.name)) && /^Producer( · |$)/.test(contact.role ?? ''),
  );
}

const producerName = (mark: BookingShared | undefined): string =>
  low(mark?.producer?.name || mark?.producer?.business);

function producerContact({ name, business, phone, email }: Producer): SentContact | undefined {
  if (!name && !business) return undefined;
  return {
    name: name || business,
    role: name && business ? `Producer · ${business}` : 'Producer',
    phone,
    email,
  };
}
