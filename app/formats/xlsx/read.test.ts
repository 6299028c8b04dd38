/*
 * Checks `readXlsx` from the bytes of an archive to its sheets, rows and refusals. Saved files
 * from three programs cover real output, while the other tests build small archives in memory with
 * just the markup they need. `workbook` supplies a default sheet whose parts a test can replace,
 * and `rowsOf` keeps only the rows of the first sheet. Expected rows name `nums`, `merged` and
 * `cut` only where they apply, so an unexpected flag fails the comparison too.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { makeZip } from '../fixtures/make-zip';
import { readXlsx } from './read';

const SHEET = 'xl/worksheets/sheet1.xml';

/** Builds a workbook whose first sheet contains `rows`. `parts` adds further parts or replaces the default ones. */
function workbook(rows: string, parts: Record<string, string> = {}): Uint8Array {
  // The spread comes last, so an entry with the same name replaces the default one, as the merged
  // cell test does with `SHEET`.
  const all = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="One"/></sheets></workbook>',
    [SHEET]: `<worksheet><sheetData>${rows}</sheetData></worksheet>`,
    ...parts,
  };
  return makeZip(Object.entries(all).map(([name, data]) => ({ name, data })));
}

const rowsOf = async (bytes: Uint8Array) => (await readXlsx(bytes))[0]?.rows;

test.each(['openpyxl', 'xlsxwriter', 'libreoffice'])('reads what %s writes', async program => {
  const bytes = readFileSync(new URL(`../fixtures/kit-${program}.xlsx`, import.meta.url));
  // openpyxl saves formulas without their results.
  const total = program === 'openpyxl' ? [] : ['2999'];
  const note = 'Ärger mit <Akku> & „Licht“\nzweimal';
  // Row numbers are those of the file, so the jump from 3 to 9 shows in `n` and not as empty rows.
  // The asset code and the date are text, hence `nums` lists only columns 1 and 3, plus 7 where a
  // total was saved. Empty and hidden sheets are still returned.
  expect(await readXlsx(bytes)).toEqual([
    {
      name: 'Kit',
      hidden: false,
      truncated: false,
      rows: [
        { n: 1, cells: ['Item', 'Qty', 'Asset', 'Price', 'Bought', 'Insured', 'Note', 'Total'] },
        {
          n: 2,
          cells: ['Camera A7', '2', '000123', '1499.5', '2024-03-01', 'TRUE', note, ...total],
          nums: total.length ? [1, 3, 7] : [1, 3],
        },
        { n: 3, cells: ['Tripod', '0.3', '1234567', '', '', 'FALSE', '=1'], nums: [1] },
        { n: 9, cells: ['After a gap'] },
      ],
    },
    { name: 'Empty', hidden: false, truncated: false, rows: [] },
    { name: 'Old', hidden: true, truncated: false, rows: [{ n: 1, cells: ['Gone'] }] },
  ]);
});

test('finds parts whose names have other capitals or backslashes', async () => {
  const parts = Object.entries({
    'xl\\workbook.xml': '<workbook><sheet name="One" r:id="a"/></workbook>',
    'xl\\_rels\\workbook.xml.rels': '<Relationship Id="a" Target="Worksheets\\Kit.xml"/>',
    'xl\\worksheets\\Kit.xml': '<row><c t="s"><v>0</v></c></row>',
    'xl/SharedStrings.xml': '<si><t>Tripod</t></si>',
  }).map(([name, data]) => ({ name, data }));
  // The target becomes xl/worksheets/kit.xml, in lower case with forward slashes, so the sheet is
  // found only if archive names are matched just as loosely.
  expect(await rowsOf(makeZip(parts))).toEqual([{ n: 1, cells: ['Tripod'] }]);
});

