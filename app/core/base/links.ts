/** Builds links that leave the app. Untrusted text is encoded or refused here. */
import { GOOGLE_MAPS } from '../settings';
import { withLatinDigits } from './text';

/**
 * Encodes text for a URL. Use it in place of `encodeURIComponent`, which throws on a lone surrogate: that is left when text
 * is cut in the middle of an emoji.
 */
export const encode = (text: string): string => encodeURIComponent(text.replace(/\p{Cs}/gu, ''));

export const mapsUrl = (address: string): string =>
  `${GOOGLE_MAPS}/maps/search/?api=1&query=${encode(address)}`;

export const telUrl = (phone: string): string => `tel:${dialled(phone)}`;

/**
 * "+44 (0)20" has a zero that is only dialled without the country code. Italian numbers keep it. Phones can't dial Arabic
 * digits, or the full-width digits and plus sign of a Japanese keyboard.
 */
const dialled = (phone: string): string =>
  withLatinDigits(phone)
    .replaceAll('＋', '+')
    .replace(/^(\s*(?:\+|00)(?!39)[^(]*)\(0\)/, '$1')
    .replace(/[^\d+]/g, '');

/** Returns a typed address as an http or https URL, or "" if it isn't one. */
export function safeUrl(typed: string | null | undefined): string {
  const text = (typed ?? '').trim();
  if (!text) return '';
  const address = /^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`;
  return /^https?:/i.test(address) ? address : '';
}

/** Encodes one recipient, so that "?", "#", "&" or "," in it can't add a subject or another recipient. */
const recipient = (address: string): string => encode(address.trim()).replace(/%40/g, '@');

const query = (parts: Record<string, string | undefined>): string => {
  const set = Object.entries(parts).filter(([, value]) => value);
  return set.length ? `?${set.map(([key, value]) => `${key}=${encode(value ?? '')}`).join('&')}` : '';
};

/** Builds a mailto link for one or more recipients. All mail links go through this. */
export const mailUrl = (to: string | string[], parts: { subject?: string; body?: string } = {}): string =>
  `mailto:${[to].flat().filter(Boolean).map(recipient).join(',')}${query(parts)}`;

/** iOS expects the body after "&", other systems after "?". */
export const smsUrl = (phone: string, body = ''): string =>
  `sms:${dialled(phone)}${body && `?&body=${encode(body)}`}`;

/** Attributes for links to other sites: they open in a new tab, with no opener and no referrer. */
export const OUTSIDE_LINK = { target: '_blank', rel: 'noopener noreferrer' } as const;
