import { mailUrl } from '../../core/base/links';
import { SUPPORT } from '../../core/settings';
import { details } from './details';

export const NOTE =
  '-- The details below help us find the problem. Zarn filled them in; nothing from your bookings, crew, kit or notes is in them. --';

export const withDetailsNote = (info: string): string => `${NOTE}\n${info}\n`;

/** A link that opens an e-mail to the support address. Some mail apps cut off a long body, so the details come last. */
export const mailtoFor = (subject: string, ask: string, info = details()): string =>
  mailUrl(SUPPORT, { subject, body: `${ask}\n\n\n${withDetailsNote(info)}` });
