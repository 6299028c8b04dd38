/** Who a quote or invoice is addressed to, and the self-contained copy of it that the client sees. */
import { fmtLong } from '../../core/base/dates';
import { joinWithDots } from '../../core/base/text';
import { db } from '../../core/store/database';
import type { Booking, BookingShared, Stakeholder } from '../../core/store/model';
import { currency, endOf } from '../../core/store/queries';
import type { MoneyKind, Snapshot } from '../document/snapshot';
import { billing, paymentCurrency, payMethods } from './billing';
import { methodLabel } from './payment-methods';
import { isStandardTerms } from './terms';

interface Recipient {
  /** The name that the document is headed to. "—" if there is none. */
  head: string;
  contacts: readonly Stakeholder[];
}

/** The heading of a document that has no addressee. */
export const NO_ADDRESSEE = '—';
const MAX_CONTACT_LINES = 3;

/** On a booking that came by a shared link the user works for its sender, so the sender's own client is not billed. */
export function billTo({ client = '', stakeholders: all = [], shared }: Booking): Recipient {
  if (!shared?.ref) return { head: client || firstName(all) || NO_ADDRESSEE, contacts: all };
  const brought = new Set(shared.contacts);
  const isBrought = ({ name }: Stakeholder): boolean => brought.has(folded(name));
  const producer = producerOf(shared, all.filter(isBrought));
  const contacts = all.filter(
    contact => !isBrought(contact) || (!!producer.name && folded(contact.name) === folded(producer.name)),
  );
  const clientInLink = shared.sent ? shared.sent.client : client;
  const ownClient = client === clientInLink ? '' : client;
  return {
    head: ownClient || producer.business || producer.name || firstName(contacts) || NO_ADDRESSEE,
    contacts,
  };
}

/** The name shown beside a document in lists. */
export function billedName(booking: Booking): string {
  if (!booking.shared?.ref) return booking.client ?? '';
  const { head } = billTo(booking);
  return head === NO_ADDRESSEE ? '' : head;
}

/** Copies field by field, so that ids, line sources, payment notes and timestamps never reach the client. */
export function snapshot(booking: Booking, kind: MoneyKind): Snapshot {
  const doc = booking[kind] ?? {};
  const settings = billing();
  const { business, name, phone, email, website, location } = db.profile;
  const { head, contacts } = billTo(booking);
  // Notes that the user wrote on a void invoice stay, such as the number that replaces it.
  const withoutTerms = doc.status === 'Void' && (doc.notes === settings.terms || isStandardTerms(doc.notes));
  return withoutMissing({
    v: 2,
    calc: Number(doc.calc) ? doc.calc : undefined,
    kind,
    number: doc.number,
    date: doc.date,
    ...(kind === 'invoice' ? { due: doc.due } : { until: doc.until }),
    status: doc.status,
    title: booking.title,
    when: shootDates(booking, fmtLong),
    from: [business, name, phone, email, website, location].filter(Boolean),
    to: [
      head,
      ...contacts
        .filter(contact => contact.name)
        .slice(0, MAX_CONTACT_LINES)
        .map(contact => joinWithDots(contact.name, contact.role, contact.email || contact.phone)),
    ],
    lines: (doc.lines ?? []).map(({ desc, qty, unit, price }) => withoutMissing({ desc, qty, unit, price })),
    taxLabel: doc.taxLabel || settings.taxLabel,
    taxRate: doc.taxRate,
    deposit: doc.deposit,
    notes: withoutTerms ? '' : doc.notes,
    payments: (doc.payments ?? []).map(({ date, amount, method }) =>
      withoutMissing({ date, amount, method: methodLabel(method) }),
    ),
    currency: currency(),
    code: paymentCurrency(),
    payee: business || name || '',
    email: email || '',
    pay:
      kind === 'invoice'
        ? { methods: payMethods().map(({ id, ...method }) => method), payment: settings.payment }
        : {},
  });
}

export function shootDates(booking: Booking, format: (day: string) => string): string {
  const lastDay = endOf(booking);
  return format(booking.date) + (lastDay > booking.date ? ` → ${format(lastDay)}` : '');
}

/** Older bookings have neither `producer` nor `sent`. Their producer is the contact with the role "Producer · Business". */
function producerOf(
  { producer, sent }: BookingShared,
  brought: Stakeholder[],
): NonNullable<BookingShared['producer']> {
  if (producer || sent) return producer ?? {};
  const contact = brought.find(({ name, role = '' }) => name && /^Producer($| · )/.test(role));
  return { name: contact?.name, business: contact?.role?.split(' · ')[1] };
}

const firstName = (contacts: readonly Stakeholder[]): string | undefined =>
  contacts.find(({ name }) => name)?.name;

const folded = (name = ''): string => name.trim().toLowerCase();

const withoutMissing = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value != null)) as T;
