import { expect, test } from 'vitest';
import { effort } from '../../test/dom';
import { bomb, deflated, makeZip } from './fixtures/make-zip';
import { ReadFailure } from './table';
import { readTableFile } from './table-file';

// This needs a browser: Node decodes the quotes and the euro sign of Windows-1252 as control characters.
test.each(['utf8', 'utf16', '1252'])('reads separated values in the encoding %s', async encoding => {
  const { kind, sheets } = await readTableFile(await fixture(`kit-${encoding}.csv`));
  expect([kind, sheets.length, sheets[0]?.list]).toEqual(['text', 1, false]);
  expect(sheets[0]?.rows.map(row => [row.n, ...row.cells])).toEqual([
    [1, 'Item', 'Qty', 'Asset', 'Price', 'Bought', 'Insured', 'Note', 'Total'],
    [
      2,
      'Camera A7',
      '2',
      '000123',
      '1,499.50 €',
      '2024-03-01',
      'TRUE',
      'Ärger mit <Akku> & „Licht“\nzweimal',
      '2999',
    ],
    [3, 'Tripod', '0.3', '1234567', '', '', 'FALSE', '=1', '#DIV/0!'],
    [9, 'After a gap', '', '', '', '', '', '', ''],
  ]);
});

async function fixture(name: string): Promise<File> {
  const answer = await fetch(new URL(`./fixtures/${name}`, import.meta.url));
  expect(answer.ok).toBe(true);
  return new File([await answer.blob()], name);
}

const MB = 1_000_000;
const text = (piece: string) => () => new Blob([`a,${piece.repeat((20 * MB) / piece.length - 2)}`]);
const workbook = (...sheets: Uint8Array[]) => {
  const parts = sheets.map((data, i) => ({ name: `xl/worksheets/sheet${i + 1}.xml`, data, method: 8 }));
  return new Blob([makeZip([{ name: 'xl/workbook.xml', data: '<sheet/>'.repeat(sheets.length) }, ...parts])]);
};
const sheet =
  (piece: string, size: number, before = '<row>', after = '</row>') =>
  async () =>
    workbook(await deflated(before + piece.repeat(size / piece.length) + after));

test.each([
  ['line breaks', text('\n'), 'read'],
  ['separators', text(','), 'read'],
  ['quoted separators', text(',""'), 'read'],
  ['quotes', text('"'), 'read'],
  ['white space', text(' '), 'read'],
  ['a million empty rows', sheet('</row><row r="1">', 17 * MB), 'empty'],
  ['rows of empty cells', sheet('</row><row><c r="A1"></c>', 59 * MB), 'empty'],
  ['cells in one row', sheet('<c><v>1</v></c>', 59 * MB), 'read'],
  ['cells that never end', sheet('<c>', 59 * MB), 'empty'],
  [
    'one long string',
    sheet('&amp;', 59 * MB, '<row><c t="inlineStr"><is><t>', '</t></is></c></row>'),
    'read',
  ],
  ['more than a part may hold', () => workbook(bomb(16 * MB)), 'big'],
  [
    'more than all parts may hold',
    async () => {
      const half = await deflated(' '.repeat(41 * MB));
      return workbook(half, half);
    },
    'big',
  ],
])('a file of %s is handled quickly, without blocking the page', async (_, content, outcome) => {
  const file = new File([await content()], 'kit');
  let longest = 0;
  let result: unknown;
  const spent = await effort(async () => {
    let last = performance.now();
    const tick = () => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    };
    const watch = setInterval(tick);
    result = await readTableFile(file).then(
      () => 'read',
      (error: unknown) => (error instanceof ReadFailure ? error.code : error),
    );
    clearInterval(watch);
    tick();
  });

  expect(result).toBe(outcome);
  // Each case takes about a second, and blocks for up to half of that. The bounds are loose because a naive parser
  // would take minutes.
  expect(spent).toBeLessThan(20_000);
  // Cap the longest block at the CPU time spent: any wall-clock time beyond that was taken by other processes.
  expect(Math.min(longest, spent)).toBeLessThan(5000);
});
