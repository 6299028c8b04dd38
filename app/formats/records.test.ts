import { expect, test } from 'vitest';
import { effort } from '../../test/effort';
import { readRecords } from './records';

test('a long gap in a labelled line takes no longer to read than text', async () => {
  const gap = ' '.repeat(200_000);
  const lines = ['Name: Sony FX6', `Serial:${gap}4011222`, 'Name: Tripod', 'Serial: 7', `Note:${gap}a\tb`];
  let rows: unknown[] = [];
  const spent = await effort(() => (rows = readRecords(lines.join('\n'))?.map(({ cells }) => cells) ?? []));
  // A quadratic algorithm would take a minute.
  expect(spent).toBeLessThan(1000);
  expect(rows.slice(0, 2)).toEqual([
    ['', 'Name', 'Serial'],
    ['', 'Sony FX6', '4011222'],
  ]);
});
