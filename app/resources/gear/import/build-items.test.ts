/*
 * Turns small lists in many layouts and languages into incoming items, and checks both the items
 * and the report about the other rows. Text is first split into rows, `layout` separates headings
 * from the body, `guessColumns` assigns a target to each column, and `buildItems` does the rest.
 * Some tests pass the targets themselves, so that they don't depend on the guess. Row numbers in
 * the reports count from 1 and include titles and headings.
 */
import { expect, test } from 'vitest';
import type { Row } from '../../../formats/table';
import { readTableText } from '../../../formats/table-file';
import { buildItems, type BuildResult } from './build-items';
import { rowsOf } from './fixtures/lists';
import { guessColumns } from './guess-columns';
import { layout } from './layout';
import type { LoneWordChoice } from './row-kinds';

/**
 * Takes ready rows, or text in the short form of the fixtures, with `|` between cells.
 */
function build(rows: Row[] | string, lone: LoneWordChoice = 'auto'): BuildResult {
  const sheet = layout(typeof rows === 'string' ? rowsOf(rows) : rows);
  return buildItems(sheet, guessColumns(sheet), { lone });
}

/**
 * Goes through the reader for pasted text, so it also covers separators, quotes and list marks.
 */
const pasted = async (text: string): Promise<BuildResult> =>
  build((await readTableText(text)).sheets[0]!.rows);
const filed = ({ items }: BuildResult): string[] =>
  items.map(({ name, category = '' }) => `${name}/${category}`);
const problemsOf = ({ problems }: BuildResult): string[] => problems.map(({ n, text }) => `${n}: ${text}`);

// The quoted note spans several lines but is one row, so the items are on rows 3, 4 and 6.
test('a German schedule with a title, a repeated heading row and totals', async () => {
  const head = 'Pos;Hersteller;Modell;Bezeichnung;Kategorie;Serien-Nr.;Stück;Neuwert (€);Kaufdatum;Bemerkung';
  const result = await pasted(
    [
      'Inventar Müller Film',
      head,
      '1;Canon;C70;B-Kamera;Kameras;ABC-123;1;5.499;01.04.2022;"Zeile 1\r\n\r\n\r\nZeile 2"',
      '2;Sigma;18-35;Sigma 18-35 Art;Objektive;n/a;2 Stk;£649,50;;-',
      head,
      "3;;;'-Sandsack;Kram;abc 123;;;gestern;",
      '4;;;;;X99;;120;;',
      ';;;Zwischensumme;;;;6.798;;',
      ';;;MwSt. 19%;;;;1.291;;',
      ';;;;;;Gesamt;8.089;;',
    ].join('\n'),
  );
  // Maker, model and description are joined for the Canon, but the Sigma's description already
  // holds the other two, so nothing is repeated. Placeholders such as “n/a” and “-” leave their
  // field out.
  expect(result.items).toEqual([
    {
      name: 'Canon C70 B-Kamera',
      category: 'Camera',
      serial: 'ABC-123',
      qty: 1,
      value: 5499,
      purchased: '2022-04-01',
      notes: 'Zeile 1\n\nZeile 2',
    },
    { name: 'Sigma 18-35 Art', category: 'Lens', qty: 2, value: 649.5 },
    { name: '-Sandsack', category: 'Kram', serial: 'abc 123' },
  ]);
  expect(problemsOf(result)).toEqual([
    '6: “gestern” is not a date Zarn can read, so the purchase date is left empty',
    '6: the serial number abc 123 is also on row 3: both are added',
    '7: no name, so it is left out',
  ]);
  // The heading's € counts as three votes against one for the £ in a cell. The two headings are
  // the title and the repeated heading row.
  expect(result).toMatchObject({
    at: [3, 4, 6],
    left: { blank: 0, totals: 3, headings: 2, sections: 0, unnamed: 1 },
    categories: [
      { from: 'Kameras', to: 'Camera', count: 1 },
      { from: 'Objektive', to: 'Lens', count: 1 },
    ],
    kept: ['Kram'],
    currency: '€',
  });
});

