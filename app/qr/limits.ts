/** How long a link may be for a QR code, in characters of the whole address. */

/** A longer link gets no QR code. */
export const QR_MAX = 2800;
/** The longest link that the app's own scanner reads reliably from a hand-held screen. */
const QR_OWN = 1600;
/** The code of a longer link is shown larger, so that a screen can still draw its modules sharply. */
export const QR_LARGE = 800;

export const qrCaution = (link: string): string =>
  link.length > QR_OWN
    ? 'This is a long code. A phone’s camera may read it; the scanner inside Zarn may not. If it will not scan, send the link instead.'
    : '';
