/*
 * Runs the same values through both cell writers: `csvCell` only quotes, while `csvText` also puts
 * an apostrophe before text that could start a formula.
 */
import { expect, test } from 'vitest';
import { csvCell, csvText } from './csv';

// Each row holds the value, then the `csvCell` result, then the `csvText` result. The number -40
// gets an apostrophe only from `csvText`.
test.each([
  ['plain, with "quotes"', '"plain, with ""quotes"""', '"plain, with ""quotes"""'],
  ['=1+1', '"=1+1"', `"'=1+1"`],
  ['\tcut', '"\tcut"', `"'\tcut"`],
  ['\rcut', '"\rcut"', `"'\rcut"`],
  ['@sum', '"@sum"', `"'@sum"`],
  [-40, '"-40"', `"'-40"`],
  ['two\nlines', '"two\nlines"', '"two\nlines"'],
  [undefined, '""', '""'],
  [0, '"0"', '"0"'],
])('%j as a cell, and as words that no spreadsheet runs', (value, cell, words) => {
  expect([csvCell(value), csvText(value)]).toEqual([cell, words]);
});
