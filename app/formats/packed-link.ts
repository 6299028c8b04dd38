/**
 * Packs a JSON value into URL-safe text for the fragment of a link, which browsers never send to a server.
 * The text is "1." plus base64url of raw DEFLATE, or "0." plus base64url of the plain JSON.
 */
import { fromB64url, toB64url } from '../core/base/base64';
import { canInflate, deflate, inflate } from '../core/base/inflate';
import { parseUntrusted } from '../core/base/json';

/** The size limit for links made by other people, in unpacked bytes. */
export const MAX_LINK_BYTES = 3_000_000;

/** A failure whose message is written for the user. Any other error from `unpack` comes from the platform. */
export class LinkError extends Error {
  constructor(
    message: string,
    /** "old": this browser can't decompress. "big": the link is over the size limit. */
    readonly code?: 'old' | 'big',
  ) {
    super(message);
  }
}

export const linkTooBig = (): LinkError => new LinkError('This link holds too much to open.', 'big');

export async function pack(value: object): Promise<string> {
  const json = new TextEncoder().encode(JSON.stringify(value));
  try {
    return `1.${toB64url(await deflate(json))}`;
  } catch {
    // Safari before 16.4 can't compress. The link is longer, but opens everywhere.
    return `0.${toB64url(json)}`;
  }
}

/**
 * Returns the parsed JSON value, unchecked.
 * @param text the packed text, with or without a leading "#". Whatever a mail program appended to it is ignored.
 * @param max the most unpacked bytes to accept, enforced while decompressing; 0 for no limit
 */
export async function unpack(text: string | null | undefined, { max = 0 } = {}): Promise<unknown> {
  const [, mark, body] = /^#?([^.]*)\.([\w-]*)/.exec(text ?? '') ?? [];
  if (!body) throw new LinkError('This link does not contain a document.');
  const packed = fromB64url(body);
  const limit = max || Infinity;
  if (mark === '1' && !canInflate())
    throw new LinkError(
      'This browser is too old to open this link. Update it, or open the link in another browser or on another device.',
      'old',
    );
  const json = mark === '1' ? (await inflate(packed, limit)).bytes : packed;
  if (!json || json.length > limit) throw linkTooBig();
  return parseUntrusted(new TextDecoder().decode(json));
}
