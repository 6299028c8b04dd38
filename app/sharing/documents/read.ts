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
export const PUBLIC_PAGES: Readonly<Record<SharedDocument['kind'], string>> = {
  crew: 'crew.html',
  contact: 'shared.html',
  gear: 'shared.html',
};

interface ReadOptions {
  /** True if the text came from a QR code, which changes the advice when it isn't a link. */
  scanned?: boolean;
}

/** What follows the packed part, such as "&utm_source=…" or a closing bracket, was added on the way. */
const PACKED = /(?:^|#)\s*(?:add=\s*)?([01]\s*\.[\w\s-]+)/g;

/** How often a link is read again with fewer of the words that follow it. */
const SHORTER = 12;

/** Reads a whole link, a fragment or the packed text alone. Throws only `SharedError`. */
export async function readShared(
  text: string | null | undefined,
  options?: ReadOptions,
): Promise<SharedDocument> {
  const sent = await unpackFirst(packedIn(text, options));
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

/** Returns the content of the first of these texts that can be unpacked. */
async function unpackFirst(readings: string[]): Promise<unknown> {
  for (const packed of readings)
    try {
      return await unpack(packed, { max: JSON_MAX });
    } catch (error) {
      if (error instanceof LinkError && error.code) throw new SharedError(error.code);
    }
  throw new SharedError('damaged');
}

/**
 * Returns the packed part of the last link in a text. Mail apps wrap long links, so white space in it doesn't count. But the
 * words after it can be the sender's ("…#1.abc Thanks"), so shorter readings follow. Throws `SharedError` if there is none.
 */
function packedIn(text: string | null | undefined, { scanned = false }: ReadOptions = {}): string[] {
  // Mail programs wrap a long link over several lines, but never put an empty line into it.
  const paragraphs = (text ?? '').split(/\n\s*\n/).map(lines => lines.trim());
  if (paragraphs.join('').replace(/\s+/g, '').length > LINK_MAX) throw new SharedError('big');
  const [, packed] = paragraphs.flatMap(link => [...link.matchAll(PACKED)]).at(-1) ?? [];
  if (!packed) throw new SharedError(scanned ? 'scan' : 'none');
  const words = packed.trim().split(/\s+/);
  const lengths = [words.length, 1, ...words.map((_, dropped) => words.length - dropped)];
  return [...new Set(lengths)].slice(0, SHORTER).map(length => words.slice(0, length).join(''));
}

/** Returns the address that opens the app and offers to add the link's content. */
export const addHref = (link: string): string => `index.html#add=${packedIn(link)[0] ?? ''}`;
