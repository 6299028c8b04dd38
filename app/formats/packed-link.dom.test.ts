/*
 * Takes `pack` and `unpack` through round trips, then through damaged and oversized input, and
 * once with the platform's compression removed. The failures come in two kinds that the tests keep
 * apart: a `LinkError` with a message for the user, and any other error, which here means damaged
 * data. Tests that need the raw DEFLATE bytes cut the two characters "1." off a packed text and
 * decode the rest.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import '../../test/seed';
import { fromB64url, toB64url } from '../core/base/base64';
import { LinkError, MAX_LINK_BYTES, pack, unpack } from './packed-link';

// Brings back the compression globals that a test removed, or later tests would pack plain links.
afterEach(() => void vi.unstubAllGlobals());

/**
 * The title has characters of two, three and four bytes in UTF-8, so a limit counted in characters
 * would differ from one in bytes.
 */
const record = { kind: 'invoice', title: 'Zoë’s 結婚式 🎬' };
const plain = (json: string): string => `0.${toB64url(new TextEncoder().encode(json))}`;

test('any object survives packing, as URL-safe text', () =>
  fc.assert(
    fc.asyncProperty(fc.json({ stringUnit: 'grapheme' }), async json => {
      // The wrapper turns a bare number or string into the object that `pack` takes.
      const value = JSON.parse(JSON.stringify({ value: JSON.parse(json) })) as object;
      const packed = await pack(value);
      expect(packed).toMatch(/^1\.[\w-]+$/);
      expect(await unpack(`#${packed}`)).toEqual(value);
    }),
  ));

// Round trips would still pass if both directions changed together. This fixed text pins the
// format itself.
test('reads a stream written by Python’s zlib', async () => {
  expect(await unpack('1.q1bKzsxLUbJSyswry89MTlXSUSrJLMlJBYpE5R9e_ahhZrHC860Tnq6c9XRPv8KH-X1rlGoB')).toEqual(
    record,
  );
});

test('a browser without compression writes and reads plain links, and names the problem with compressed ones', async () => {
  // Packed before the stubs are set, because afterwards `pack` can only write the plain form.
  const compressed = await pack(record);
  vi.stubGlobal('CompressionStream', undefined);
  vi.stubGlobal('DecompressionStream', undefined);
  expect(await pack(record)).toBe(plain(JSON.stringify(record)));
  expect(await unpack(await pack(record))).toEqual(record);
  await expect(unpack(compressed)).rejects.toMatchObject({ code: 'old' });
});

test('the limit is exact for both forms', async () => {
  const json = JSON.stringify(record);
  const max = new TextEncoder().encode(json).length;
  for (const packed of [await pack(record), plain(json)]) {
    expect(await unpack(packed, { max })).toEqual(record);
    await expect(unpack(packed, { max: max - 1 })).rejects.toMatchObject({ code: 'big' });
  }
});

test('a decompression bomb is refused before its end is read', async () => {
  // The stream is cut short, so a reader that went on to the end would report damage instead.
  const bomb = fromB64url((await pack({ text: 'a'.repeat(60_000_000) })).slice(2)).slice(0, -10);
  await expect(unpack(`1.${toB64url(bomb)}`, { max: MAX_LINK_BYTES })).rejects.toMatchObject({ code: 'big' });
});

test('a stream is refused when cut anywhere, or followed by other bytes', async () => {
  const bytes = [...fromB64url((await pack(record)).slice(2))];
  // Every prefix from one byte to one short of the end, then the whole stream plus a zero byte.
  // The empty prefix is left out, since "1." alone counts as no document.
  const damaged = [...bytes.slice(1).map((_, at) => bytes.slice(0, at + 1)), [...bytes, 0]];
  for (const stream of damaged)
    await expect(unpack(`1.${toB64url(new Uint8Array(stream))}`)).rejects.not.toBeInstanceOf(LinkError);
});

test.each([undefined, '', '#', '1.', '0.', 'abc', '1..abc'])('%j holds no document', async text => {
  await expect(unpack(text)).rejects.toThrow('This link does not contain a document.');
});

// The second text is read only up to the asterisk, and the third decodes well but isn't JSON.
test.each(['0.abcde', '0.ab*d', plain('{')])('%j is damaged', async text => {
  await expect(unpack(text)).rejects.not.toBeInstanceOf(LinkError);
});

test.each([
  ['a full stop that a mail program took into the link', `${plain('[1]')}.`, [1]],
  ['a byte-order mark', plain('\ufeff"a"'), 'a'],
  ['an unknown mark', `7${plain('12').slice(1)}`, 12],
])('ignores %s', async (_, text, value) => {
  expect(await unpack(text)).toEqual(value);
});
