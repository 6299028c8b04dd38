/**
 * The only way to read a shared link. Anyone can make or alter one, so callers never see the unpacked value: they get a
 * new object that holds only known fields, each with its type and length checked.
 *
 * The public pages load this folder, so nothing in it may import the store or the UI kit.
 */
import { isObject } from '../../core/base/value';
import { LinkError, unpack } from '../../formats/packed-link';
import { cleanContact, type ContactDocument } from './contact';
import { cleanCrew, type CrewDocument } from './crew';
import { SharedError } from './errors';
import { cleanGear, type GearDocument } from './gear';
import { JSON_MAX, LINK_MAX } from './limits';
import { asText } from './rules';

export type SharedDocument = CrewDocument | ContactDocument | GearDocument;

/** The public page that shows each kind of document. */
export const PAGE_OF: Readonly<Record<SharedDocument['kind'], string>> = {
  crew: 'crew.html',
  contact: 'shared.html',
  gear: 'shared.html',
};

interface ReadOptions {
  /** True if the text came from a QR code, which changes the advice when it isn't a link. */
  scanned?: boolean;
}

/** What follows the packed part, such as "&utm_source=…" or a closing bracket, was added on the way. */
const PACKED = /(?:^|#)(?:add=)?([01]\.[\w-]+)/g;

/** Reads a whole link, a fragment or the packed text alone. Throws only `SharedError`. */
export async function readShared(
  text: string | null | undefined,
  options?: ReadOptions,
): Promise<SharedDocument> {
  const sent = await unpack(packedOf(text, options), { max: JSON_MAX }).catch((error: unknown) => {
    throw new SharedError((error instanceof LinkError && error.code) || 'damaged');
  });
  if (!isObject(sent)) throw new SharedError('damaged');
  switch (asText(sent.kind)) {
    case 'crew':
      return cleanCrew(sent);
    case 'contact':
      return cleanContact(sent);
    case 'gear':
      return cleanGear(sent);
    case 'quote':
    case 'invoice':
      throw new SharedError('doc');
    case '':
      throw new SharedError('damaged');
    default:
      throw new SharedError('kind');
  }
}

/** Returns the packed part of the last link in a text. Throws `SharedError` if there is none. */
export function packedOf(text: string | null | undefined, { scanned = false }: ReadOptions = {}): string {
  // Mail apps wrap long links. An empty line ends one.
  const paragraphs = (text ?? '').split(/\n\s*\n/).map(lines => lines.replace(/\s+/g, ''));
  if (paragraphs.join('').length > LINK_MAX) throw new SharedError('big');
  const [, packed] = paragraphs.flatMap(link => [...link.matchAll(PACKED)]).at(-1) ?? [];
  if (!packed) throw new SharedError(scanned ? 'scan' : 'none');
  return packed;
}

/** Returns the address that opens the app and offers to add the link's content. */
export const addHref = (link: string): string => `index.html#add=${packedOf(link)}`;