// Each case has the heading row, the cells between name and place, and the label of a closing
// total row.
test.each([
  [
    'Bezeichnung;Seriennummer;Anzahl;Einzelpreis;Gesamtpreis;Anschaffungsdatum;Lagerplatz;Bemerkung',
    'k.A.;2 Stk.;1.850,- €;3.700,00 €;5. Okt. 2021',
    'zzgl. 19% MwSt.',
  ],
  [
    'Désignation;N° de série;Qté;Prix unitaire HT;Total HT;Date d’achat;Emplacement;Commentaires',
    'néant;2;1 850,00 €;3 700,00 €;5 octobre 2021',
    'Total TTC',
  ],
  [
    'Artículo;Nº de serie;Unidades;Precio unitario;Importe;Fecha de compra;Ubicación;Observaciones',
    's/n;2 uds.;1.850,00;3.700,00;5 de octubre de 2021',
    'Total sin IVA',
  ],
  [
    'Omschrijving;Serienummer;Aantal;Stuksprijs;Totaal;Aanschafdatum;Locatie;Opmerking',
    'n.v.t.;2 stuks;€ 1.850,-;€ 3.700,-;5 okt 2021',
    '21% btw',
  ],
  [
    'Descrizione;Matricola;Q.tà;Prezzo unitario;Totale;Data acquisto;Ubicazione;Note',
    'n.d.;2 pz;€ 1.850,00;€ 3.700,00;5 ottobre 2021',
    'Totale con IVA',
  ],
])('a list headed %s', async (head, cells, total) => {
  // Both items get the same serial cell. It is a placeholder, so the empty list of problems also
  // proves that no duplicate is reported.
  const result = await pasted(`${head}\nFlowtech;${cells};Van;OK\nForza;${cells};Van;OK\n${total};;;;999;;;`);
  const item = { qty: 2, value: 1850, purchased: '2021-10-05', location: 'Van', notes: 'OK' };
  expect(result.items).toMatchObject([
    { name: 'Flowtech', ...item },
    { name: 'Forza', ...item },
  ]);
  expect(problemsOf(result)).toEqual([]);
});

// The folder's own row is passed over, and the Nova gets its category from its folder column.
test('an inventory export lists its folders as rows', () => {
  const result = build('Entry Name|Entry Type|Primary Folder|Price\nLights|Folder||\nNova|Item|Lights|900');
  expect(filed(result)).toEqual(['Nova/Lighting']);
  expect(result.passed).toEqual([{ n: 2, text: 'Lights', to: '' }]);
});

// A heading that names no known category still ends the group above, so the tape isn't filed under
// Audio.
test('a pasted list with an opening word and group lines', async () => {
  const result = await pasted('Gear\nAudio:\n- 2x MKH 416 (S/N 4512345)\nOdds and ends:\nTape');
  expect(result.items).toEqual([
    { name: 'MKH 416', category: 'Audio', qty: 2, serial: '4512345' },
    { name: 'Tape' },
  ]);
  expect(result.passed.map(({ text, to }) => `${text}/${to}`)).toEqual([
    'Gear/',
    'Audio/Audio',
    'Odds and ends/',
  ]);
});

// The cells are quantity, value and total. A value of its own wins, and a typed 0 also keeps the
// total from being used. Otherwise the total is divided: 100 / 3 gives 33.33.
test.each([
  ['3||100', 33.33, ''],
  ['3|40|100', 40, ''],
  ['3|0|100', undefined, ''],
  ['|1.005|', 1.01, ''],
  ['2|abc|90', 45, 'abc'],
  ['|-5|', undefined, '-5'],
  ['|1000000001|', undefined, '1000000001'],
])('the quantity, value and total %s give the value %s', (cells, value, refused) => {
  // The 9.99 can only have a decimal point, which settles how 1.005 in the same column is read.
  const rows = rowsOf(`Stand|${cells}\nOther||9.99|`);
  const result = buildItems(layout(rows, false), ['name', 'qty', 'value', 'total']);
  expect(result.items[0]?.value).toBe(value);
  expect(problemsOf(result)).toEqual(
    refused ? [`1: “${refused}” is not a value, so the value is left empty`] : [],
  );
});

test('each column has its own number style and date order, and number cells have none', () => {
  // The 13 in one column and in the other can only be a day, so 1/2/2020 is 1 February under
  // Purchased and 2 January under Warranty.
  const rows = rowsOf(
    'Item|Value|Purchased|Warranty\nA|2.450|1/2/2020|1/2/2020\nB|1.125|13/2/2020|2/13/2020',
  );
  // Marks the 1.125 as a number cell, so its point is a decimal one and it rounds to 1.13, while
  // the text 2.450 means 2450.
  rows[2]!.nums = [1];
  expect(build(rows).items).toMatchObject([
    { value: 2450, purchased: '2020-02-01', warranty: '2020-01-02' },
    { value: 1.13 },
  ]);
});

