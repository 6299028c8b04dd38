/*
 * Checks that cutting a text and joining its pieces gives the same text in any order, and that the
 * joiner survives bad or endless input.
 */
import { expect, test } from 'vitest';
import { splitIntoPieces, pieceJoiner, LONGEST_PIECE } from './pieces';

test('a long text is joined again, whatever the order of its pieces', () => {
  // The pieces' ends fall inside emoji, and the text must survive JSON.
  const text = `x${'🎬'.repeat(LONGEST_PIECE)}`;
  const pieces = JSON.parse(JSON.stringify(splitIntoPieces(text))) as Record<string, unknown>[];
  // The text has 1 + 2 × 48,000 = 96,001 units, as each emoji takes two.
  expect(pieces.map(({ d }) => String(d).length)).toEqual([LONGEST_PIECE, LONGEST_PIECE, 1]);
  const join = pieceJoiner();
  const [first = {}, second = {}, third = {}] = pieces;
  const [other = {}] = splitIntoPieces('other');
  expect([third, first, first, other, second].map(join)).toEqual([
    undefined,
    undefined,
    undefined,
    'other',
    text,
  ]);
});

test('damaged pieces are dropped, and unfinished messages can’t fill the memory', () => {
  const join = pieceJoiner();
  const piece = { k: 'k', i: 0, n: 1, d: 'x' };
  for (const wrong of [{ k: 1 }, { i: -1 }, { i: 1 }, { i: 0.5 }, { n: 1e9 }, { d: null }])
    expect(join({ ...piece, ...wrong })).toBeUndefined();
  const [first = {}, second = {}] = splitIntoPieces('x'.repeat(LONGEST_PIECE + 1));
  join(first);
  // 1,100 × 48,000 is 52.8 million characters, over the limit of 50 million, so everything held is
  // dropped, including `first`.
  for (let i = 0; i < 1100; i++) join({ k: `${i}`, i: 0, n: 2, d: 'y'.repeat(LONGEST_PIECE) });
  expect(join(second)).toBeUndefined();
  expect(join(piece)).toBe('x');
});