// The last two columns are the expected text and whether the cell is listed in `nums`. The value
// 0.5 falls on day 0, which `serialToISO` refuses, so it stays a number. Under "[h]:mm:ss" only
// the bracketed part is ignored, so the remaining "mm" makes 1.5 a date.
test.each([
  ['a date with a time', '<c s="1"><v>45352.75</v></c>', '2024-03-01', false],
  ['a time of day alone', '<c s="1"><v>0.5</v></c>', '0.5', true],
  ['a duration under a custom format', '<c s="2"><v>1.5</v></c>', '1899-12-31', false],
  ['the same number without a date format', '<c s="0"><v>45352</v></c>', '45352', true],
  ['a style that is not there', '<c s="99"><v>45352</v></c>', '45352', true],
  ['a code padded with zeros', '<c s="3"><v>123</v></c>', '000123', false],
  ['a code longer than its zeros', '<c s="3"><v>1234567</v></c>', '1234567', false],
  ['a fraction under such a format', '<c s="3"><v>12.5</v></c>', '12.5', true],
  ['binary noise', '<c><v>0.30000000000000004</v></c>', '0.3', true],
  ['a shared string in two runs', '<c t="s"><v>0</v></c>', 'bold & plain', false],
  ['Japanese text without its readings', '<c t="s"><v>1</v></c>', '東京', false],
  ['a string of a formula', '<c t="str"><f>A1</f><v> &amp;lt; </v></c>', '&lt;', false],
  ['an inline string', '<c t="inlineStr"><is><t>a_x000D_b_x0001_&#x1;</t></is></c>', 'a\rb', false],
  ['CDATA', '<c t="inlineStr"><is><t>1 &amp; <![CDATA[<b> &amp; 2]]></t></is></c>', '1 & <b> &amp; 2', false],
  ['an ISO date', '<c t="d"><v>2024-03-01T10:00:00</v></c>', '2024-03-01', false],
])('a cell holding %s', async (_, cell, text, number) => {
  // A cell's `s` counts within `cellXfs` alone: 0 is plain, 1 is a built-in date, and 2 and 3 use
  // the custom formats 164 and 165. Counting the entry in `cellStyleXfs` as well would shift them
  // all by one.
  const parts = {
    'xl/sharedStrings.xml':
      '<sst><si><r><t>bold &amp; </t></r><r><t xml:space="preserve">plain</t></r></si>' +
      '<si><t>東京</t><rPh sb="0" eb="2"><t>トウキョウ</t></rPh></si></sst>',
    'xl/styles.xml':
      '<styleSheet><numFmts><numFmt numFmtId="164" formatCode="[h]:mm:ss"/><numFmt numFmtId="165" formatCode="000000"/></numFmts>' +
      '<cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>' +
      '<cellXfs><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="164"><alignment/></xf><xf numFmtId="165"/></cellXfs></styleSheet>',
  };
  // Spreading `false` adds nothing, so a text cell expects a row without `nums`.
  expect(await rowsOf(workbook(`<row>${cell}</row>`, parts))).toEqual([
    { n: 1, cells: [text], ...(number && { nums: [0] }) },
  ]);
});

test('rows and cells are positioned with or without a reference', async () => {
  // The `x:` prefix keeps these cells off the fast path of the row reader, so its slower search is
  // tested here.
  const value = (reference: string, text: string) => `<x:c${reference}><x:v>${text}</x:v></x:c>`;
  const rows =
    `<x:row r="7">${value(' r="B7"', '1')}${value('', '2')}<x:c/>${value('', '4')}</x:row>` +
    `<x:row>${value('', '5')}${value(' r="BH8"', '6')}${value(' r="BI8"', '7')}${value(' r="8"', '8')}</x:row>` +
    '<x:row/><x:row><x:c t="e"><x:v>#N/A</x:v></x:c><x:c t="s"><x:v>9</x:v></x:c></x:row>' +
    `<x:row>${value(' r="A1"', 'old')}${value(' r="A1"', 'new')}</x:row>`;
  const read = await rowsOf(workbook(rows));
  // The second row has no number and follows 7, so it is 8. Row 9 is empty, and row 10 holds only
  // an error and a shared string index that does not exist, so both are dropped but still counted.
  expect(read?.map(row => row.n)).toEqual([7, 8, 11]);
  expect(read?.[0]?.cells).toEqual(['', '1', '2', '', '4']);
  // BH is column 2 * 26 + 8 - 1 = 59, the last one kept, so the row has 60 cells. BI lies beyond
  // it, and the reference "8" has no letters.
  expect(read?.[1]?.cells).toEqual(['5', ...Array<string>(58).fill(''), '6']);
  expect(read?.[2]?.cells).toEqual(['new']);
});

test('a merged cell counts for every row that it spans', async () => {
  const rows =
    '<row r="2"><c r="A2" t="str"><v>Van</v></c><c r="B2" t="str"><v>FX6</v></c><c r="C2"><v>9</v></c></row>' +
    '<row r="3"><c r="B3" t="str"><v>FX3</v></c></row><row r="5"><c r="B5" t="str"><v>Cage</v></c></row>';
  // A2:A4 fills row 3 and stops before row 5, as row 4 is not in the file. C2:D3 fills only its
  // first column, C. B3:D3 starts and ends in row 3, so it has nothing to fill.
  const merges =
    '<mergeCells><mergeCell ref="A2:A4"/><mergeCell ref="C2:D3"/><mergeCell ref="B3:D3"/></mergeCells>';
  const bytes = workbook('', { [SHEET]: `<worksheet><sheetData>${rows}</sheetData>${merges}</worksheet>` });
  expect(await rowsOf(bytes)).toEqual([
    { n: 2, cells: ['Van', 'FX6', '9'], nums: [2] },
    { n: 3, cells: ['Van', 'FX3', '9'], nums: [2], merged: [0, 2] },
    { n: 5, cells: ['', 'Cage'] },
  ]);
});

