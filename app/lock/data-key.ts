/** The key that encrypts the vault. It is held in memory from the first unlock until the page reloads. */
import { importAesKey } from '../core/base/crypto';

let key: CryptoKey | null = null;
let raw: Uint8Array<ArrayBuffer> | null = null;

export const dataKey = (): CryptoKey | null => key;

/** The key's bytes, which are needed to wrap it for a new PIN or biometric. */
export const rawDataKey = (): Uint8Array<ArrayBuffer> | null => raw;

export async function adopt(bytes: Uint8Array<ArrayBuffer>): Promise<void> {
  key = await importAesKey(bytes);
  raw = bytes;
}

export function dropDataKey(): void {
  key = raw = null;
}
