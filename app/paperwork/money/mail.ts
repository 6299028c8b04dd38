/** The e-mails that send a quote or invoice, and that remind a client of an open invoice. */
import { fmtDate, todayISO } from '../../core/base/dates';
import type { Booking, Stakeholder } from '../../core/store/model';
import { copyText } from '../../core/ui/copy-text';
import { calc, isVoid } from '../document/calc';
import { docTitle } from '../document/content';
import { KINDS, type MoneyKind, type Snapshot } from '../document/snapshot';
import { docText } from '../document/text';
import { fittedMailUrl } from '../mail-link';
import { billTo, snapshot } from './client-copy';
import { fmtMoney } from './figures';

interface Mail {
  href: string;
  /** The whole body, if it is too long for `href`. Pass the mail to `copyIfLong` when it is opened. */
  longBody?: string;
}

interface Message {
  subject: string;
  body: string;
}

export const addressesOf = (contacts: readonly Stakeholder[]): string[] =>
  contacts.flatMap(({ email }) => email?.trim() || []);

/** The document's text alone, for as long as there is no client link. */
export function plainMail(booking: Booking, kind: MoneyKind): Mail {
  const doc = snapshot(booking, kind);
  return mail(booking, { subject: docTitle(doc), body: docText(doc) });
}

export function mailtoFor(
  booking: Booking,
  kind: MoneyKind,
  link: string,
  mode: 'send' | 'remind' = 'send',
): Mail {
  const write = mode === 'send' ? coverNote : reminder;
  return mail(booking, write(snapshot(booking, kind), link));
}

export function copyIfLong({ longBody }: Mail): void {
  if (longBody)
    void copyText(
      longBody,
      'The message is long, so it was copied: paste it into the email',
      'Copy the link under Link for the client, then paste it into the email',
    );
}

function mail(booking: Booking, { subject, body }: Message): Mail {
  const { href, shortened } = fittedMailUrl(addressesOf(billTo(booking).contacts), {
    subject,
    body,
    shortBody: 'The message is copied: paste it here.\n\n',
  });
  return shortened ? { href, longBody: body } : { href };
}

function coverNote(doc: Snapshot, link: string): Message {
  const { kind, number = '', title = '' } = doc;
  const { total, paid, balance } = calc(doc);
  const { dateKey, dateLabel } = KINDS[kind];
  const isInvoice = kind === 'invoice';
  const balanceDue = isInvoice && paid > 0 ? ` (balance due ${fmtMoney(balance)})` : '';
  const deadline = doc[dateKey] ? `, ${dateLabel.toLowerCase()} ${fmtDate(doc[dateKey])}` : '';
  return {
    subject: docTitle(doc),
    body: [
      'Hi,',
      isVoid(doc)
        ? `Invoice ${number} for ${title} is void. There is nothing to pay.`
        : `Here is ${kind} ${number} for ${title}: ${fmtMoney(total)}${balanceDue}${deadline}.`,
      `${isInvoice && balance > 0 ? 'View it and pay here:' : 'View it here:'}\n${link}`,
      docText(doc),
      `Thanks,\n${signature(doc)}`,
    ].join('\n\n'),
  };
}

function reminder(doc: Snapshot, link: string): Message {
  const { number = '', title = '', due } = doc;
  const { total, balance } = calc(doc);
  const when = due ? `${due < todayISO() ? 'was due on' : 'is due on'} ${fmtDate(due)}` : 'is due';
  return {
    subject: `Reminder: invoice ${number} — ${fmtMoney(balance)} due ${fmtDate(due)}`.trim(),
    body: [
      'Hi,',
      `A quick reminder that invoice ${number} for ${title} (${fmtMoney(total)}) ${when}. The balance of ${fmtMoney(balance)} is still open.`,
      `View it and pay here:\n${link}`,
      `Thank you,\n${signature(doc)}`,
    ].join('\n\n'),
  };
}

const signature = ({ payee }: Snapshot): string => payee || 'Zarn';
