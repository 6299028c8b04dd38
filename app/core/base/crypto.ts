/**
 * AES-256-GCM through Web Crypto, with keys derived from a PIN, a passphrase or a biometric secret. Keys aren't
 * extractable, and the module keeps no state.
 */
import { fromB64, toB64 } from './base64';

type Bytes = Uint8Array<ArrayBuffer>;

/** An encrypted value as stored: the random IV, and the ciphertext with its tag, both in base64. */
export interface Encrypted {
  iv: string;
  ct: string;
}

/** The iteration count for new keys. Stored data records the count that it was made with. */
export const PBKDF2_ITERATIONS = 300_000;

const AES = { name: 'AES-GCM', length: 256 };
const USES: KeyUsage[] = ['encrypt', 'decrypt'];

const encoded = (data: string | Bytes): Bytes =>
  typeof data === 'string' ? new TextEncoder().encode(data) : data;

export const utf8 = (bytes: Bytes): string => new TextDecoder().decode(bytes);

export const bytes = (count: number): Bytes => crypto.getRandomValues(new Uint8Array(count));

export const sha256 = async (data: string | Bytes): Promise<Bytes> =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', encoded(data)));

// ---- Keys ----

/** The secret is Unicode-normalised first, so that it gives the same key however its accents were typed. */
export async function pbkdf2Key(
  secret: string,
  salt: Bytes,
  iterations = PBKDF2_ITERATIONS,
): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', encoded(secret.normalize('NFKC')), 'PBKDF2', false, [
    'deriveKey',
  ]);
  const how = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations };
  return crypto.subtle.deriveKey(how, material, AES, false, USES);
}

export async function hkdfKey(secret: Bytes, salt: Bytes, info: string): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveKey']);
  const how = { name: 'HKDF', hash: 'SHA-256', salt, info: encoded(info) };
  return crypto.subtle.deriveKey(how, material, AES, false, USES);
}

/** @param key 32 bytes */
export const importAesKey = (key: Bytes): Promise<CryptoKey> =>
  crypto.subtle.importKey('raw', key, AES, false, USES);

/** Generates a random key that can be stored in IndexedDB. */
export const generateDeviceKey = (): Promise<CryptoKey> => crypto.subtle.generateKey(AES, false, USES);

// ---- Boxes ----

export async function encrypt(key: CryptoKey, data: string | Bytes): Promise<Encrypted> {
  const iv = bytes(12);
  const sealed = await crypto.subtle.encrypt({ name: AES.name, iv }, key, encoded(data));
  return { iv: toB64(iv), ct: toB64(new Uint8Array(sealed)) };
}

/** Rejects if the key is wrong or the data was tampered with. */
export async function decrypt(key: CryptoKey, { iv, ct }: Encrypted): Promise<Bytes> {
  const how = { name: AES.name, iv: fromB64(iv) };
  return new Uint8Array(await crypto.subtle.decrypt(how, key, fromB64(ct)));
}

export const decryptText = async (key: CryptoKey, box: Encrypted): Promise<string> =>
  utf8(await decrypt(key, box));
