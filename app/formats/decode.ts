/**
 * Text from a file whose encoding nobody wrote down: UTF-16 where it says so at its start, else UTF-8, else the
 * Windows-1252 that Excel on Windows writes unless told otherwise. A byte-order mark is no part of the text.
 */
export function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes); // bytes that UTF-8 can't hold
  }
}
