/** Lists as people keep them, in several languages. Each shows a layout or a wording that was once misread. */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readTableText } from '../../../formats/table-file';
import { withoutChatNames } from '../../../formats/typed-text';
import { buildItems, type BuildResult } from './build-items';
import { guessColumns } from './guess-columns';
import type { IncomingItem } from './incoming';
import { layout } from './layout';
import { findListGroups } from './list-groups';

const summary = ({ name, qty = 1, ...item }: IncomingItem): string =>
  [`${qty} ${name}`, item.category, item.serial, item.value, item.location, item.purchased, item.notes]
    .map(value => String(value ?? '').replaceAll('\n', ' / '))
    .join('|')
    .replace(/\|+$/, '');

test.each<[rule: string, list: string[], items: string[]]>([
  [
    'a hire quote: rates and their totals are no values, and stock numbers no serial numbers',
    [
      'Northlight Hire;;;;;',
      'Stock No;Item;Qty;Day Rate;Line Total;Replacement',
      'CAMERA;;;;;',
      '4410021;Alexa Mini;1;£450.00;£1,350.00;£48,500.00',
      '4410030;Battery;8;£12.00;£288.00;£640.00',
      ';;;Subtotal;£1,638.00;',
    ],
    ['1 Alexa Mini|Camera||48500', '8 Battery|Camera||640'],
  ],
  [
    'control numbers are no prices, and calibration dates no purchases',
    [
      'Ctrl;Description;Loc;Cal due',
      '21503487;Light meter;Lab 3;2031-05-01',
      '21503490;Tripod;Lab 4;2031-05-01',
    ],
    ['1 Light meter||||Lab 3||Cal due: 2031-05-01', '1 Tripod||||Lab 4||Cal due: 2031-05-01'],
  ],
  [
    'an insurer’s numbered items, in groups written beside the names',
    [
      'Item\tDescription\tSerial No\tSum Insured',
      '\tLIGHTING & GRIP\t\t',
      '1\tSkyPanel\tS30C-17722\t4,200',
      '2\tC-stand\t\t1,260',
      '\tSOUND\t\t',
      '3\tMixPre\tDE0619\t895',
    ],
    ['1 SkyPanel||S30C-17722|4200', '1 C-stand|||1260', '1 MixPre|Audio|DE0619|895'],
  ],
  [
    'two heading rows, below a title',
    [
      'Institut für Medien;;;;;;',
      ';Gerät;;Standort;;Anschaffung;',
      'Invent.Nr.;Bezeichnung;Seriennummer;Gebäude;Raum;Datum;Preis',
      '2019000412;Kamera;0114522;Haus 2;204;11.03.2021;4.599,00',
      '2019000413;Stativ;;Haus 1;Studio;25.08.2018;849,00',
    ],
    ['1 Kamera||0114522|4599|Haus 2, Raum 204|2021-03-11', '1 Stativ|||849|Haus 1, Studio|2018-08-25'],
  ],
  [
    'a wide export with unknown headings below lines about the report',
    [
      'Prepared by,M. Ortiz,,,,,,,,',
      'Barcode,Short Desc,Mfr,Mdl,Ser No,Fund,Func,Rm,Unit Cost,Date Purchased',
      '300418822,Camcorder,Canon,XA55,5430012,199,11,214,2199.00,08/19/2021',
      '300418830,Switcher,Roland,V-8HD,Z9M0412,199,11,AUD,2695.00,08/19/2021',
    ],
    [
      '1 Canon XA55 Camcorder||5430012|2199|214|2021-08-19',
      '1 Roland V-8HD Switcher||Z9M0412|2695|AUD|2021-08-19',
    ],
  ],
  [
    'shelves are places, and a column “Purchased ($)” holds prices',
    ['Articolo;Scaffale;Ripiano;Purchased ($)', 'Diffusore;12;A;1290', 'Mixer;3;B;2390'],
    ['1 Diffusore|||1290|Scaffale 12, Ripiano A', '1 Mixer|||2390|Scaffale 3, Ripiano B'],
  ],
  [
    'merged cells, copied from a spreadsheet',
    ['Category\tItem\tWhere', 'Camera\tFX6\tVan', '\tFX3\t', 'Audio\tMKH 50\tOffice', '\tBoom\t'],
    ['1 FX6|Camera|||Van', '1 FX3|Camera|||Van', '1 MKH 50|Audio|||Office', '1 Boom|Audio|||Office'],
  ],
  [
    'merged cells of which one spans a single row, below an empty first column',
    [
      '\tCategory\tItem',
      '\tCamera\tFX6',
      '\t\tFX3',
      '\tDrone\tMavic',
      '\tAudio\tMixer',
      '\t\tBoom',
      '\t\tLavs',
    ],
    ['1 FX6|Camera', '1 FX3|Camera', '1 Mavic|Drone', '1 Mixer|Audio', '1 Boom|Audio', '1 Lavs|Audio'],
  ],
  [
    'a note with a title, group words and counts',
    [
      'Kit for Wales',
      '',
      'Sound',
      'Zoom F6',
      '3 lav mics',
      'Licht',
      'N° 08 Stative',
      'Batteries: 8x NP-F970',
    ],
    ['1 Zoom F6|Audio', '3 lav mics|Audio', '8 Stative|Lighting', '8 Batteries: NP-F970|Lighting'],
  ],
  [
    'two equal kits are no labelled lines',
    ['Item\tSerial', 'Sony FX6\t4011223', 'SmallHD 702\t77120', 'Sony FX6\t4011224', 'SmallHD 702\t77121'],
    ['1 Sony FX6||4011223', '1 SmallHD 702||77120', '1 Sony FX6||4011224', '1 SmallHD 702||77121'],
  ],
  [
    'dashes, slashes and double spaces within the cells of a table',
    [
      'Item,Value,Where',
      '1. Camera - Sony - FX6,5000,Studio / Rack 1 / Top',
      '2. Lens - Sigma - 24-70,1000,Studio / Rack 1 / Top',
      '3. Sachtler  Ace  M,700,Studio / Rack 2 / Top',
    ],
    [
      '1 Camera - Sony - FX6|||5000|Studio / Rack 1 / Top',
      '1 Lens - Sigma - 24-70|||1000|Studio / Rack 1 / Top',
      '1 Sachtler Ace M|||700|Studio / Rack 2 / Top',
    ],
  ],
  [
    'line numbers of two items',
    ['No.,Item,Value', '1,FX6,5000', '2,FX3,3000'],
    ['1 FX6|||5000', '1 FX3|||3000'],
  ],
  [
    'line numbers with a gap, which begin again',
    ['#,Item', '1,FX6', '2,FX3', '4,Lens', '1,Boom', '2,Recorder'],
    ['1 FX6', '1 FX3', '1 Lens', '1 Boom', '1 Recorder'],
  ],
  ['quantities below “No.”', ['Item,No.', 'FX6,2x', 'Sandbag,4x'], ['2 FX6', '4 Sandbag']],
  [
    'an item without a make, category or place takes none from the row above',
    [
      'Item,Make,Category,Where,Qty',
      'FX6,Sony,Camera,Van,1',
      '18-35,Sigma,Lens,Studio,1',
      'Sandbag,,,,4',
      'Gaffer tape,,,,3',
      'Umbrella,,,,1',
    ],
    ['1 Sony FX6|Camera|||Van', '1 Sigma 18-35|Lens|||Studio', '4 Sandbag', '3 Gaffer tape', '1 Umbrella'],
  ],
  [
    'a first column with gaps isn’t merged if half of its values directly follow each other',
    ['Make,Item,Qty', 'Sony,FX6,1', 'Sigma,18-35,1', ',Sandbag,4', ',Gaffer tape,3', ',Umbrella,1'],
    ['1 Sony FX6', '1 Sigma 18-35', '4 Sandbag', '3 Gaffer tape', '1 Umbrella'],
  ],
  [
    'boxes above their items, in a table with categories',
    ['Serial,Category,Item', 'Box: 1,,', 'A100,Camera,FX6', 'A101,Lens,18-35', 'Box: 2,,', 'A102,Grip,Stand'],
    ['1 FX6|Camera|A100||Box: 1', '1 18-35|Lens|A101||Box: 1', '1 Stand|Grip|A102||Box: 2'],
  ],
  [
    'a model that begins like a quantity',
    ['504X, 75mm bowl', '2x FX6', 'Stand'],
    ['1 504X, 75mm bowl', '2 FX6', '1 Stand'],
  ],
  [
    'a line without a bullet heads the bullets below it, unless it is a product',
    ['To insure', '- FX6', '- Stand', 'Sound', '- Mixer', '- Boom', 'Sony FX3', '- Cage'],
    ['1 FX6', '1 Stand', '1 Mixer|Audio', '1 Boom|Audio', '1 Sony FX3|Audio', '1 Cage|Audio'],
  ],
])('%s', async (_, list, items) => expect(await itemsOf(list.join('\n'))).toEqual(items));

