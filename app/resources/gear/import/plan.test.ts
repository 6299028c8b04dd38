import { expect, test } from 'vitest';
import { readTableFile } from '../../../formats/table-file';
import { replace } from '../../../core/store/database';
import { blank, type GearItem } from '../../../core/store/model';
import { assetRegister } from '../asset-register';
import type { IncomingItem } from './incoming';
import { planCounts, planGearImport } from './plan';
import { ImportReview } from './review';

const OWNED: GearItem[] = [
  { id: 'copy', name: 'FX6', shared: { ref: 'cam' } },
  { id: 'cam', name: 'FX6', serial: 'AB-12 c' },
  { id: 'lent', name: 'Nova', shared: { ref: 'theirs' } },
  { id: 'van', name: 'Stand', category: 'Grip', location: 'Van' },
  { id: 'shelf', name: 'Stand', category: 'Grip', location: 'Shelf' },
  { id: 'tape', name: 'Tape', serial: 'N/A' },
  { id: 'mic', name: 'Mic', serial: 'SN 1001' },
];
const STAND = { name: ' stand', category: 'GRIP' };

test.each<[string, IncomingItem[], string]>([
  ['a list made from my own item', [{ name: 'x', ref: 'cam' }], 'cam ref skip'],
  [
    'an item taken from the same sender before',
    [{ name: 'x', ref: 'theirs', serial: 'AB12C' }],
    'lent ref update',
  ],
  ['a serial written differently', [{ name: 'x', serial: 'ab12-C' }], 'cam serial skip'],
  ['a serial without the label that mine has', [{ name: 'x', serial: '1001' }], 'mic serial skip'],
  ['an unknown serial', [{ ...STAND, serial: 'Z9' }], '  add'],
  ['a placeholder for a serial', [{ name: 'Rope', serial: 'n/a' }, { name: 'Tape' }], '  add,tape name skip'],
  ['namesakes', [{ ...STAND, location: 'shelf' }, STAND, STAND], 'shelf name skip,van name skip,  add'],
  [
    'a namesake already taken by reference',
    [{ name: 'x', ref: 'van' }, STAND],
    'van ref skip,shelf name skip',
  ],
  ['an inherited property as reference', [{ name: 'x', ref: 'constructor' }, { name: ' ' }], '  add'],
])('plans %s', (_, items, expected) => {
  const { rows } = planGearImport(items, { existing: OWNED, matchNames: true });
  expect(rows.map(({ match, why, action }) => [match?.id, why, action].join(' ')).join()).toBe(expected);
});

test('names match only on request, and an update without a match counts as an add', () => {
  const plan = planGearImport([STAND, { name: 'x', serial: 'AB12C' }], {
    existing: OWNED,
    onSerial: 'update',
  });
  plan.rows[0]!.action = 'update';
  expect(planCounts(plan)).toEqual({ add: 1, update: 1, skip: 0 });
});

test('the asset register imports back as nothing new', async () => {
  const gear: GearItem[] = [
    ...OWNED,
    { id: 'a', name: 'Total', qty: 2, value: 1.125 },
    { id: 'b', name: '=Odd  "name"\tone', category: 'glass', notes: 'two\nlines, one comma' },
    { id: 'c', name: 'Batteries', serial: Array.from({ length: 12 }, (_, n) => `BP-U60-${n}`).join(', ') },
    { id: 'd', name: 'Monitor', category: '-', log: [{ id: 'l', kind: 'clean', date: '2024-02-03' }] },
    { id: 'e', name: 'long '.repeat(50), category: 'wide '.repeat(20) },
  ];
  replace({ ...blank(), gear });
  const review = new ImportReview(
    await readTableFile(new File([assetRegister(gear, blank().profile)], 'register.csv')),
  );
  expect(planCounts(review.plan)).toEqual({ add: 0, update: 0, skip: gear.length });
  expect(review.build.left.totals).toBe(1);
  expect(review.build.items).toEqual(
    expect.arrayContaining([
      { name: 'Total', qty: 2, value: 1.13 },
      { name: 'Monitor', qty: 1, lastService: '2024-02-03' },
      { name: '=Odd "name" one', category: 'glass', qty: 1, notes: 'two\nlines, one comma' },
    ]),
  );
});
