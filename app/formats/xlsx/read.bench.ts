/*
 * Times `readXlsx` on a generated workbook of 5000 rows and 8 columns against merely unzipping the
 * same parts. The cells mix shared strings, plain numbers, styled numbers and an empty styled
 * cell, and the parts are deflated so that both sides have the same decompression to do.
 */
import { test } from 'vitest';
import { compare, report } from '../../../test/bench';
import { deflated, makeZip } from '../fixtures/make-zip';
import { zipEntry } from '../zip';
import { readXlsx } from './read';

test('workbook', async () => {
  const strings: string[] = [];
  // `push` returns the new length, so subtracting 1 gives the index that the cell must store.
  // Repeated texts are not shared, which makes 4 * 5000 = 20,000 strings.
  const text = (value: string) => ` t="s"><v>${strings.push(value) - 1}</v></c>`;
  const rows = Array.from({ length: 5000 }, (_, i) => {
    const cells = [
      text(`Camera body ${i}`),
      text('Camera &amp; lens'),
      `><v>${i % 5}</v></c>`,
      ` s="1"><v>${i}.5</v></c>`,
      ` s="2"><v>${45000 + (i % 400)}</v></c>`,
      text(`AB${i * 7919}`),
      ' s="1"/>',
      text('Shelf 4'),
    ];
    // Each fragment above continues an open tag, so a column letter and row number complete it.
    const row = cells.map((cell, column) => `<c r="${'ABCDEFGH'.charAt(column)}${i + 1}"${cell}`);
    return `<row r="${i + 1}" spans="1:8">${row.join('')}</row>`;
  });
  const parts = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="Kit" sheetId="1"/></sheets></workbook>',
    'xl/sharedStrings.xml': `<sst>${strings.map(value => `<si><t>${value}</t></si>`).join('')}</sst>`,
    'xl/styles.xml': '<cellXfs><xf numFmtId="0"/><xf numFmtId="4"/><xf numFmtId="14"/></cellXfs>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`,
  };
  const entries = Object.entries(parts).map(async ([name, xml]) => ({
    name,
    data: await deflated(xml),
    method: 8,
  }));
  const bytes = makeZip(await Promise.all(entries));

  const ratio = await compare(
    () => readXlsx(bytes),
    async () => {
      for (const name of Object.keys(parts)) await zipEntry(bytes, name);
    },
  );
  report('Reading a workbook against unzipping it and reading its XML as text', ratio, 8);
});
