/*
 * Checks the layout by what ends up in the finished file. `pagesOf` gives the text of each page,
 * for questions of what lands where, and `operations` gives the raw drawing operators, for exact
 * coordinates. The tools pdfinfo and pdftotext supply the metadata and the positions of words.
 * Some tests step a height or a row count through a range, because a bad page break shows only
 * when a page is filled to a certain point. Expected numbers follow from the margins, type sizes
 * and line heights of the layout, and change with them.
 */
import { expect, test } from 'vitest';
import { pdfPages, runOnPdf } from '../../../test/pdf';
import { lacksCharacters, makePdf, type PdfBlock, type PdfDocument } from './make';

const pagesOf = (document: PdfDocument): string[] => pdfPages(makePdf(document));

/** Returns the text and stroke operators in the document's content streams. */
const operations = (...blocks: PdfBlock[]) =>
  new TextDecoder('latin1')
    .decode(makePdf({ blocks }))
    .split('\n')
    .filter(line => / (ET|S)$/.test(line));

const words = (text: string) => text.split(/\s+/).filter(Boolean);

test('a document reads back as it was written', () => {
  // Parentheses and backslashes would break a PDF string if they weren't escaped. "Lunch" and
  // `false` have no value to show and must leave no box, and the row with only "Van" must get
  // blank cells.
  const bytes = makePdf({
    title: 'Invoice (draft) — “Łódź” \\ €',
    footer: 'Mara Lindqvist · Made with Zarn',
    blocks: [
      { type: 'title', text: 'Invoice INV-0007' },
      { type: 'subtitle', text: 'Due 5 Dec 2026' },
      { type: 'heading', text: 'To' },
      { type: 'text', text: 'Müller & Söhne\nAm Kai 4 (rear) \\ 2nd floor' },
      { type: 'times', items: [['Call', '06:30'], ['Lunch', ''], false, ['Wrap', '18:00']] },
      { type: 'table', head: ['Description', 'Qty', 'Amount'], rows: [['Camera', 2, '€900.00'], ['Van']] },
      { type: 'kv', k: 'Total', v: '€900.00' },
    ],
  });
  const [page = '', ...more] = pdfPages(bytes);
  expect(more).toEqual([]);
  const lines = page
    .split('\n')
    .map(line => words(line).join(' '))
    .filter(Boolean);
  expect(lines).toEqual([
    'Invoice INV-0007',
    'Due 5 Dec 2026',
    'TO',
    'Müller & Söhne',
    'Am Kai 4 (rear) \\ 2nd floor',
    'CALL WRAP',
    '06:30 18:00',
    'DESCRIPTION QTY AMOUNT',
    'Camera 2 €900.00',
    'Van',
    'Total €900.00',
    'Mara Lindqvist · Made with Zarn 1/1',
  ]);
  // The title isn't printed on the page, so it is read from the metadata. It loses the marks of
  // "Łódź" because it is mapped to the fonts' characters first.
  const info = runOnPdf(bytes, 'pdfinfo', file => [file]);
  expect(info).toContain('Invoice (draft) — “Lódz” \\ €');
  expect(info).toMatch(/Producer: +Zarn/);
});

test('an empty document is one page with the footer', () => {
  expect(pagesOf({ footer: 'Foot' }).map(words)).toEqual([['Foot', '1/1']]);
});

test('text and headings are placed at the expected coordinates', () => {
  // The text area starts at 799.89. A paragraph moves down 2 points and then one line of 1.38 ×
  // 9.5 = 13.11, which gives 784.78. A heading moves down 5 and 11 to 783.89, and its rule lies 5
  // lower.
  expect(operations({ type: 'text', text: 'Total' })[0]).toBe('BT /F1 9.5 Tf 0 g 42 784.78 Td (Total) Tj ET');
  expect(operations({ type: 'heading', text: 'To' }).slice(0, 2)).toEqual([
    'BT /F2 8.5 Tf 0.35 g 42 783.89 Td (TO) Tj ET',
    '0.75 G 0.6 w 42 778.89 m 553.28 778.89 l S',
  ]);
});

test('more than five time boxes wrap to a second row with the same box width', () => {
  const items = Array.from({ length: 7 }, (_, i): [string, string] => [`t${i}`, `0${i}:00`]);
  // The first two items are skipped before the columns are counted, so they must not leave gaps.
  // The rules of other blocks end in "l S", boxes in "re S".
  const boxes = operations({ type: 'times', items: [['none', ''], null, ...items] })
    .filter(line => line.endsWith('re S'))
    .map(line => line.split(' ').slice(4, 8).map(Number));
  // A row of boxes is 44 points high, with each box 4 above its foot: 799.89 − 44 + 4 = 759.89.
  // Five columns share 511.28 points, so they start 102.26 apart, and a box is 4 narrower than its
  // column.
  expect(boxes.map(([, y]) => y)).toEqual([...Array(5).fill(759.89), ...Array(2).fill(715.89)]);
  expect(boxes.map(([x]) => x)).toEqual([43, 145.26, 247.51, 349.77, 452.02, 43, 145.26]);
  expect(new Set(boxes.map(([, , width]) => width))).toEqual(new Set([98.26]));
  // A block without any values takes no height, so the text stays where it would be on an empty
  // page.
  expect(operations({ type: 'times', items: [['none', '']] }, { type: 'text', text: 'x' })[0]).toContain(
    ' 784.78 ',
  );
});