test('long cells and shared strings are truncated and flagged, and so are sheets with too many rows', async () => {
  // This is one character over the limit, so `long.slice(1)` below fits exactly and must not be
  // flagged.
  const long = 'x'.repeat(2001);
  const cell = (text: string) => `<row><c t="str"><v>${text}</v></c></row>`;
  const read = await rowsOf(
    workbook(`<row><c t="s"><v>0</v></c></row>${cell(long)}${cell(long.slice(1))}`, {
      'xl/sharedStrings.xml': `<si><t>${long}</t></si>`,
    }),
  );
  expect(read?.map(row => [row.cells[0]?.length, row.cut])).toEqual([
    [2000, true],
    [2000, true],
    [2000, undefined],
  ]);
  // The extra row is empty, so nothing is lost and the sheet does not count as truncated.
  const [full] = await readXlsx(workbook(cell('a').repeat(10_000) + '<row/>'));
  expect([full?.rows.length, full?.truncated]).toEqual([10_000, false]);
  const [more] = await readXlsx(workbook(cell('a').repeat(10_001)));
  expect([more?.rows.length, more?.truncated]).toEqual([10_000, true]);
});

test('sheets are found through their relationships, each part is read once, and at most 30 are read', async () => {
  const row = (text: string) => `<row><c t="str"><v>${text}</v></c></row>`;
  // The first two lead to the same part, so the second is skipped, and so is the chart sheet. The
  // id "constructor" has no relationship and must not find an inherited property, so the fourth
  // sheet falls back to sheet4.xml and, lacking a name, becomes "Sheet 4". The last one finds no
  // part at all.
  const sheets = [
    '<sheet name="First" r:id="a"/>',
    '<sheet name="Again" r:id="b"/>',
    '<sheet name="Chart" r:id="c"/>',
    '<sheet r:id="constructor" state="veryHidden"/>',
    '<sheet name="Not there" r:id="e"/>',
  ];
  const bytes = workbook('', {
    'xl/workbook.xml': `<workbookPr date1904="true"/><sheets>${sheets.join('')}</sheets>`,
    'xl/_rels/workbook.xml.rels':
      '<Relationship Id="a" Target="/xl/worksheets/kit.xml"/><Relationship Id="b" Target="./worksheets/kit.xml"/>' +
      "<Relationship Target = 'chartsheets/sheet1.xml' Id = 'c'/>",
    'xl/worksheets/kit.xml': row('kit'),
    'xl/worksheets/sheet4.xml': row('four'),
    'xl/chartsheets/sheet1.xml': row('chart'),
  });
  expect((await readXlsx(bytes)).map(({ name, hidden, rows }) => [name, hidden, rows[0]?.cells[0]])).toEqual([
    ['First', false, 'kit'],
    ['Sheet 4', true, 'four'],
  ]);

  // One sheet more than the limit of 30. Without relationship ids, each is found by its position.
  const many = Array.from({ length: 31 }, (_, i) => i + 1);
  const book = workbook('', {
    'xl/workbook.xml': many.map(i => `<sheet name="${i}"/>`).join(''),
    ...Object.fromEntries(many.map(i => [`xl/worksheets/sheet${i}.xml`, row('x')])),
  });
  expect((await readXlsx(book)).map(sheet => sheet.name)).toEqual(many.slice(0, 30).map(String));
});

test('unreadable files are rejected with a message for the user', async () => {
  const refusal = (code: string, start: string) =>
    expect.objectContaining({ code, message: expect.stringMatching(start) });
  // The first two fail while the workbook part is opened. In the third that part is readable and
  // the sheet is not, which leads to the other message about damage.
  const cases: [Uint8Array, ReturnType<typeof refusal>][] = [
    [
      makeZip([{ name: 'word/document.xml', data: 'x' }]),
      refusal('kind', '^This file is not an Excel workbook'),
    ],
    [new Uint8Array(100), refusal('damaged', '^This Excel file could not be opened: it looks damaged or is')],
    [
      makeZip([
        { name: 'xl/workbook.xml', data: '<sheet/>' },
        { name: SHEET, data: 'not deflate data', method: 8 },
      ]),
      refusal('damaged', '^This Excel file could not be read all the way through'),
    ],
  ];
  for (const [bytes, error] of cases) await expect(readXlsx(bytes)).rejects.toEqual(error);
});

test('reading stops when the caller abandons it', async () => {
  // `readXlsx` reports unknown errors as damage, so the code below also shows that abandoning is
  // passed on unchanged.
  const reading = readXlsx(workbook('<row/>'.repeat(1000)), { abandoned: () => true });
  await expect(reading).rejects.toMatchObject({ code: 'abandoned' });
});
