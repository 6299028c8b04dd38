/*
 * Checks assertion verification against signatures that Node makes with fresh keys, and the DER
 * conversion against handwritten bytes.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { expect, test } from 'vitest';
import { derToRaw, ES256, RS256, verifyAssertion } from './signature';

/**
 * Copies first, because a small Node Buffer can be a view into a larger shared pool, and its
 * `.buffer` would include foreign bytes.
 */
const buffer = (bytes: Uint8Array): ArrayBuffer => Uint8Array.from(bytes).buffer;

test.each([
  ['ES256', ES256, generateKeyPairSync('ec', { namedCurve: 'P-256' })],
  ['RS256', RS256, generateKeyPairSync('rsa', { modulusLength: 2048 })],
])('an %s signature made by Node verifies, until a signed byte changes', async (_, alg, keys) => {
  const pub = keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  const [data, client] = [randomBytes(37), Buffer.from('{"challenge":"abc"}')];
  const signed = Buffer.concat([data, createHash('sha256').update(client).digest()]);
  const signature = buffer(sign('sha256', signed, keys.privateKey));
  const verify = (): Promise<boolean> =>
    verifyAssertion(
      { alg, pub },
      { response: { authenticatorData: buffer(data), clientDataJSON: buffer(client), signature } },
    );
  expect(await verify()).toBe(true);
  // Byte 32 follows the 32-byte hash of the relying party's id and holds the flags; 4 is the
  // user-verified bit.
  data[32]! ^= 4;
  expect(await verify()).toBe(false);
});

/**
 * R has its top bit set, so DER needs 33 bytes (0x21); S has only 31 (0x1f).
 */
const [R, S] = ['ff'.repeat(32), '11'.repeat(31)];

test.each([
  ['short lengths', `3044 022100${R} 021f${S}`],
  ['long-form lengths', `308145 02812100${R} 021f${S}`],
])('DER with %s gives r without its leading zero, and s padded', (_, der) => {
  const raw = derToRaw(Buffer.from(der.replaceAll(' ', ''), 'hex'));
  expect(Buffer.from(raw).toString('hex')).toBe(`${R}00${S}`);
});

// After the single integer the next tag reads as 0 instead of 0x02.
test('DER without a second integer is refused', () => {
  expect(() => derToRaw(Buffer.from('3003020101', 'hex'))).toThrow('bad signature');
});
