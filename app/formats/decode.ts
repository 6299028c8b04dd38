/**
 * Text from a file whose encoding nobody wrote down: UTF-16 where it says so at its start, else UTF-8, else the
 * Windows-1252 that Excel on Windows writes unless told otherwise. A byte-order mark is no part of the text.
 */
export function decode(bytes: Uint8Array): string {
  const utf16 = utf16Of(bytes);
  if (utf16) return new TextDecoder(utf16).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // Some program cut its fields at a number of bytes, and left half a letter here and there.
    const damaged = new TextDecoder().decode(bytes);
    return isMostlyWhole(damaged) ? damaged : new TextDecoder('windows-1252').decode(bytes);
  }
}

/** Whether more letters outside ASCII were read than lost. Read as UTF-8, Windows-1252 loses nearly all of them. */
function isMostlyWhole(text: string): boolean {
  let more = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code > 0x7f) more += code === 0xfffd ? -1 : 1;
  }
  return more > 0;
}

/** Whether the beginning holds what no text does. UTF-16 is full of zeros, but says so. */
export function isBinary(bytes: Uint8Array): boolean {
  if (utf16Of(bytes)) return false;
  const start = bytes.subarray(0, 8192);
  if (start.includes(0)) return true;
  const controls = start.filter(byte => byte < 9 || (byte > 13 && byte < 32 && byte !== 27));
  return controls.length > start.length / 50;
}

function utf16Of(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  return bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : '';
}
