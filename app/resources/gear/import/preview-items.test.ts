import { expect, test } from 'vitest';
import { buildItems } from './build-items';
import { rowsOf } from './fixtures/lists';
import { layout } from './layout';
import { previewItems } from './preview-items';

test('shows each kind of doubt first, and then items from the whole list', () => {
  const rows = Array.from({ length: 1000 }, (_, i) => `Item ${i}|1|100`);
  rows[100] = rows[101] = 'Stand|some|100';
  rows[500] = 'Mixer|1|21503487';
  rows[700] = 'Odds and ends||';
  const build = buildItems(layout(rowsOf(rows.join('\n')), false), ['name', 'qty', 'value']);
  expect(previewItems(build, 8).map(({ n, doubt }) => [n, doubt])).toEqual([
    [101, '“some” is not a quantity, so 1 is used'],
    [501, 'The highest value, far above the others'],
    [701, 'Nothing but a name: this may be a heading'],
    [102, '“some” is not a quantity, so 1 is used'],
    [1, ''],
    [335, ''],
    [667, ''],
    [1000, ''],
  ]);
});

test('a short list is shown whole', () => {
  const build = buildItems(layout(rowsOf('FX6|1\nStand|some'), false), ['name', 'qty']);
  expect(previewItems(build, 8).map(({ n }) => n)).toEqual([2, 1]);
});