async function read(list: string): Promise<BuildResult & { typed: boolean; reasons: string }> {
  const { sheets } = await readTableText(list);
  const table = layout(sheets[0]!.rows);
  const groups = table.list ? findListGroups(table.body, table.head?.indexOf('Quantity') ?? -1) : new Map();
  const headings = [...groups.values()].filter(({ because }) => because);
  const reasons = headings.map(({ text, because }) => `“${text}” was taken for a heading: ${because}`);
  return { ...buildItems(table, guessColumns(table)), typed: table.list, reasons: reasons.join('\n') };
}

const itemsOf = async (list: string): Promise<string[]> => (await read(list)).items.map(summary);

/** Whole lists as different people would have them. Below each are its items, as `summary` writes them. */
const LISTS = ['messages', 'notes', 'tables'].flatMap(kind =>
  readFileSync(new URL(`fixtures/kit-${kind}.txt`, import.meta.url), 'utf8')
    .split(/^=== /m)
    .slice(1)
    .map(text => {
      const [, name = '', list = '', items = ''] = /^(.*)\n([^]*)\n--- items\n([^]*)$/.exec(text) ?? [];
      return { name, list, items: items.trim().split('\n') };
    }),
);

test.each(LISTS)('reads the list “$name”', async ({ list, items }) => {
  const { items: found, reasons } = await read(list);
  expect(found.map(summary), reasons).toEqual(items);
});

test('a large sheet with one column per place has no more items than rows', async () => {
  const places = Array.from({ length: 40 }, (_, index) => `Van ${index + 1}`);
  const rows = Array.from({ length: 300 }, (_, index) => [`Clamp ${index}`, ...places.map(() => '1')]);
  const items = await itemsOf([['Item', ...places], ...rows].map(cells => cells.join(';')).join('\n'));
  expect(items).toHaveLength(300);
});

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}+|\d+/gu) ?? [];

test('every line of a typed list ends up in an item or is reported as a heading or total', async () => {
  for (const { name, list } of LISTS) {
    const { typed, items, passed, left } = await read(list);
    const kept = new Set(wordsOf(JSON.stringify([items, passed])));
    const lost = withoutChatNames(list)
      .split('\n')
      .filter(line => wordsOf(line).length && !wordsOf(line).some(word => kept.has(word)));
    if (typed) expect(lost, name).toHaveLength(left.totals);
  }
});
