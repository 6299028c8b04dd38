/** These tests compare with Node's `crypto`, an independent implementation. */
import { createCipheriv, createDecipheriv, createHash, hkdfSync, pbkdf2Sync } from 'node:crypto';
import { expect, test } from 'vitest';
import { fromB64, fromB64url, toB64, toB64url } from './base64';
import {
  bytes,
  decrypt,
  decryptText,
  encrypt,
  hkdfKey,
  importAesKey,
  pbkdf2Key,
  sha256,
  type Encrypted,
} from './crypto';

/**
 * Appends the 16-byte tag to the ciphertext, because Web Crypto expects both in one buffer.
 * `getAuthTag` works only after `final`, so the order in the array matters.
 */
function nodeEncrypt(key: Uint8Array, text: string): Encrypted {
  const iv = bytes(12);
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  const ct = Buffer.concat([cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]);
  return { iv: toB64(iv), ct: ct.toString('base64') };
}
/**
 * Splits the tag off the end again. `final` throws if it doesn't match, so a wrong key can't
 * return text.
 */
function nodeDecrypt(key: Uint8Array, { iv, ct }: Encrypted): string {
  const sealed = Buffer.from(ct, 'base64');
  const cipher = createDecipheriv('aes-256-gcm', key, Buffer.from(iv, 'base64'));
  cipher.setAuthTag(sealed.subarray(-16));
  return cipher.update(sealed.subarray(0, -16), undefined, 'utf8') + cipher.final('utf8');
}

const salt = bytes(16);
const TEXT = 'Ein Café in Zürich 🎬';

test.each([
  {
    from: 'a passphrase',
    key: () => pbkdf2Key('Stra\u00dfe 17 caf\u00e9', salt, 1234),
    node: () => pbkdf2Sync('Stra\u00dfe 17 caf\u00e9', salt, 1234, 32, 'sha256'),
  },
  {
    from: 'a passphrase whose accents were typed apart',
    // An "e" with a separate accent and the "fi" ligature normalise to the plain "café film" given
    // to Node. No count is passed here, so this case also pins the default of 300,000 iterations.
    key: () => pbkdf2Key('cafe\u0301 \ufb01lm', salt),
    node: () => pbkdf2Sync('caf\u00e9 film', salt, 300_000, 32, 'sha256'),
  },
  {
    from: 'a biometric secret',
    key: () => hkdfKey(new Uint8Array(32).fill(7), salt, 'zarn-bio'),
    node: () => new Uint8Array(hkdfSync('sha256', new Uint8Array(32).fill(7), salt, 'zarn-bio', 32)),
  },
  {
    from: 'its own bytes',
    key: () => importAesKey(new Uint8Array(32).fill(9)),
    node: () => new Uint8Array(32).fill(9),
  },
])('a key from $from opens what Node encrypted, and the reverse', async ({ key, node }) => {
  // Both directions are needed: a mistake shared by `encrypt` and `decrypt` would cancel out in a
  // round trip through the module alone.
  expect(await decryptText(await key(), nodeEncrypt(node(), TEXT))).toBe(TEXT);
  expect(nodeDecrypt(node(), await encrypt(await key(), TEXT))).toBe(TEXT);
});

test('encrypting twice gives different output, and empty text gives only the tag', async () => {
  const key = await importAesKey(bytes(32));
  const [first, second] = [await encrypt(key, TEXT), await encrypt(key, TEXT)];
  expect([first.iv === second.iv, first.ct === second.ct]).toEqual([false, false]);
  // The tag's 16 bytes take six base64 groups of four characters, which makes 24.
  expect((await encrypt(key, '')).ct).toHaveLength(24);
});

test('decryption fails on tampered data or with the wrong key', async () => {
  const key = await importAesKey(bytes(32));
  const box = await encrypt(key, TEXT);
  // Swaps the first character for another valid one, so the text still decodes but its first byte
  // differs.
  const changed = (text: string): string => (text.startsWith('A') ? 'B' : 'A') + text.slice(1);
  await expect(decrypt(await importAesKey(bytes(32)), box)).rejects.toThrow();
  // The first three still decode and fail at the tag check. The last one throws in `fromB64`,
  // which `decrypt`, being async, turns into a rejection.
  for (const broken of [
    { ...box, ct: changed(box.ct) },
    { ...box, ct: box.ct.slice(0, -4) },
    { ...box, iv: changed(box.iv) },
    { ...box, ct: 'not base64!' },
  ])
    await expect(decrypt(key, broken)).rejects.toThrow();
});

test('bytes become text and come back, also megabytes of them and in the form of addresses', async () => {
  // Without native base64 this takes 92 slices. The length is one more than a multiple of 3, so
  // the padding is covered too.
  const many = Uint8Array.from({ length: 3_000_001 }, (_, at) => at * 31);
  expect(toB64(many)).toBe(Buffer.from(many).toString('base64'));
  expect(Buffer.compare(fromB64(toB64(many)), many)).toBe(0);
  // These bytes produce both characters that URLs can't carry: 255, 254, 253 encode as "//79",
  // which becomes "__79". Dropping the two "=" leaves 22 of 24 characters.
  const id = Uint8Array.from({ length: 16 }, (_, at) => 255 - at);
  expect(toB64url(id)).toBe(Buffer.from(id).toString('base64url'));
  expect(toB64url(id)).toHaveLength(22);
  expect(fromB64url(toB64url(id))).toEqual(id);
  expect(() => fromB64('a*b=')).toThrow();
  expect(await sha256(TEXT)).toEqual(new Uint8Array(createHash('sha256').update(TEXT).digest()));
});
