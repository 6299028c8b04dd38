/**
 * Decodes a file of unknown encoding: as UTF-16 if it starts with that byte-order mark, else as UTF-8 if valid, else as
 * Windows-1252, which is Excel's default on Windows. The byte-order mark is removed.
 */
export function decode(bytes: Uint8Array): string {
  const utf16 = utf16Of(bytes);
  if (utf16) return new TextDecoder(utf16).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // The file may still be UTF-8: some programs truncate fields by bytes, which splits multi-byte characters.
    const damaged = new TextDecoder().decode(bytes);
    return isMostlyWhole(damaged) ? damaged : new TextDecoder('windows-1252').decode(bytes);
  }
}

/**
 * Whether UTF-8 decoding produced more valid non-ASCII characters than replacement characters. For a Windows-1252 file,
 * nearly all of them are replacement characters.
 */
function isMostlyWhole(text: string): boolean {
  let more = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code > 0x7f) more += code === 0xfffd ? -1 : 1;
  }
  return more > 0;
}

/** Whether the file starts with NUL bytes or many control characters. UTF-16 text contains NULs, so it is exempt. */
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
