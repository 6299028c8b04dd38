/** Bytes as text, for records, links and the phone's shell. */

/** A browser takes only so many arguments in one call. */
const SLICE = 32_768;

export function toB64(bytes: Uint8Array): string {
  let letters = '';
  for (let at = 0; at < bytes.length; at += SLICE)
    letters += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(letters);
}

/** Fails on a letter that is not of base64. */
export function fromB64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at);
  return bytes;
}

/** The form that can stand in an address: without padding. */
export const toB64url = (bytes: Uint8Array): string =>
  toB64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');

export const fromB64url = (text: string): Uint8Array<ArrayBuffer> =>
  fromB64(text.replaceAll('-', '+').replaceAll('_', '/'));
