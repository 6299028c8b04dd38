/*
 * Checks how raw rows become columns with a meaning: finding the heading row, setting title lines
 * aside, and guessing what each column holds. The lists are written as text, with | between cells
 * and a line break between rows.
 */
import { expect, test } from 'vitest';
import { rowsOf } from './fixtures/lists';
import { guessColumns } from './guess-columns';
import { findHeader } from './heading-row';
import { layout } from './layout';

// The index counts from 0, and -1 means no heading row. In the last case 25 lines put the heading
// at index 25, one row too far.
test.each([
  ['below a title and an address', 'Kit 2024\n1 High St\nItem|Serial number|Value\nFX6|A1|900', 2],
  ['of one known word', 'Item\nFX6|2', 0],
  ['of unknown words above numbers', 'Dings|Wieviel\nFX6|2\nStand|4', 0],
  ['not in a sheet of two rows', 'Dings|Wieviel\nFX6|2', -1],
  ['not with one known word of two', 'Item|Whatever\nFX6|Van', -1],
  ['not in a row with a number', 'Item|Value|2024\nFX6|Van|x', -1],
  ['not in a sentence that mentions a name', 'Item|Please write your name on it\nFX6|Van', -1],
  ['not in a group line below items', 'FX6|1|900\nFX3|2|400\nStorage\nSSD|4|90', -1],
  ['not in a group line of a narrow list', 'FX6|1\nCase\nPeli 1510|2', -1],
  ['not after row 25', `${'Intro\n'.repeat(25)}Item|Value\nFX6|900`, -1],
])('finds the heading row: %s', (_, text, index) => expect(findHeader(rowsOf(text))).toBe(index));

test('sets title lines aside only above a wide table without headings', () => {
  // "Lone" has a single cell too, but it comes after the first item and so stays in the body.
  const wide = layout(rowsOf('My kit\n|Spring\nFX6|1|900\nLone'));
  expect(wide.above.map(({ text }) => text)).toEqual(['My kit', 'Spring']);
  expect(wide.body.map(({ n }) => n)).toEqual([3, 4]);
  expect(layout(rowsOf('My kit\nFX6|1')).titles).toBe(0);
  expect(layout(rowsOf('A||\nB||')).body).toHaveLength(1);
  // Ten lines come before the item, but no more than eight count as titles.
  expect(layout(rowsOf(`${'Intro\n'.repeat(10)}FX6|1|900`)).titles).toBe(8);
});

const PROSE = 'A long sentence about the state that this is in';

// A column without a target leaves an empty place between the commas. The same heading can lead to
// different targets: "Folder" is a category above "Cameras" and a location above "Shelf A". In the
// list without headings, the years and the second column of small numbers get no target, and the
// dates go to the notes.
test.each([
  ['Item|Description\n1|FX6 body\n2|Tripod\n3|Stand', ',name'],
  ['Item name|Description|Name\nFX6|Main camera|A', 'name,notes,'],
  ['Item|Worth|Cost\nFX6|900|450', 'name,,value'],
  ['Item|Price paid|Insured value|Total\nFX6|450|900|900', 'name,,value,'],
  ['Item|Total|Zzz\nFX6|900|£450', 'name,total,'],
  ['Item|Folder\nFX6|Cameras\n50mm|Lenses', 'name,category'],
  ['Item|Folder|Category\nFX6|Cameras|A', 'name,,category'],
  ['Item|Folder|Day rate|Serial\nFX6|Shelf A|£90|n/a', 'name,location,,'],
  ['Artículo|Marca|Cantidad|Precio|Ubicación\nFX6|Sony|1|5.999,00|Furgoneta', 'name,make,qty,value,location'],
  ['Nome|Quantità|Numero di serie|Data di acquisto\nFX6|1|A1|1/2/2020', 'name,qty,serial,purchased'],
  [
    `1|Sony FX6|1|£900|4512345|2019|3|Lights|1/2/2020|${PROSE}\n` +
      `2|Manfrotto tripod legs|4|£20|9912345|2021|1|Grip|3/4/2021|${PROSE}\n` +
      `3|Sennheiser MKH 416|2|£5|7712345|2020|9|Mics|5/6/2022|${PROSE}`,
    ',name,qty,value,serial,,,category,notes,notes',
  ],
])('guesses the columns of %j', (text, targets) => {
  expect(guessColumns(layout(rowsOf(text))).join()).toBe(targets);
});
