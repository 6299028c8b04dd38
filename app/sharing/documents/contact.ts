/** The contact card document, and the same details as a vCard. */
import { safeUrl } from '../../core/base/links';
import { icsText } from '../../core/base/text';
import { SharedError } from './errors';
import { head, line, mail, site, type SentFields, type DocumentHead } from './rules';

export const CONTACT_FIELDS = ['name', 'title', 'business', 'phone', 'email', 'website', 'location'] as const;

export type ContactDetails = Record<(typeof CONTACT_FIELDS)[number], string>;

export interface ContactDocument extends DocumentHead<'contact'>, ContactDetails {}

/** The document as written into a link. Empty details are left out. */
export type SentContact = Pick<ContactDocument, 'v' | 'kind'> & Partial<ContactDetails>;

/** Throws "damaged" if the card has no name, business, phone or e-mail address. */
export function cleanContact(sent: SentFields): ContactDocument {
  const card = {
    ...head('contact', sent),
    name: line(sent.name),
    title: line(sent.title),
    business: line(sent.business),
    phone: line(sent.phone, 60),
    email: mail(sent.email),
    website: site(sent.website),
    location: line(sent.location),
  };
  if (!(card.name || card.business || card.phone || card.email)) throw new SharedError('damaged');
  return card;
}

/** Returns vCard 3.0 text (RFC 2426). Long lines aren't folded. */
export function vcard({ name, title, business, phone, email, website, location }: ContactDetails): string {
  const [given = '', ...family] = name.trim().split(/\s+/);
  // oxlint-disable-next-line no-control-regex -- a URL isn't escaped, so a line break in it would start a new property
  const url = safeUrl(website).replace(/[\0- ]/g, '');
  return [
    'BEGIN:VCARD',
    'VERSION:3.0',
    `N:${escape(family.join(' '))};${escape(given)};;;`,
    `FN:${escape(name)}`,
    business && `ORG:${escape(business)}`,
    title && `TITLE:${escape(title)}`,
    phone && `TEL;TYPE=CELL:${escape(phone)}`,
    email && `EMAIL:${escape(email)}`,
    url && `URL:${url}`,
    location && `ADR;TYPE=WORK:;;${escape(location)};;;;`,
    'END:VCARD',
  ]
    .filter(Boolean)
    .join('\r\n');
}

/** Returns the vCard as a file, named after the person unless another name is given. */
export function vcardFile(details: ContactDetails, name = details.name): File {
  const stem = Array.from(name.replace(/[^\p{L}\p{M}\p{N}]+/gu, '_'))
    .slice(0, 40)
    .join('');
  return new File([vcard(details)], `${stem || 'contact'}.vcf`, { type: 'text/vcard' });
}

/** vCard escapes text as iCalendar does. Some readers take a lone CR for the end of a line. */
const escape = (value: string): string => icsText(value.replace(/\r(?!\n)/g, '\n'));
