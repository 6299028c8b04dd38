import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { effort } from '../../test/effort';
import { makeZip } from './fixtures/make-zip';
import { readTableFile, readTableText } from './table-file';

const file = (name: string, ...content: (string | number[] | Uint8Array<ArrayBuffer>)[]) =>
  new File(
    content.map(part => (Array.isArray(part) ? Uint8Array.from(part) : part)),
    name,
  );

const SAVE_AS =
  'Nothing was read from it. Open it in Excel, Numbers or Google Sheets, save it as Excel (.xlsx) or CSV, and choose that file.';
const archive = makeZip([{ name: 'Index.zip', data: 'x' }]);

test('a workbook is detected whatever its extension, and its empty sheets are dropped', async () => {
  const bytes = readFileSync(new URL('fixtures/kit-libreoffice.xlsx', import.meta.url));
  const table = await readTableFile(file('kit.csv', new Uint8Array(bytes)));
  expect([table.name, table.kind, table.sheets.map(sheet => sheet.name)]).toEqual([
    'kit.csv',
    'xlsx',
    ['Kit', 'Old'],
  ]);
});

test.each([
  [file('a.csv'), 'empty', '“a.csv” is empty. Nothing was read from it.'],
  [
    { name: 'a.csv', size: 25_600_000, arrayBuffer: () => Promise.reject(new Error('was read')) },
    'big',
    '“a.csv” is 26 MB, more than Zarn will read (20 MB). Nothing was read from it. Save only the sheet with your kit as CSV and try that.',
  ],
  [
    file('a.txt', [0xd0, 0xcf, 0x11, 0xe0, 0]),
    'xls',
    `“a.txt” is in the older Excel format (.xls), which Zarn cannot read. ${SAVE_AS}`,
  ],
  [
    file('a.xlsx', [0xd0, 0xcf, 0x11, 0xe0], [...Buffer.from('EncryptedPackage', 'utf16le')]),
    'kind',
    '“a.xlsx” is protected with a password, so Zarn cannot read it. Nothing was read from it. Save a copy without the password, and choose that file.',
  ],
  [
    file('a.XLS', 'Item,Qty'),
    'xls',
    `“a.XLS” is in the older Excel format (.xls), which Zarn cannot read. ${SAVE_AS}`,
  ],
  [
    file('a.numbers', archive),
    'kind',
    '“a.numbers” is a Numbers file, which Zarn cannot read. Nothing was read from it. In Numbers, choose File → Export To → CSV or Excel, and pick that file.',
  ],
  [file('a.pages', archive), 'kind', `“a.pages” is a Pages file, which Zarn cannot read. ${SAVE_AS}`],
  [file('a.ods', archive), 'kind', `“a.ods” is a OpenDocument file, which Zarn cannot read. ${SAVE_AS}`],
  [
    file('a.xlsx', archive),
    'kind',
    'This file is not an Excel workbook (a Numbers or Pages file, or a zip of something else). Nothing was read from it. In Numbers, choose File → Export To → CSV or Excel, and pick that file.',
  ],
  [
    file('a.xlsx', makeZip([{ name: 'xl/workbook.xml', data: '<sheet/>' }])),
    'empty',
    '“a.xlsx” has no rows in it. Nothing was read from it.',
  ],
  [
    file('a.pdf', '%PDF-1.4'),
    'kind',
    '“a.pdf” is a PDF, which Zarn cannot read as a list. Nothing was read from it. Copy the rows out of it and paste them here instead.',
  ],
  [
    file('', 'Item', [0]),
    'binary',
    '“file” is not a list Zarn can read: it is not text and not an Excel .xlsx file. Nothing was read from it. Choose a CSV or .xlsx file, or paste the rows instead.',
  ],
  [file('a.csv', 'x'.repeat(48), [1, 2]), 'binary', expect.stringContaining('is not a list Zarn can read')],
  [file('a.csv', '\n ,,\n- \n'), 'empty', '“a.csv” has no rows in it. Nothing was read from it.'],
])('refuses $0.name as $1', async (chosen, code, message) => {
  await expect(readTableFile(chosen)).rejects.toEqual(expect.objectContaining({ code, message }));
});

test.each([
  ['text that begins like an archive', file('a.csv', 'PKG,Item\n1,Box'), ['PKG', 'Item']],
  [
    'a control character in a hundred',
    file('a', 'x'.repeat(49) + ',', 'y'.repeat(49), [1]),
    ['x'.repeat(49), `${'y'.repeat(49)}\x01`],
  ],
  ['a heading alone', file('a.txt', 'Lenses:'), ['Item']],
])('reads %s', async (_, chosen, cells) => {
  expect((await readTableFile(chosen)).sheets[0]?.rows[0]?.cells).toEqual(cells);
});

test('reads pasted text as spreadsheet cells or as a list with one item per line', async () => {
  const { name, kind, sheets } = await readTableText('Item\tQty\nCamera, small\t2');
  expect([name, kind]).toEqual(['the pasted text', 'text']);
  expect(sheets).toEqual([
    {
      name,
      truncated: false,
      list: false,
      rows: [
        { n: 1, cells: ['Item', 'Qty'] },
        { n: 2, cells: ['Camera, small', '2'] },
      ],
    },
  ]);
  const list = (await readTableText('2x Camera\n\nTripod')).sheets[0];
  expect(list?.list).toBe(true);
  expect(list?.rows.map(row => row.cells)).toEqual([
    ['Item', 'Quantity'],
    ['Camera', '2'],
    ['Tripod', ''],
  ]);
});

test.each([
  [
    'FX6, £5,499\nLens, £650',
    [
      ['FX6', '£5499'],
      ['Lens', '£650'],
    ],
  ],
  [
    'FX6 $5,499\nLight - $1,890',
    [
      ['Item', 'Value'],
      ['FX6', '$5499'],
      ['Light', '$1890'],
    ],
  ],
  ['Clamp,£5,100', [['Clamp', '£5', '100']]],
  ['•\tSony FX6\n•\tTripod', [['Item'], ['Sony FX6'], ['Tripod']]],
  ['\t1.\tSony FX6\n\t⁃\tTripod', [['Item'], ['Sony FX6'], ['Tripod']]],
  ['Cameras:\n\tSony FX6\n\tSony FX3', [['Item'], ['Cameras'], ['Sony FX6'], ['Sony FX3']]],
  [
    '\tSony FX6\t2\nGrip\tStand\t4',
    [
      ['', 'Sony FX6', '2'],
      ['Grip', 'Stand', '4'],
    ],
  ],
])('tells tabs that indent from tabs between columns: %j', async (text, cells) => {
  expect((await readTableText(text)).sheets[0]?.rows.map(row => row.cells)).toEqual(cells);
});

test.each([
  [' \n\t', 'empty', 'Nothing is pasted yet.'],
  ['- \n- ', 'empty', 'No rows were found in the pasted text.'],
  [
    'x'.repeat(20_000_001),
    'big',
    'That is more text than Zarn will read in one go. Nothing was read from it. Paste it in parts, or save it as a file and choose that.',
  ],
])('refuses a paste: %#', async (text, code, message) => {
  await expect(readTableText(text)).rejects.toEqual(expect.objectContaining({ code, message }));
});

test.each([
  ['spaces', ' '.repeat(100_000)],
  ['thousands', `FX6${',000'.repeat(100_000)}`],
])('a text that begins with very many %s is read quickly', async (_, start) => {
  expect(await effort(() => readTableText(`${start}Camera\nTripod\nLamp`))).toBeLessThan(2000);
});
