/** The reasons why a shared link can't be read. Callers show the message as it is and branch on the code. */
import { SITE } from '../../core/settings';

const SITE_NAME = SITE.replace(/^https?:\/\/|\/$/g, '');

/**
 * The keys are the error codes: SharedErrorCode is derived from them, so a new key is at once a
 * valid code. The link reader passes on the codes of LinkError, so those need an entry here too.
 */
const MESSAGES = {
  none: `That does not look like a Zarn link. A shared link starts with ${SITE_NAME} and has a long run of letters after a # sign: copy all of it.`,
  scan: 'That QR code is not a Zarn link. On their Me page the code has to be set to Contact card. A booking’s code is under Share with crew, and an equipment list’s is under Share… on Equipment.',
  big: 'This link holds far more than a shared booking, contact or equipment list would, so Zarn has not opened it.',
  damaged:
    'This link is incomplete or damaged: part of it may have been cut off when it was copied. Ask for a fresh one.',
  kind: 'This link carries something this version of Zarn does not know. It may come from a newer version: update Zarn and try again.',
  doc: 'This is a quote or invoice link. It opens as a page to read; there is nothing in it to add to Zarn.',
  old: 'This browser is too old to open Zarn links. Update it, or open the link in another browser or on another device.',
};

type SharedErrorCode = keyof typeof MESSAGES;

/**
 * The code picks the message, so the two can't disagree.
 */
export class SharedError extends Error {
  constructor(readonly code: SharedErrorCode) {
    super(MESSAGES[code]);
  }
}
