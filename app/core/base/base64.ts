/** Base64 encoding and decoding. */

/** Browsers limit the number of arguments in one call, so bytes are converted in slices. */
const SLICE = 32_768;

/** Newer browsers have native base64 methods, which are many times faster on large data such as the vault. */
type NativeEncoder = Uint8Array & { toBase64?: () => string };
type NativeDecoder = typeof Uint8Array & { fromBase64?: (text: string) => Uint8Array<ArrayBuffer> };

export function toB64(bytes: NativeEncoder): string {
  if (bytes.toBase64) return bytes.toBase64();
  let letters = '';
  for (let at = 0; at < bytes.length; at += SLICE)
    letters += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(letters);
}

/** Throws if the text isn't valid base64. */
export function fromB64(text: string): Uint8Array<ArrayBuffer> {
  const native = (Uint8Array as NativeDecoder).fromBase64?.(text);
  if (native) return native;
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at);
  return bytes;
}

/** Encodes as URL-safe base64, without padding. */
export const toB64url = (bytes: Uint8Array): string =>
  toB64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');

export const fromB64url = (text: string): Uint8Array<ArrayBuffer> =>
  fromB64(text.replaceAll('-', '+').replaceAll('_', '/'));
