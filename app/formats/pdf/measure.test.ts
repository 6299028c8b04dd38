import { expect, test } from 'vitest';
import { effort } from '../../../test/effort';
import { enc } from './characters';
import { textWidth, wrap } from './measure';

test('text is measured by the widths of its letters', () => {
  expect(textWidth('Wi~', 10)).toBeCloseTo(17.5);
  expect(textWidth('Wi~', 10, true)).toBeCloseTo(18.9);
  expect(
    enc('éÖÆ—…í')
      .split('')
      .map(char => textWidth(char, 1000)),
  ).toEqual([556, 778, 1000, 1000, 1000, 278]);
});

test.each([
  ['words join while they fit', 'one two three', 50, ['one two', 'three']],
  ['every line break counts, blank lines too', 'a\r\n\n b \n', 100, ['a', '', 'b', '']],
  ['a thin or no-break space may be broken at', '11\u00a0111\u202f111', 30, ['11', '111', '111']],
  ['a word wider than the line is cut', 'aaaaaaa b', 17, ['aaa', 'aaa', 'a b']],
  ['a character wider than the line stands alone', 'WW', 1, ['W', 'W']],
  ['nothing is one empty line', undefined, 100, ['']],
])('%s', (_, text, width, lines) => expect(wrap(text, 10, false, width)).toEqual(lines));

test('a very long word is cut in time proportional to its length', async () => {
  let lines: string[] = [];
  expect(await effort(() => (lines = wrap('x'.repeat(1_000_000), 10, false, 500)))).toBeLessThan(1000);
  expect(lines.join('')).toHaveLength(1_000_000);
});
