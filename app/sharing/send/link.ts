import { siteBase } from '../../core/base/site-base';
import { reason } from '../../core/base/text';
import { toast } from '../../core/ui/messages';
import { pack } from '../../formats/packed-link';
import type { SentContact } from '../documents/contact';
import type { SentCrew } from '../documents/crew';
import type { SentGear } from '../documents/gear';
import { JSON_MAX, LINK_MAX } from '../documents/limits';
import { PUBLIC_PAGES } from '../documents/read';

export class LinkTooLongError extends Error {}

/**
 * Returns the address of the document's public page, with the document in its fragment.
 * @param advice how to make the document smaller
 * @throws LinkTooLongError if the recipient's app would refuse the link for its size
 */
export async function linkTo(doc: SentCrew | SentContact | SentGear, advice: string): Promise<string> {
  const link = `${siteBase()}${PUBLIC_PAGES[doc.kind]}#${await pack(doc)}`;
  if (link.length > LINK_MAX || new Blob([JSON.stringify(doc)]).size > JSON_MAX)
    throw new LinkTooLongError(`This is more than one link carries. ${advice}`);
  return link;
}

export const reportLinkFailure = (error: unknown): void => toast(`Could not make the link: ${reason(error)}`);

/** Drops empty fields, which keeps a link short enough for a QR code. */
export const withoutEmpty = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value != null && value !== ''),
  ) as Partial<T>;