test('a table repeats its header on each page, and no row is split', () => {
  const rows = Array.from({ length: 60 }, (_, i) => [`first${i}`, `second${i} `.repeat(12)]);
  const pages = pagesOf({ blocks: [{ type: 'table', head: ['One', 'Two'], rows }] });
  expect(pages.length).toBeGreaterThan(2);
  for (const page of pages) expect(words(page).slice(0, 2)).toEqual(['ONE', 'TWO']);
  for (const i of rows.keys()) {
    // A split row would show up on two pages. Whole words are compared because "second1" is also
    // the beginning of "second10".
    const holding = pages.filter(page => words(page).includes(`second${i}`));
    expect(holding, `row ${i}`).toHaveLength(1);
    expect(words(holding[0] ?? '').filter(word => word === `second${i}`)).toHaveLength(12);
  }
});

test.each([
  [
    'a table row',
    (text: string): PdfBlock => ({
      type: 'table',
      head: ['N', 'T'],
      rows: [
        ['a', text],
        ['z', 'end'],
      ],
    }),
  ],
  ['a value', (text: string): PdfBlock => ({ type: 'kv', k: 'a', v: text })],
  ['a paragraph', (text: string): PdfBlock => ({ type: 'text', text })],
])('%s taller than a page continues on the next pages without losing a word', (_, block) => {
  const all = Array.from({ length: 3000 }, (_, i) => `word${i}`);
  const pages = pagesOf({ blocks: [block(all.join(' '))] });
  // Comparing the full list in order catches words that are lost, repeated or swapped at a page
  // break.
  expect(words(pages.join(' ')).filter(word => word.startsWith('word'))).toEqual(all);
  for (const page of pages) expect(page).toContain('word');
});

test.each([
  [55, 1],
  [70, 2],
])('%i rows that should fit one page take %i, and its link stays on the text', (lines, pages) => {
  // A row takes 14 points. With the map row, 56 rows need 784, which a smaller scale brings onto
  // one page. 71 rows need 994, and even at the smallest scale of 0.86 that is 855, more than the
  // height of the paper, so the document stays at two pages.
  const blocks: PdfBlock[] = [
    ...Array.from({ length: lines }, (_, i): PdfBlock => ({ type: 'kv', k: `Line ${i}`, v: `Value ${i}` })),
    { type: 'kv', k: 'Map', v: 'Open', link: 'https://maps.example/' },
  ];
  expect(pagesOf({ blocks })).toHaveLength(2);
  const pdf = makePdf({ blocks, fit: true });
  expect(pdfPages(pdf)).toHaveLength(pages);
  const [, left, bottom, , top] = (
    /Rect \[(\S+) (\S+) (\S+) (\S+)\]/.exec(new TextDecoder('latin1').decode(pdf)) ?? []
  ).map(Number);
  const box = runOnPdf(pdf, 'pdftotext', file => ['-bbox', file, '-']);
  const [, x, y] = (/xMin="(\S+)" yMin="(\S+)"[^>]*>Open</.exec(box) ?? []).map(Number);
  expect(x).toBeCloseTo(left ?? 0, 0);
  // pdftotext measures from the top of the page and a link's rectangle from the bottom, so the
  // position is subtracted from the page height of 841.89.
  expect(841.89 - (y ?? 0)).toBeGreaterThan(bottom ?? 0);
  expect(841.89 - (y ?? 0)).toBeLessThan((top ?? 0) + 3);
});

test('a heading without room for a line below it starts the next page', () => {
  const pages = pagesOf({
    blocks: [
      { type: 'space', h: 701 },
      { type: 'heading', text: 'Crew' },
      { type: 'text', text: 'Jo' },
    ],
  });
  // The first page keeps only its page number.
  expect(pages.map(page => words(page).slice(0, 2))).toEqual([['1/2'], ['CREW', 'Jo']]);
});

