import fc from 'fast-check';
import { expect, test } from 'vitest';
import '../../test/seed';
import { parseSeparated, sniffSeparator } from './csv';

const cells = async (text: string, separator?: string) =>
  (await parseSeparated(text, separator)).rows.map(row => row.cells);

test.each([
  ['decimal commas lose to semicolons', 'Kit;Preis;Jahr\nA;12,5;3\nB;7;4,25', ';'],
  ['a title line does not matter', 'My kit\nA,1,x\nB,2,y\nC,3,z', ','],
  ['half of the lines are enough', 'a\tb\tc\n'.repeat(5) + 'note\n'.repeat(5), '\t'],
  ['separators in quotes do not count', '"a,b,c"|1\n"d,e"|2', '|'],
  ['a comma in a list', 'Camera\nTripod, tall\nLight', ''],
  ['nothing to separate', 'Camera\nTripod', ''],
  ['blank lines and lines of spaces do not count', '\n \r\na;b\r\n\r\n', ';'],
  ['nothing', '', ''],
])('guesses the separator: %s', (_, text, separator) => expect(sniffSeparator(text)).toBe(separator));

test.each([
  ['quotes hold separators, breaks and quotes', 'a,"x,\r\n\n""y""",c', [['a', 'x,\r\n\n"y"', 'c']]],
  ['text after a closing quote joins it, untrimmed', '"a" b ,c', [['a b ', 'c']]],
  ['white space before a quote goes', 'a,  " b "', [['a', ' b ']]],
  ['a quote inside a field is a character', '5" monitor, 7"x"', [['5" monitor', '7"x"']]],
  ['an open quote runs to the end', 'a,"b,c\nd', [['a', 'b,c\nd']]],
  [
    'every kind of line break',
    'a,1\rb,2\r\nc,3\nd,4',
    [
      ['a', '1'],
      ['b', '2'],
      ['c', '3'],
      ['d', '4'],
    ],
  ],
  [
    'a separator at the end leaves an empty cell',
    'a,b,\n,,c,',
    [
      ['a', 'b', ''],
      ['', '', 'c', ''],
    ],
  ],
  ['a byte-order mark is no text', '\ufeff"a",b', [['a', 'b']]],
  ['an empty quoted field', '"","b",""""', [['', 'b', '"']]],
])('%s', async (_, text, expected) => expect(await cells(text, ',')).toEqual(expected));

test('without a separator each line is a cell', async () => {
  expect(await parseSeparated('a, b\nc')).toEqual({
    rows: [
      { n: 1, cells: ['a', 'b'] },
      { n: 2, cells: ['c'] },
    ],
    truncated: false,
    sep: ',',
  });
  expect(await cells('a, b\nc', '')).toEqual([['a, b'], ['c']]);
});

test('row numbers count empty records, and count a multi-line record once', async () => {
  const { rows } = await parseSeparated('\n,,\na,"1\n2"\n\nb,3', ',');
  expect(rows.map(row => row.n)).toEqual([3, 5]);
});

test('rows, columns and cell lengths are capped, and truncation is flagged', async () => {
  const line = Array.from({ length: 61 }, (_, i) => i).join(',');
  expect((await cells(line))[0]).toHaveLength(60);

  for (const quote of ['', '"']) {
    const field = (length: number) => quote + 'x'.repeat(length) + quote;
    const { rows } = await parseSeparated(`${field(2000)},b\n${field(2500)},b`, ',');
    expect(rows.map(row => row.cells[0]?.length)).toEqual([2000, 2000]);
    expect(rows.map(row => row.cut)).toEqual([undefined, true]);
  }

  const full = await parseSeparated('a,b\n'.repeat(10_000) + '\n\n', ',');
  expect([full.rows.length, full.truncated]).toEqual([10_000, false]);
  const more = await parseSeparated('a,b\n'.repeat(10_001), ',');
  expect([more.rows.length, more.truncated]).toEqual([10_000, true]);
});

test('any table written as quoted CSV is parsed back unchanged', async () => {
  const cell = fc.string({ unit: fc.constantFrom('a', ' ', '"', ',', '\n', '\r', 'é') });
  await fc.assert(
    fc.asyncProperty(
      fc.array(fc.array(cell, { minLength: 1, maxLength: 4 }), { maxLength: 5 }),
      async table => {
        const text = table
          .map(row => row.map(value => `"${value.replaceAll('"', '""')}"`).join(','))
          .join('\r\n');
        expect(await cells(text, ',')).toEqual(table.filter(row => row.some(Boolean)));
      },
    ),
  );
});

test('parsing stops when the caller abandons it', async () => {
  let asked = 0;
  const reading = parseSeparated('a,b\n'.repeat(9000), ',', { abandoned: () => ++asked > 3 });
  await expect(reading).rejects.toMatchObject({ code: 'abandoned', message: 'The reading was stopped.' });
});
