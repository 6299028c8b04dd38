/** The container of Office's older formats, in which it also wraps a newer file that has a password. */
const SIGNATURE = [0xd0, 0xcf, 0x11, 0xe0];

export const isOldOffice = (bytes: Uint8Array): boolean =>
  SIGNATURE.every((byte, place) => bytes[place] === byte);

/** Office wraps a file that has a password in an old container, as a stream named "EncryptedPackage". */
export const hasPassword = (bytes: Uint8Array): boolean =>
  isOldOffice(bytes) && new TextDecoder('utf-16le').decode(bytes).includes('EncryptedPackage');
