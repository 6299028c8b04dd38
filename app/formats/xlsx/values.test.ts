/*
 * Pins down the pure conversions of dates, formats, numbers and column letters at their limits.
 */
import { expect, test } from 'vitest';
import { colIndex, isDateFormat, serialToISO, tidyNumber } from './values';

// Day 0 is valid only in the 1904 system, where 1462 days are added.
test.each([
  [0, false, ''],
  [1, false, '1899-12-31'],
  [61, false, '1900-03-01'],
  [45352.99, false, '2024-03-01'],
  [2_958_465, false, '9999-12-31'],
  [2_958_466, false, ''],
  [NaN, false, ''],
  [Infinity, false, ''],
  [0, true, '1904-01-01'],
])('day %d (1904: %s) is %s', (day, date1904, date) => expect(serialToISO(day, date1904)).toBe(date));

// Without a day or year, "mm" counts as a date only if no digit placeholder follows, hence
// `mm:ss.0` is false.
test.each([
  ['dd/mm/yyyy', true],
  ['[$-409]MMM;@', true],
  ['h:mm AM/PM', true],
  ['mm:ss.0', false],
  ['0.00 "days"', false],
  ['0\\d [Red]', false],
  ['#,##0 "y"', false],
  ['General', false],
])('%s shows a date: %s', (code, date) => expect(isDateFormat(code)).toBe(date));

test.each([
  ['0.1', '0.1'],
  ['123456789012345678', '123456789012346000'],
  ['1E-7', '1e-7'],
  ['1e21', '1e+21'],
  ['-0', '0'],
  ['n/a', 'n/a'],
])('%s is written %s', (stored, tidy) => expect(tidyNumber(stored)).toBe(tidy));

test('columns count from A', () => {
  expect(['A1', 'z9', 'AA1', 'BH7', '7', ''].map(colIndex)).toEqual([0, 25, 26, 59, -1, -1]);
});
