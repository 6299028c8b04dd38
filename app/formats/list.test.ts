import { expect, test } from 'vitest';
import { effort } from '../../test/effort';
import { listLines } from './list';
import type { Row } from './table';

const rows = (...lines: string[]): Row[] => lines.map((line, i) => ({ n: i + 1, cells: [line] }));

/** Parses one line. A second line with a quantity and a serial number makes sure that all columns are present. */
async function read(line: string): Promise<string[] | undefined> {
  const [, first, second] = await listLines(rows(line, '2x Marker, S/N 123'));
  return second && first?.cells;
}

test.each([
  ['3x C-stand', ['C-stand', '3', '']],
  ['12 × 4K monitor', ['4K monitor', '12', '']],
  ['2xBatteries', ['Batteries', '2', '']],
  ['3 XLR cables', ['XLR cables', '3', '']],
  ['N° 08 diffusori', ['diffusori', '8', '']],
  ['3 Stk. XLR-Kabel', ['XLR-Kabel', '3', '']],
  ['Batteries: 8x NP-F970', ['Batteries: NP-F970', '8', '']],
  ['Softbox (x2)', ['Softbox', '2', '']],
  ['3 point lighting kit', ['3 point lighting kit', '', '']],
  ['16 mm camera', ['16 mm camera', '', '']],
  ['6 V-lock batteries', ['V-lock batteries', '6', '']],
  ['360 camera', ['360 camera', '', '']],
  ['4x5 camera', ['4x5 camera', '', '']],
  ['1.4x extender', ['1.4x extender', '', '']],
  ['Tripod legs x 2', ['Tripod legs', '2', '']],
  ['Tripod   legs (2) ', ['Tripod legs', '2', '']],
  ['Lens 24x70', ['Lens 24x70', '', '']],
  ['- Camera body (S/N AB12345)', ['Camera body', '', 'AB12345']],
  ['2x Camera body, serial no.: AB-12/3 [spare]', ['Camera body [spare]', '2', 'AB-12/3']],
  ['Camera sn12345 x2', ['Camera', '2', '12345']],
  ['Snoot kit (S/N 123456)', ['Snoot kit (S/N 123456)', '', '']],
  ['SN850X', ['SN850X', '', '']],
  ['2x SN850X', ['SN850X', '2', '']],
  ['SN850X 2TB', ['SN850X 2TB', '', '']],
  ['WD SN770 1TB x2', ['WD SN770 1TB', '2', '']],
  ['Fuji X100', ['Fuji X100', '', '']],
  ['Insta360 X4', ['Insta360 X4', '', '']],
  ['Insta360 X4 x2', ['Insta360 X4', '2', '']],
  ['12 x 12 silk', ['12 x 12 silk', '', '']],
  ['8 x 8ft frame (2)', ['8 x 8ft frame', '2', '']],
  ['2 x 12 x 12 silk', ['12 x 12 silk', '2', '']],
  ['Silk 12 x 12', ['Silk 12 x 12', '', '']],
  ['4 x 64 GB card', ['64 GB card', '4', '']],
  ['GoPro Hero 12 x 2', ['GoPro Hero 12', '2', '']],
  ['SnapBag-40', ['SnapBag-40', '', '']],
  ['SnapBag-40 grey (2)', ['SnapBag-40 grey', '2', '']],
  ['•  Light –', ['Light', '', '']],
  ['(3) Gaffer tape;', ['Gaffer tape', '', '']],
  ['- [x] Batteries', ['Batteries', '', '']],
  ['☐ Filters, ND', ['Filters, ND', '', '']],
  ['5" monitor', ['5" monitor', '', '']],
  ['HD 25, 2 Stück', ['HD 25', '2', '']],
  ['Battery - qty 6', ['Battery', '6', '']],
  ['C-stand ......... 8', ['C-stand', '8', '']],
  ['Camera x2 (FX6)', ['Camera (FX6)', '2', '']],
  ['Softbox 2x', ['Softbox', '2', '']],
  ['Teleconverter 2x', ['Teleconverter 2x', '', '']],
  ['Four (4) batteries', ['batteries', '4', '']],
  ['56 f1.2', ['56 f1.2', '', '']],
  ['Cards 4 x 256', ['Cards 4 x 256', '', '']],
  ['📷 2 - Stands', ['Stands', '2', '']],
])('%s', async (line, cells) => expect(await read(line)).toEqual(cells));

test('recognises headings, and drops empty lines and unused columns', async () => {
  const cut = { ...rows('Long one')[0]!, n: 7, cut: true as const };
  expect(await listLines([...rows('Lenses: ：', '- ', ':', '50 mm'), cut])).toEqual([
    { n: 0, cells: ['Item'], made: true },
    { n: 1, cells: ['Lenses'], heading: true },
    { n: 4, cells: ['50 mm'] },
    { n: 7, cells: ['Long one'], cut: true },
  ]);
  const counted = await listLines(rows('Grip:', '2x Stand', 'Clamp'));
  expect(counted.map(row => row.cells)).toEqual([
    ['Item', 'Quantity'],
    ['Grip', ''],
    ['Stand', '2'],
    ['Clamp', ''],
  ]);
});

test.each([
  [
    ['C-stand 8', 'Sandbag 12', 'Boom 1', 'Clamp 6'],
    ['8', '12', '1', '6'],
  ],
  [['Mavic 3', 'Ronin 2', 'Venice 2', 'Pocket 3'], undefined],
])('numbers after the names of %j', async (lines, quantities) => {
  const [head, ...items] = await listLines(rows(...lines));
  expect(head?.cells.includes('Quantity') ? items.map(({ cells }) => cells[1]) : undefined).toEqual(
    quantities,
  );
});

test('numbers that only count the lines are no quantities', async () => {
  const lines = await listLines(rows('1 Camera', '2 Tripod', '3 Mixer', '4 Boom'));
  expect(lines.map(row => row.cells)).toEqual([['Item'], ['Camera'], ['Tripod'], ['Mixer'], ['Boom']]);
});

test.each([' ', '-', ': ', '£', '1,', '1', 'sn', 's/n 1 ', 'x2 (2', ',;', '[ ]', 'x 1 ', '@ ', ' www.a'])(
  'lines made of "%s" are read in time proportional to their length',
  async piece => {
    const line = piece.repeat(100_000);
    // A quadratic algorithm would take minutes.
    expect(await effort(() => listLines(rows(line, `a${line}b`)))).toBeLessThan(2000);
  },
);

test('parsing stops when the caller abandons it', async () => {
  await expect(
    listLines(rows(...Array<string>(64).fill('a')), { abandoned: () => true }),
  ).rejects.toMatchObject({
    code: 'abandoned',
  });
});
