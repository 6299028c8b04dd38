/** Reviewing a rental house's list, against one person's. */
import { test } from 'vitest';
import { compare, report } from '../../../../test/bench';
import { replace } from '../../../core/store/database';
import { blank } from '../../../core/store/model';
import { readTableText } from '../../../formats/table-file';
import { planGearImport } from './plan';
import { ImportReview } from './review';

/** A third have serial numbers, a third have names of their own, and a third are identical. */
const gearOf = (count: number) =>
  Array.from({ length: count }, (_, n) => ({
    id: `item${n}`,
    name: n % 3 === 2 ? 'Sandbag' : `Camera body ${n}`,
    category: n % 2 ? 'Grip' : `Department ${n}`,
    serial: n % 3 ? '' : `SN-${n * 7919}`,
    location: `Shelf ${n % 9}`,
  }));

test('planning', async () => {
  const planning = (count: number) => {
    const gear = gearOf(count);
    return () => {
      // Both sides plan 20,000 rows in all, so that a busy machine interrupts them equally often.
      for (let run = 0; run < 20_000 / count; run++)
        planGearImport(gear, { existing: gear, matchNames: true });
    };
  };
  const ratio = 10 * (await compare(planning(2000), planning(200)));
  report('Planning 2,000 rows against 2,000 owned items, against 200 and 200', ratio, 15);
});

test('changing a column', async () => {
  const copies = [2000, 200].map(count => ({ ...blank(), gear: gearOf(count) }));
  const [many, few] = await Promise.all(
    copies.map(async ({ gear }) => {
      const lines = gear.map(
        item => `${item.name};${item.category};${item.serial};${item.location};2;1.250,00;1.4.2022`,
      );
      return new ImportReview(
        await readTableText(`Item;Category;Serial;Where;Qty;Value;Purchased\n${lines.join('\n')}`),
      );
    }),
  );
  const ratio = await compare(
    () => many?.setTarget(0, 'name'),
    () => few?.setTarget(0, 'name'),
    15,
    which => replace(copies[which] ?? blank()),
  );
  report('Rebuilding and planning 2,000 rows after a column changes, against 200', ratio, 15);
});
