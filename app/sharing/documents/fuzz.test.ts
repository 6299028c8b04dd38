/** Whatever a link holds, reading it ends in a document of the known shape or in a `SharedError`. */
import { deflateRawSync } from 'node:zlib';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import '../../../test/seed';
import { SharedError } from './errors';
import { SENT_CONTACT, SENT_CREW, SENT_GEAR } from './fixtures/sent';
import { readShared, type SharedDocument } from './read';

const SENT = [SENT_CREW, SENT_CONTACT, SENT_GEAR];
/**
 * Builds the "1." form: raw deflate, then base64url. It also takes bytes, so that content that
 * isn't JSON can be packed.
 */
const packed = (json: string | Uint8Array): string => `1.${deflateRawSync(json).toString('base64url')}`;

/** Lists every leaf as "path: type", ignoring list positions. */
function leaves(value: unknown, path = ''): [signature: string, value: unknown][] {
  // Null counts as a leaf, although its type is "object". An empty list or object yields no leaf,
  // so it adds nothing to compare.
  if (typeof value !== 'object' || !value) return [[`${path}: ${typeof value}`, value]];
  return Object.entries(value).flatMap(([key, child]) =>
    leaves(child, Array.isArray(value) ? path : `${path}.${key}`),
  );
}

const honest = await Promise.all(SENT.map(doc => readShared(packed(JSON.stringify(doc)))));
/**
 * The fixtures, read by the same reader, set the allowed paths and types. The two added by hand
 * are legal too: emailText exists only if the e-mail text is no address, and serviceEvery is an
 * empty string if it holds no usable number.
 */
const ALLOWED = new Set([
  ...honest.flatMap(doc => leaves(doc, doc.kind)).map(([signature]) => signature),
  'crew.contacts.emailText: string',
  'gear.items.serviceEvery: string',
]);

/**
 * Resolves to undefined for a refused link. Any error but a SharedError fails the expectation
 * inside the catch, and so the test.
 */
async function check(link: string): Promise<SharedDocument | undefined> {
  const doc = await readShared(link).catch((error: unknown) => {
    expect(error).toBeInstanceOf(SharedError);
  });
  if (!doc) return undefined;
  const unsafe = leaves(doc, doc.kind).filter(([signature, value]) => {
    if (!ALLOWED.has(signature)) return true;
    if (typeof value === 'number') return !Number.isFinite(value) || value < 0;
    if (typeof value !== 'string' || !value) return false;
    // The colon in ".email:" keeps emailText out of this rule, since that may hold any text. The
    // characters refused here could add fields or recipients to a mail link.
    if (signature.includes('.email:')) return /[?&,%\s]/.test(value);
    if (signature.includes('.website:')) return !/^https?:\/\//.test(value);
    // oxlint-disable-next-line no-control-regex -- none but the line feed may survive
    return value.length > 8000 || /[\0-\t\v-\x1f]/.test(value);
  });
  expect(unsafe).toEqual([]);
  // Cleaning drops items and renumbers the rest, so a kit entry that kept its old index could
  // point past the end.
  if (doc.kind === 'gear')
    for (const [index] of doc.kits.flatMap(kit => kit.items)) expect(doc.items[index]).toBeDefined();
  return doc;
}

/**
 * JSON.parse makes "__proto__" an own property, which JSON.stringify then writes out; in an object
 * literal it would set the prototype instead. The 9,000 letters exceed the longest text allowed,
 * and "1e999" converts to Infinity.
 */
const hostile = fc.oneof(
  fc.jsonValue({ maxDepth: 2, stringUnit: 'binary' }),
  fc.constantFrom<unknown>(
    JSON.parse('{"__proto__":{"polluted":1},"toString":1,"valueOf":1}'),
    'constructor',
    'javascript:alert(1)//a.b',
    'a@b.example?bcc=c',
    'a\r\nb\0\ud83c',
    'x'.repeat(9000),
    '1e999',
    -1,
  ),
);

/** Generates copies of a document with some values replaced and some unknown fields added, at any depth. */
function mutated(value: unknown): fc.Arbitrary<unknown> {
  let kept: fc.Arbitrary<unknown> = fc.constant(value);
  if (Array.isArray(value)) kept = fc.tuple(...value.map(mutated));
  else if (typeof value === 'object' && value) {
    const fields = Object.entries(value).map(([key, child]) => [key, mutated(child)] as const);
    // No cleaner reads a price, so one that reaches the result has a path outside ALLOWED.
    kept = fc.record({ ...Object.fromEntries(fields), price: hostile });
  }
  return fc.oneof({ arbitrary: kept, weight: 4 }, { arbitrary: hostile, weight: 1 });
}

test.each(SENT)('a mutated $kind document is cleaned or refused', async sent => {
  let read = 0;
  await fc.assert(
    fc.asyncProperty(mutated(sent), async doc => {
      if (await check(packed(JSON.stringify(doc)))) read++;
    }),
    { numRuns: 400 },
  );
  // Refused documents skip the content checks, so this floor keeps the test from passing on
  // refusals alone. A shoot needs its root, kind and date kept, each with a chance of 4 in 5:
  // about 205 of 400 runs.
  expect(read).toBeGreaterThan(100);
  expect({}).not.toHaveProperty('polluted');
});

test('a corrupted packed form is cleaned or refused', async () => {
  const links = SENT.map(doc => JSON.stringify(doc)).flatMap(json => [
    packed(json),
    `0.${Buffer.from(json).toString('base64url')}`,
  ]);
  // The modulo keeps the splice inside the link. Up to 8 characters go and up to 4 come in, among
  // them the signs that mark where a packed part starts or ends.
  const spliced = fc
    .tuple(fc.constantFrom(...links), fc.nat(2000), fc.nat(8), fc.stringMatching(/^[\w#.=-]{0,4}$/))
    .map(
      ([link, at, length, insert]) =>
        link.slice(0, at % link.length) + insert + link.slice((at % link.length) + length),
    );
  // The same bytes come either properly deflated, so that they fail after unpacking, or merely
  // labelled as deflated.
  const noise = fc
    .uint8Array()
    .chain(bytes => fc.constantFrom(packed(bytes), `1.${Buffer.from(bytes).toString('base64url')}`));
  await fc.assert(
    fc.asyncProperty(fc.oneof(spliced, noise, fc.string({ unit: 'binary' })), async link => {
      await check(link);
    }),
    { numRuns: 1500 },
  );
});
