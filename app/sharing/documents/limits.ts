/** Size limits of shared links. They are far above real use, and bound what a crafted link can add to a device. */

/** Characters of a pasted or opened link, not counting white space. */
export const LINK_MAX = 400_000;
/** Bytes of JSON once unpacked. */
export { MAX_LINK_BYTES as JSON_MAX } from '../../formats/packed-link';

/** Items in one equipment list. */
export const GEAR_MAX = 2000;
/** Kit entries (an item and its units) over all kits of one equipment list. */
export const PLACES_MAX = 5000;
/** Strips over all days of one shoot. */
export const STRIPS_MAX = 2500;
/** Different cast names in one shoot. */
export const CAST_MAX = 1000;

/** A longer link gets no QR code. */
export const QR_MAX = 2800;
/** The longest link that the app's own scanner reads reliably from a hand-held screen. */
export const QR_OWN = 1600;
/** The code of a longer link is shown larger, so that a screen can still draw its modules sharply. */
export const QR_LARGE = 800;

export const qrCaution = (link: string): string =>
  link.length > QR_OWN
    ? 'This is a long code. A phone’s camera may read it; the scanner inside Zarn may not. If it will not scan, send the link instead.'
    : '';
