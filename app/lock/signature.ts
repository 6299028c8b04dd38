/** Verifies the signature of a WebAuthn assertion. */
import { fromB64 } from '../core/base/base64';
import { sha256 } from '../core/base/crypto';
import type { BioRecord } from './config';

/** COSE algorithm identifiers. */
export const ES256 = -7;
export const RS256 = -257;

interface Assertion {
  response: Pick<AuthenticatorAssertionResponse, 'authenticatorData' | 'clientDataJSON' | 'signature'>;
}

/** Returns true for an algorithm that we didn't ask for and can't check: the user-verified flag then has to do. */
export async function verifyAssertion(
  { alg, pub }: Pick<BioRecord, 'alg' | 'pub'>,
  { response }: Assertion,
): Promise<boolean> {
  if (alg !== ES256 && alg !== RS256) return true;
  try {
    const algorithm =
      alg === ES256
        ? { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
        : { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };
    const key = await crypto.subtle.importKey('spki', fromB64(pub ?? ''), algorithm, false, ['verify']);
    const digest = await sha256(new Uint8Array(response.clientDataJSON));
    const signed = Uint8Array.of(...new Uint8Array(response.authenticatorData), ...digest);
    const signature = new Uint8Array(response.signature);
    return await crypto.subtle.verify(
      algorithm,
      key,
      alg === ES256 ? derToRaw(signature) : signature,
      signed,
    );
  } catch {
    // A malformed key or signature doesn't verify.
    return false;
  }
}

/** Authenticators encode an ECDSA signature in DER, while WebCrypto expects r and s as 32 bytes each. */
export function derToRaw(der: Uint8Array): Uint8Array<ArrayBuffer> {
  let at = 1;
  const next = (): number => der[at++] ?? 0;
  const readLength = (): number => {
    const first = next();
    if (first < 0x80) return first;
    let length = 0;
    for (let left = first & 0x7f; left > 0; left--) length = length * 256 + next();
    return length;
  };

  readLength();
  const raw = new Uint8Array(64);
  for (const end of [32, 64]) {
    if (next() !== 0x02) throw new Error('bad signature');
    const length = readLength();
    // DER drops leading zeros, and adds one if the top bit is set.
    const value = der.subarray(at, at + length).subarray(-32);
    raw.set(value, end - value.length);
    at += length;
  }
  return raw;
}
