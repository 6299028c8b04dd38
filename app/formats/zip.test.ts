/*
 * Exercises zipEntry on archives that makeZip builds in memory, so each test controls the names,
 * methods and sizes it needs. The tests cover finding and decoding an entry, the message and code
 * of each failure, and how the size limits are charged. Errors are compared through one matcher
 * that checks message and code together. One test removes a browser global, so a hook restores
 * globals after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { deflated, makeZip } from './fixtures/make-zip';
import { zipEntry } from './zip';

const DOCUMENT = 'word/document.xml';
/**
 * Without a code argument the matcher expects `code` to be undefined, so an error that carries
 * "big" or "missing" doesn't match.
 */
const failure = (message: string, code?: string) => expect.objectContaining({ message, code });

// The tests after the one that stubs DecompressionStream need the real one again to get as far as
// inflating.
afterEach(() => vi.unstubAllGlobals());

test('returns the text of the requested entry, stored or deflated', async () => {
  // The second a.xml checks that the first of two equal names wins. The first starts with a byte
  // order mark, which TextDecoder drops, so the expected text lacks it. The repeated word is 6
  // characters but 8 bytes in UTF-8, so b.xml unpacks to 72,000 bytes.
  const zip = makeZip([
    { name: 'mimetype', data: 'other' },
    { name: 'a.xml', data: '\uFEFFÉtage 2' },
    { name: 'b.xml', data: await deflated('Größe '.repeat(9000)), method: 8 },
    { name: 'a.xml', data: 'a second entry of the same name' },
    { name: 'c.xml', data: 'an entry as in a huge archive', long: true },
  ]);
  expect(await zipEntry(zip, 'a.xml')).toBe('Étage 2');
  expect(await zipEntry(zip, 'b.xml')).toBe('Größe '.repeat(9000));
  expect(await zipEntry(zip, 'c.xml')).toBe('an entry as in a huge archive');
  // The bytes may be a view into a larger buffer.
  const larger = new Uint8Array(zip.length + 7);
  larger.set(zip, 7);
  // findEntry has to pass the byteOffset of 7 to its DataView. Without it, every header would be
  // read 7 bytes too early.
  expect(await zipEntry(larger.subarray(7), 'a.xml')).toBe('Étage 2');
});

test('reports why an archive cannot be read', async () => {
  const good = makeZip([{ name: DOCUMENT, data: 'x' }]);
  // Works on a copy, so that one case can't affect the next. A negative position counts from the
  // end.
  const changed = (at: number, value: number) => {
    const copy = good.slice();
    copy[at < 0 ? copy.length + at : at] = value;
    return copy;
  };
  // 21 bytes are one fewer than an end record takes. 65,536 puts the record one step beyond the
  // range that findEndRecord searches. Position -4 is byte 18 of the 22-byte record, the third
  // byte of the directory offset, so a 1 there adds 65,536 to it. Cutting 40 bytes off the front
  // makes the stored offset 40 too high. "Word/" differs from "word/" only in case, which counts
  // unless looseNames is set. Method 12 is neither stored (0) nor deflated (8).
  const cases: [Uint8Array, ReturnType<typeof failure>][] = [
    [new Uint8Array(21), failure('Not a .docx file')],
    [makeZip([{ name: DOCUMENT, data: 'x' }], 65_536), failure('Not a .docx file')],
    [changed(-4, 1), failure('Damaged .docx file')], // the directory lies beyond the end of the file
    [good.subarray(40), failure('Damaged .docx file')], // the directory isn't where the end record says
    [
      makeZip([{ name: 'Word/document.xml', data: 'x' }]),
      failure('No document text found in this file', 'missing'),
    ],
    [makeZip([]), failure('No document text found in this file', 'missing')],
    [makeZip([{ name: DOCUMENT, data: 'x', method: 12 }]), failure('Unsupported .docx compression')],
  ];
  for (const [bytes, error] of cases) await expect(zipEntry(bytes, DOCUMENT)).rejects.toEqual(error);
  // 65,535 is the last distance that the backward search still includes.
  expect(await zipEntry(makeZip([{ name: DOCUMENT, data: 'x' }], 65_535), DOCUMENT)).toBe('x');
  await expect(zipEntry(new Uint8Array(9), 'a', { kind: 'Excel' })).rejects.toEqual(
    failure('Not a Excel file'),
  );
});

test('reports a browser without DecompressionStream', async () => {
  // The entry must be deflated, because zipEntry returns a stored one before it asks canInflate.
  const zip = makeZip([{ name: DOCUMENT, data: await deflated('x'), method: 8 }]);
  vi.stubGlobal('DecompressionStream', undefined);
  await expect(zipEntry(zip, DOCUMENT)).rejects.toEqual(
    failure('This browser cannot read .docx files. Paste the text instead.'),
  );
});

test('rejects damaged or truncated data', async () => {
  const data = await deflated('a few words, and a few words more');
  // The first variant loses its last 4 bytes, and the second has every bit flipped. In both,
  // inflate rejects, and zipEntry replaces its error with its own message.
  for (const broken of [data.subarray(0, -4), data.map(byte => byte ^ 0xff)])
    await expect(zipEntry(makeZip([{ name: 'a', data: broken, method: 8 }]), 'a')).rejects.toThrow(
      'Damaged .docx file',
    );
});

test('all entries of a file share one size budget', async () => {
  const zip = makeZip([
    { name: 'stored', data: 'x'.repeat(100) },
    { name: 'deflated', data: await deflated('x'.repeat(100)), method: 8 },
  ]);
  const big = failure('This .docx file holds too much to open', 'big');
  // Traced through the calls below: 250, then 150 after the stored entry, 50 after the deflated
  // one, and -50 after the one that fails.
  const budget = { left: 250 };
  // A stored entry's size is known up front, so 100 > 99 throws before anything is charged and the
  // budget stays at 250.
  await expect(zipEntry(zip, 'stored', { max: 99, budget })).rejects.toEqual(big);
  expect(budget.left).toBe(250);
  await zipEntry(zip, 'stored', { max: 100, budget });
  await zipEntry(zip, 'deflated', { max: 100, budget });
  expect(budget.left).toBe(50);
  // The limit is now min(100, 50) = 50. A deflated entry is charged for what was unpacked before
  // the error is thrown, so failed attempts use up the budget too.
  await expect(zipEntry(zip, 'deflated', { max: 100, budget })).rejects.toEqual(big);
  expect(budget.left).toBe(-50);
  // A spent budget is checked before the bytes are looked at. Otherwise an empty array would give
  // "Not a .docx file".
  await expect(zipEntry(new Uint8Array(0), 'any', { budget })).rejects.toEqual(big);
});
