/** Builds links that leave the app. Untrusted text is encoded or refused here. */
import { APPLE_MAPS, GEOCODER, GOOGLE_MAPS, SITE } from '../settings';

/** `encodeURIComponent` throws on a lone surrogate, which is left when text is cut in the middle of an emoji. */
const encode = (text: string): string => encodeURIComponent(text.replace(/\p{Cs}/gu, ''));

export const mapsUrl = (address: string): string =>
  `${GOOGLE_MAPS}/maps/search/?api=1&query=${encode(address)}`;

export const directionsUrl = (address: string): string =>
  `${GOOGLE_MAPS}/maps/dir/?api=1&destination=${encode(address)}`;

/** @param at "latitude,longitude", or '' */
export const appleMapsUrl = (name: string, at: string, address: string): string =>
  `${APPLE_MAPS}/?q=${encode(name)}&ll=${at}&address=${encode(address)}`;

/** The request that finds an address's coordinates. */
export const geocoderUrl = (address: string): string =>
  `${GEOCODER}/search?format=json&limit=1&q=${encode(address)}`;

export const telUrl = (phone: string): string => `tel:${phone.replace(/[^\d+]/g, '')}`;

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
export const mailUrl = (
  to: string | string[],
  parts: { subject?: string; body?: string; bcc?: string } = {},
): string => `mailto:${[to].flat().filter(Boolean).map(recipient).join(',')}${query(parts)}`;

/** iOS expects the body after "&", other systems after "?". */
export const smsUrl = (phone: string, body = ''): string =>
  `sms:${phone.replace(/[^\d+]/g, '')}${body && `?&body=${encode(body)}`}`;

/** Attributes for links to other sites: they open in a new tab, with no opener and no referrer. */
export const OUTSIDE = { target: '_blank', rel: 'noopener noreferrer' } as const;

/**
 * The base address of shared links, ending in "/". On the web it is this copy's own folder. The shells serve the app
 * from addresses that a recipient can't reach, so they use the public site.
 */
export const siteBase = (): string =>
  'zarnDesktop' in globalThis || !/^https?:$/.test(location.protocol)
    ? SITE
    : new URL('./', location.href).href;
