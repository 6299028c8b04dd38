import { afterEach, expect, test, vi } from 'vitest';
import { keepCategory, mapCategory } from './category-words';
import { headingKind } from './headings';
import { dateOrder, localeDayFirst, parseDate } from './read-dates';
import { numberStyle, parseAmount, parseMonths, parseQty } from './read-numbers';

afterEach(() => vi.useRealTimers());

test.each<[cells: string[], amount: number | '']>([
  [['1.234,75', '1,234.75', '1 234,75', '1’234.75'], 1234.75],
  [['1,234', "1'234", '1\u202f234', 'Rs. 1,234'], 1234],
  [['1.000.000', '1,000,000'], 1e6],
  [['0,875', '.875'], 0.875],
  [['1.234'], 1.234],
  [['EUR 75', '75 eur', 'A$75', '₹75', '€ 75 EUR', '75,-', '(75)', '£75 each', '75 kr.'], 75],
  [['ca. 80 €', 'aprox. €80', 'je 80 €', '80 € c/u', 'c. 80'], 80],
  [['-$5', '$-5'], -5],
  [['', 'n/a', '-', '??', 'TBC'], ''],
  [['1.5e3', '12 boxes', '$', '.,5.x', '1'.repeat(61)], NaN],
])('amounts %j', (cells, amount) => {
  expect(cells.map(cell => parseAmount(cell))).toEqual(cells.map(() => amount));
});

test.each([
  [['2.450', '18.000', '90'], '', 2450],
  [['2.450', '12,50'], '', 2450],
  [['2.450 €', 'ca. 850 €', 'aprox. 1.200 €'], '', 2450],
  [['2.450', '12,50', '9.99'], '', 2.45],
  [['2.450', '1,200'], '', 2.45],
  [['2.450', '0.125'], '', 2.45],
  [['2.450', '18.000'], 'Price (BHD)', 2.45],
  [['2.450', '12.250 BHD'], '', 2.45],
])('the column %j under "%s" starts with %d', (cells, heading, amount) => {
  expect(parseAmount(cells[0], numberStyle(cells, { heading }))).toBe(amount);
});

test.each<[cells: string[], day: string | null]>([
  [
    ['2023-11-03T08:15', '2023/11/3', '3.11.23', '03/11/2023 10:00', '3rd Nov, 2023', '3-Nov-23'],
    '2023-11-03',
  ],
  [['3. März 2023', '3 mars 2023', '3 de marzo de 2023', '3 mrt 2023'], '2023-03-03'],
  [['1er juil. 2023', 'luglio 2023'], '2023-07-01'],
  [['November 3, 2023', 'Nov. 3rd 2023'], '2023-11-03'],
  [['Nov 2023', '2023-11', '45231', '45231.75'], '2023-11-01'],
  [['29/02/2024'], '2024-02-29'],
  [['1.1.35'], '2035-01-01'],
  [['1.1.36'], '1936-01-01'],
  [['unknown', ' '], ''],
  [['18263', '73416', '31/04/2024', '29/02/2023', '3 Foo 2023', '1.1.1899', '1/1/202', 'last year'], null],
])('dates %j', (cells, day) => {
  vi.setSystemTime(new Date(2025, 5, 1));
  expect(cells.map(cell => parseDate(cell))).toEqual(cells.map(() => day));
});

test('a column of dates is read in one order, except for dates with points', () => {
  expect(dateOrder(['05/06/2023', '13/05/2023'])).toBe('dmy');
  expect(dateOrder(['05/06/2023', '05-13-2023', '13.5.2023', '14.5.2023'])).toBe('mdy');
  expect(dateOrder(['05/06/2023'])).toBe(localeDayFirst() ? 'dmy' : 'mdy');
  expect([parseDate('1/4/2024', 'mdy'), parseDate('1.4.2024', 'mdy')]).toEqual(['2024-01-04', '2024-04-01']);
});

test.each<[cells: string[], n: number, note?: string]>([
  [['', 'n/a'], 1],
  [['3 pcs', 'x3', '3x', '3 Stück', '3 off', '3,0'], 3],
  [['2.7'], 2, 'the quantity 2.7 is taken as 2'],
  [['9999.5'], 9999, 'the quantity 9999.5 is taken as 9999'],
  [['-1'], 1, 'the quantity is -1, so it is added as 1'],
  [['12000', '12000.5'], 9999, 'the quantity is taken as 9999, the most an item can have'],
  [['pcs'], 1, '“pcs” is not a quantity, so 1 is used'],
])('quantities %j', (cells, n, note) => {
  expect(cells.map(parseQty)).toEqual(cells.map(() => ({ n, note })));
});

test('service intervals', () => {
  const cells = ['18', 'Every 6 months', '6m', '3 yrs', 'Quarterly', '0', 'weekly', 'constructor'];
  expect(cells.map(parseMonths)).toEqual([18, 6, 6, 36, 3, '', null, null]);
});

test.each([
  ['Lavs', 'Audio', 'zarn'],
  ['C-stand', 'Grip', 'zarn'],
  ['Éclairage', 'Lighting', 'zarn'],
  ['Batteries & chargers', 'Power', 'zarn'],
  ['Kit > Microphones', 'Audio', 'zarn'],
  ['Lights / Big / Odd', 'Lighting', 'zarn'],
  ['Kit / Lights / Odd', 'Kit / Lights / Odd', 'typed'],
  ['Lights & stands', 'Lights & stands', 'typed'],
  ['camera  bags', 'Camera Bags', 'own'],
  ['GLASS', 'Glass', 'own'],
  ['constructor', 'constructor', 'typed'],
  ['y'.repeat(70), 'y'.repeat(60), 'typed'],
  ['n/a', '', ''],
])('the category %s', (typed, to, how) => {
  expect(mapCategory(typed, ['Camera Bags', 'Glass'])).toEqual({ to, how });
});

test('a kept category is not looked up', () => {
  expect(keepCategory('camera')).toEqual({ to: 'camera', how: 'typed' });
  expect(keepCategory('camera', ['Camera'])).toEqual({ to: 'Camera', how: 'zarn' });
});

test.each([
  ['Replacement-value (USD)', { kind: 'value', rank: 0 }],
  ['N° de série', { kind: 'serial', rank: 0 }],
  ['Stück', { kind: 'qty', rank: 0 }],
  ['Body serial #', { kind: 'serial', rank: 0, loose: true }],
  ['Date last serviced', { kind: 'lastService', rank: 0, loose: true }],
  ['Daily hire rate', { kind: 'skip', rank: 0, loose: true }],
  ['Total insured value', { kind: 'total', rank: 0, loose: true }],
  ['Price we paid', { kind: 'value', rank: 1, loose: true }],
  ['Sub-folder level 2', { kind: 'folder', rank: 2, loose: true }],
  ['Rental-/Sales price', { kind: 'skip', rank: 0 }],
  ['(£)', undefined],
  ['constructor', undefined],
])('the heading %s', (heading, kind) => expect(headingKind(heading)).toEqual(kind));
