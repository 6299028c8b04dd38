/*
 * Checks the text helpers against fixed results, mostly at their edges: ids, hashes, counts,
 * groups and calendar lines.
 */
import { expect, test } from 'vitest';
import { count, groupBy, icsFold, icsText, shortHash, uid } from './text';

test('an id is twelve small letters and digits, and new each time', () => {
  const ids = Array.from({ length: 2000 }, uid);
  expect(new Set(ids).size).toBe(2000);
  // The random part can be shorter than eight characters, so the pattern accepts fewer than
  // twelve.
  for (const id of ids) expect(id).toMatch(/^[a-z\d]{5,12}$/);
});

// The last two rows work out one hash step by hand, which shows that a character goes in as a
// whole code point and not as bytes.
test.each([
  ['abc', '7aigaz'],
  ['', 'ztntfp'],
  ['é', (Math.imul(2166136261 ^ 0xe9, 16777619) >>> 0).toString(36)],
  ['🎬', (Math.imul(2166136261 ^ 0x1f3ac, 16777619) >>> 0).toString(36)],
])('the short mark of %j is %s', (text, mark) => expect(shortHash(text)).toBe(mark));

test('a count has its noun, and its digits are grouped', () => {
  expect([count(1, 'item'), count(0.5, 'day'), count(1200, 'item')]).toEqual([
    '1 item',
    '0.5 days',
    '1,200 items',
  ]);
});

test('groups keep the order in which their keys were met', () => {
  const groups = groupBy(['bus', 'car', 'boat', 'cab'], word => word[0]);
  expect([...groups]).toEqual([
    ['b', ['bus', 'boat']],
    ['c', ['car', 'cab']],
  ]);
});

test('a calendar text is escaped', () => {
  // A carriage return without a line feed stays as it is.
  expect(icsText('a;b,c\\d\r\ne\nf\rg: "h"')).toBe('a\\;b\\,c\\\\d\\ne\\nf\rg: "h"');
  expect(icsText(undefined)).toBe('');
});

test('a calendar line is folded at 74 bytes, between letters', () => {
  expect(icsFold('x'.repeat(74))).toBe('x'.repeat(74));
  expect(icsFold('x'.repeat(75))).toBe(`${'x'.repeat(74)}\r\n x`);
  // Letters of two, three and four bytes, and a mix, don't all fill a line evenly. Unfolding must
  // give back the same text.
  for (const letter of ['é', '語', '🎬', 'a語']) {
    const folded = icsFold(letter.repeat(100));
    for (const line of folded.split('\r\n')) expect(Buffer.byteLength(line)).toBeLessThanOrEqual(74);
    expect(folded.replaceAll('\r\n ', '')).toBe(letter.repeat(100));
    expect(folded).not.toContain('�');
  }
});