// A clear total stays a total even with a serial number and quantity beside it. A lone “Summe”
// with a serial number is an item, and so is a product whose name starts with “Total”.
test.each([
  ['Grand total:|X1|1', false],
  ['Grand total incl. GST||', false],
  ['Total (excl. of VAT)||', false],
  ['Sales tax @ 8.5%||', false],
  ['Summe|X1|', true],
  ['Total dolly kit||', true],
])('the row %s is an item: %s', (row, item) => {
  expect(build(`Item|Serial|Qty\nFX6|A1|1\n${row}`).items).toHaveLength(item ? 2 : 1);
});

/**
 * Has one lone word above an item, then two in a row, then a row with only a place, which ends the
 * group: the tape has no category.
 */
const GROUPED = 'FX6|1|Van\nAUDIO\nMKH 416|1|Van\nMonitor\nLED\nSmallHD|1|Van\n||Attic\nTape|2|Van';

// When all are taken for headings, LED replaces Monitor as the nearer one, so the SmallHD is filed
// under Lighting.
test.each<[text: string, lone: LoneWordChoice, items: string]>([
  [GROUPED, 'auto', 'FX6/,MKH 416/Audio,Monitor/Audio,LED/Audio,SmallHD/Audio,Tape/'],
  [GROUPED, 'headings', 'FX6/,MKH 416/Audio,SmallHD/Lighting,Tape/'],
  [GROUPED, 'items', 'FX6/,AUDIO/,MKH 416/,Monitor/,LED/,SmallHD/,Tape/'],
  ['Cameras\nFX6|1|Van\nMonitor\nSmallHD|1|Van', 'auto', 'FX6/Camera,SmallHD/Monitoring'],
])('rows that hold only a word for a kind of kit: %# (%$)', (text, lone, items) => {
  expect(filed(build(`Item|Qty|Where\n${text}`, lone)).join()).toBe(items);
});

test.each<[lone: LoneWordChoice, items: string[]]>([
  ['auto', ['Sony FX6/', 'Tripod/', 'Lamp/']],
  ['items', ['Van/', 'Sony FX6/', 'Loft/', 'Tripod/', 'Lamp/']],
])('the headings of a typed list can be taken for items: %s', async (lone, items) => {
  const rows = (await readTableText('Van\nSony FX6\n\nLoft\nTripod\nLamp')).sheets[0]!.rows;
  const result = build(rows, lone);
  expect(filed(result)).toEqual(items);
  // Counts the candidates whichever way they were taken.
  expect(result.lone.rows).toBe(2);
});

// A category column shows where categories are written, so the lone word stays an item but is
// still counted.
test('a list with a category column has no group headings', () => {
  const result = build('Item|Qty|Category\nAUDIO\nFX6|1|Cams');
  expect(filed(result)).toEqual(['AUDIO/', 'FX6/Camera']);
  expect(result.lone).toEqual({ rows: 1, headings: 0, example: 'AUDIO' });
});

// A comparison that kept only Latin letters would find all three rows equal and lose the tripod.
test('rows in another script are not taken for the heading row printed again', () => {
  const sheet = layout(rowsOf('品名|場所\n三脚|倉庫\n品名|場所'), true);
  expect(buildItems(sheet, ['name', 'location']).items).toEqual([{ name: '三脚', location: '倉庫' }]);
});

test('notes carry the headings that say something, and long text is shortened with a report', () => {
  const rows = rowsOf(`Item|Notes|Kit contents|Service\n${'n'.repeat(201)}|Spare battery|bag|weekly`);
  const result = buildItems(layout(rows), ['name', 'notes', 'notes', 'serviceEvery']);
  // The heading “Notes” would add nothing, but “Kit contents” explains its text and goes in front
  // of it.
  expect(result.items).toEqual([{ name: 'n'.repeat(200), notes: 'Spare battery\nKit contents: bag' }]);
  expect(problemsOf(result)).toEqual([
    '2: the name is shortened to 200 characters',
    '2: “weekly” is not a number of months, so the service interval is left empty',
  ]);
});

// Each of the 2,100 pairs has a row without a name and a heading, so both lists hit their limits,
// 2,000 and 200, while `left` goes on counting.
test('the report stays bounded while the counts cover every row', () => {
  const result = build(`Item|Qty|Where\n${'|1|Van\nAUDIO\n'.repeat(2100)}FX6|1|Van`);
  expect([result.problems.length, result.passed.length]).toEqual([2000, 200]);
  expect(result.left).toMatchObject({ unnamed: 2100, sections: 2100 });
});