test.each<[string, PdfBlock]>([
  ['text', { type: 'text', text: 'Jo\nAna' }],
  ['row', { type: 'kv', k: 'Jo', v: 'Ana' }],
])('a heading is never left at the foot of a page without its %s', (_, block) => {
  // Steps of 3 points move the heading across the foot of the page, through the heights at which
  // it would fit but the next block would not.
  for (let h = 650; h < 740; h += 3) {
    const pages = pagesOf({ blocks: [{ type: 'space', h }, { type: 'heading', text: 'Crew' }, block] });
    expect(
      pages.filter(page => /CREW|Jo|Ana/.test(page)),
      `${h} points`,
    ).toHaveLength(1);
  }
});

test('a line that is too wide is wrapped or shrunk, and stays on the page', () => {
  const long = 'The last ferry of the winter and everyone on it '.repeat(5).trim();
  // The heading has to wrap, while the footer and the column title have to shrink: 0.05 of the
  // width is about 26 points, too little for "PHOTOGRAPHER" at full size.
  const [page = ''] = pagesOf({
    footer: long,
    blocks: [
      { type: 'heading', text: long },
      { type: 'table', head: ['Photographer', 'B'], widths: [0.05, 0.95], rows: [] },
    ],
  });
  expect(words(page)).toEqual([...words(long.toUpperCase()), 'PHOTOGRAPHER', 'B', ...words(long), '1/1']);
});

// The first case maps without any "?" of its own: marks are removed, the emoji is dropped and the
// rupee sign is spelled out. The others place the text at different depths of a block, or outside
// the blocks.
test.each<[string, PdfDocument, boolean]>([
  ['real question marks, accents and emoji', { blocks: [{ type: 'text', text: 'Łódź? 🎬 ₹5' }] }, false],
  ['a paragraph', { blocks: [{ type: 'text', text: 'Москва' }] }, true],
  ['a table cell', { blocks: [{ type: 'table', head: ['Name'], rows: [[1], ['佐藤']] }] }, true],
  ['a time box', { blocks: [{ type: 'times', items: [false, ['Call', '٠٧:٣٠']] }] }, true],
  ['the footer', { footer: 'Γιώργος' }, true],
])('characters written as "?" are reported: %s', (_, document, lacks) =>
  expect(lacksCharacters(document)).toBe(lacks),
);

// Heading and label take 38.11 points. Five rows count as a short table, so its 110 points are
// added and 148.11 must fit. Of twenty rows only the first two count, which makes 94.11.
test.each([
  ['a short table stays whole', 5, 620],
  ['a long table keeps its first rows', 20, 680],
])('labels move to the next page with their table: %s', (_, count, used) => {
  const rows = Array.from({ length: count }, (_, at) => [`row${at}`]);
  const [first = '', second = ''] = pagesOf({
    blocks: [
      { type: 'space', h: used },
      { type: 'heading', text: 'Schedule' },
      { type: 'text', text: 'Monday', bold: true },
      { type: 'table', head: ['What'], rows },
    ],
  });
  expect(first).not.toContain('SCHEDULE');
  expect(words(second).slice(0, 4)).toEqual(['SCHEDULE', 'Monday', 'WHAT', 'row0']);
});

test.each([
  ['second', false, 34],
  ['third', true, 73],
])('a %s page never holds only a line or two', (_, fit, from) => {
  const notice: PdfBlock = {
    type: 'text',
    text: 'The times here were chosen by the producer.\nConfirm them.',
  };
  // Each row takes 18 points, so 34 rows are 612 high and 45 rows 810. Somewhere in between, the
  // notice alone would spill over. The second case does the same one page later, with smaller
  // scales allowed.
  for (let count = from; count < from + 12; count++) {
    const rows = Array.from({ length: count }, (_, i) => [`row${i}`, 'Gaffer']);
    const pages = pagesOf({ blocks: [{ type: 'table', head: ['Name', 'Role'], rows }, notice], fit });
    const last = (pages.at(-1) ?? '').split('\n').filter(line => line.trim());
    // The repeated table head and the page number count as lines too.
    expect(last.length, `${count} rows`).toBeGreaterThan(6);
  }
});

test('the totals of an invoice stay on one page, together with its last line', () => {
  const totals = ['Subtotal', 'VAT', 'Total', 'Balance'].map((k): PdfBlock => ({
    type: 'kv',
    k,
    v: '1',
    figure: 'plain',
  }));
  // The four figures need 4 × 14.5 = 58 points. These row counts include some where the last row
  // would still fit on the page but the figures below it would not, so "Travel" has to move along
  // with them.
  for (let count = 36; count < 42; count++) {
    const rows = Array.from({ length: count }, (_, at) => [at < count - 1 ? 'Camera' : 'Travel', '1']);
    const pages = pagesOf({ blocks: [{ type: 'table', head: ['What', 'Price'], rows }, ...totals] });
    expect(
      pages.filter(page => /Travel|Subtotal|VAT|Total|Balance/.test(page)),
      `${count} rows`,
    ).toHaveLength(1);
  }
});
